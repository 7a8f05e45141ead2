#pragma once

#include "system/dispatch.h"
#include "vexa/forms/automation/base_folder.h"
#include "vexa/forms/automation/interfaces.h"

namespace vexa {

class CVexaFileDlg : public WithBaseFolder<com::Dispatch<CVexaFileDlg, IVexaFileDlg>> {
public:
    using WithBaseFolder::WithBaseFolder;
    static std::span<const com::Member<CVexaFileDlg>> members();

    HRESULT get_IsOpen(VARIANT_BOOL* isOpen) override { return returnValue(variantBool(isOpen_), isOpen); }
    HRESULT put_IsOpen(VARIANT_BOOL isOpen) override { return storeValue(isOpen != VARIANT_FALSE, isOpen_); }
    HRESULT get_Title(BSTR* title) override { return returnText(title_, title); }
    HRESULT put_Title(BSTR title) override { return storeValue(bstrView(title), title_); }
    HRESULT get_Filter(BSTR* filter) override { return returnText(filter_, filter); }
    HRESULT put_Filter(BSTR filter) override;
    HRESULT get_FilterIndex(LONG* index) override { return returnValue(filterIndex_, index); }
    HRESULT put_FilterIndex(LONG index) override { return storeValue(index, filterIndex_); }
    HRESULT get_DefaultExt(BSTR* extension) override { return returnText(defaultExtension_, extension); }
    HRESULT put_DefaultExt(BSTR extension) override { return storeValue(bstrView(extension), defaultExtension_); }
    HRESULT get_FileName(BSTR* name) override { return returnText(fileName_, name); }
    HRESULT put_FileName(BSTR name) override { return storeValue(bstrView(name), fileName_); }
    HRESULT Show(VARIANT_BOOL* isConfirmed) override;

private:
    bool ask();

    bool isOpen_ = true;
    std::u16string title_, filter_, defaultExtension_, fileName_;
    LONG filterIndex_ = 0;
};

}
