#pragma once
// A modal dialog that shows a piece of HTML, as a component object.

#include "wevo/browser/dialog_window.h"

class CWevoCoDialog : public com::Dispatch<CWevoCoDialog, IWevoDialog> {
public:
    HRESULT get_Html(BSTR* html) override { return returnText(properties_.html.view(), html); }
    HRESULT put_Html(BSTR html) override { return storeValue(bstrView(html), properties_.html); }
    HRESULT get_Caption(BSTR* caption) override { return returnText(properties_.caption.view(), caption); }
    HRESULT put_Caption(BSTR caption) override { return storeValue(bstrView(caption), properties_.caption); }
    HRESULT get_Width(LONG* width) override { return returnValue(properties_.width, width); }
    HRESULT put_Width(LONG width) override { return storeValue(width, properties_.width); }
    HRESULT get_Height(LONG* height) override { return returnValue(properties_.height, height); }
    HRESULT put_Height(LONG height) override { return storeValue(height, properties_.height); }
    HRESULT get_IsCentered(VARIANT_BOOL* is) override { return returnValue(properties_.isCentered, is); }
    HRESULT put_IsCentered(VARIANT_BOOL is) override { return storeValue(is, properties_.isCentered); }
    HRESULT get_IsResizable(VARIANT_BOOL* is) override { return returnValue(properties_.isResizable, is); }
    HRESULT put_IsResizable(VARIANT_BOOL is) override { return storeValue(is, properties_.isResizable); }
    HRESULT get_IsScrollable(VARIANT_BOOL* is) override { return returnValue(properties_.isScrollable, is); }
    HRESULT put_IsScrollable(VARIANT_BOOL is) override { return storeValue(is, properties_.isScrollable); }
    HRESULT get_HasClientEdge(VARIANT_BOOL* has) override { return returnValue(properties_.hasClientEdge, has); }
    HRESULT put_HasClientEdge(VARIANT_BOOL has) override { return storeValue(has, properties_.hasClientEdge); }
    HRESULT get_External(IDispatch** external) override;
    HRESULT put_External(IDispatch* external) override { return storeValue(external, properties_.external); }
    HRESULT DoModal(LONG* code) override;
    HRESULT EndDialog(LONG code) override { return window_ && window_->end(code) ? S_OK : S_FALSE; }

    static std::span<const com::Member<CWevoCoDialog>> members();

private:
    DialogProperties properties_;
    QPointer<CWevoDialog> window_; // while it runs
};
