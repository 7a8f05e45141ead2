#pragma once
// Turns a template, HTML with script between "<?" and "?>", into a document. Each run has an engine of its own.

#include "wevo/templates/doc_gen.h"
#include "wevo/templates/translation.h"

class CWevoProcessor : public com::Dispatch<CWevoProcessor, IWevoProcessor> {
public:
    HRESULT get_Language(EWevoLang* language) override { return returnValue(language_, language); }
    HRESULT put_Language(EWevoLang language) override;
    HRESULT get_StartMarker(BSTR* marker) override { return returnText(syntax_.startMarker, marker); }
    HRESULT put_StartMarker(BSTR marker) override { return storeValue(bstrView(marker), syntax_.startMarker); }
    HRESULT get_EndMarker(BSTR* marker) override { return returnText(syntax_.endMarker, marker); }
    HRESULT put_EndMarker(BSTR marker) override { return storeValue(bstrView(marker), syntax_.endMarker); }
    HRESULT get_DocGenName(BSTR* name) override { return returnText(syntax_.docGenName, name); }
    HRESULT put_DocGenName(BSTR name) override { return storeValue(bstrView(name), syntax_.docGenName); }
    HRESULT get_ErrorDescription(BSTR* description) override { return returnText(error_.description, description); }
    HRESULT get_ErrorFileName(BSTR* fileName) override { return returnText(error_.place.file, fileName); }
    HRESULT get_ErrorLine(LONG* line) override { return returnValue(error_.place.line, line); }
    HRESULT get_BaseDir(BSTR* folder) override { return returnText(baseDir_, folder); }
    HRESULT put_BaseDir(BSTR folder) override { return storeValue(bstrView(folder), baseDir_); }
    HRESULT SetBaseDirFromHtml(IDispatch* document) override;

    HRESULT AddNamedItemEx(BSTR name, IUnknown* object, ITypeInfo* typeInfo, VARIANT_BOOL addRef) override;
    HRESULT AddNamedItem(BSTR name, IDispatch* object) override {
        return AddNamedItemEx(name, object, nullptr, VARIANT_TRUE);
    }
    HRESULT AddNamedItemNoRef(BSTR name, IDispatch* object) override {
        return AddNamedItemEx(name, object, nullptr, VARIANT_FALSE);
    }
    HRESULT RemoveNamedItem(BSTR name) override;
    HRESULT RemoveAllNamedItems() override;

    HRESULT ProcessHtmlEx(BSTR html, BSTR fileName, BSTR* result) override;
    HRESULT ProcessHtmlFile(BSTR fileName, BSTR* result) override;

    static std::span<const com::Member<CWevoProcessor>> members();

private:
    struct TNamedItem {
        std::u16string name;
        IUnknown* object;
        Ref<IUnknown> held; // unless it was added without a reference
        bool hasGlobalMembers;
    };

    std::vector<TNamedItem>::iterator newestNamed(std::u16string_view name);
    Ref<IWevoScript> createEngine();
    std::u16string run(Translation translation, const std::string& file);

    EWevoLang language_ = EWevoLang_JScript;
    TemplateSyntax syntax_;
    TemplateError error_;
    std::u16string baseDir_;
    std::vector<TNamedItem> items_;
    const Ref<CWevoDocGen> generator_ = com::make<CWevoDocGen>();
};
