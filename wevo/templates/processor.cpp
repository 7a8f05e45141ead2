#include "wevo/templates/processor.h"

#include "system/dual.h"
#include "system/path.h"
#include "system/properties.h"
#include "system/text.h"
#include "wevo/engine/script.h"
#include "wevo/engine/source_file.h"

#include <QScopedValueRollback>

namespace {

// No library of this system has the class.
constexpr CLSID CLSID_VBScript{"{B54F3741-5B07-11CF-A4B0-00AA004A55E8}"};

}

HRESULT CWevoProcessor::put_Language(EWevoLang language) {
    if (language != EWevoLang_JScript && language != EWevoLang_VBScript) return com::fail(E_INVALIDARG);
    language_ = language;
    return S_OK;
}

HRESULT CWevoProcessor::SetBaseDirFromHtml(IDispatch* document) {
    baseDir_.clear();
    const Ref<IWevoProcessor> alive(this);
    const Ref<IWevoBrowser> browser = Ref(document).as<IWevoBrowser>();
    Bstr address;
    if (!browser || browser->get_BaseAddress(address.put()) != S_OK) return com::fail(E_ACCESSDENIED);
    return put_BaseDir(address);
}

HRESULT CWevoProcessor::AddNamedItemEx(BSTR name, IUnknown* object, ITypeInfo*, VARIANT_BOOL addRef) {
    if (!object) return com::fail(E_POINTER);
    return com::guard([&] {
        TNamedItem item{std::u16string(bstrView(name)), object, addRef ? object : nullptr, bstrView(name).empty()};
        if (item.hasGlobalMembers) item.name = text::formatWide("Global%08d", items_.size() + 1);
        items_.push_back(std::move(item));
    });
}

HRESULT CWevoProcessor::RemoveNamedItem(BSTR name) {
    const auto item = newestNamed(bstrView(name));
    if (item == items_.end()) return com::fail(E_INVALIDARG);
    items_.erase(item);
    return S_OK;
}

HRESULT CWevoProcessor::RemoveAllNamedItems() {
    items_.clear();
    return S_OK;
}

std::vector<CWevoProcessor::TNamedItem>::iterator CWevoProcessor::newestNamed(std::u16string_view name) {
    for (auto item = items_.end(); item != items_.begin();)
        if (text::sameName((--item)->name, name)) return item;
    return items_.end();
}

HRESULT CWevoProcessor::ProcessHtmlFile(BSTR fileName, BSTR* result) {
    return com::guard([&] {
        const std::string file = (baseDir_.empty() ? "" : text::narrow(baseDir_) + "/") + bstrUtf8(fileName);
        if (const std::optional<std::u16string> html = readSourceFile(file))
            return ProcessHtmlEx(Bstr(*html), Bstr(file), result);
        error_ = {{std::u16string(bstrView(fileName))}, u"Unable to open file"};
        return S_FALSE;
    });
}

HRESULT CWevoProcessor::ProcessHtmlEx(BSTR html, BSTR fileName, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    const Ref<IWevoProcessor> alive(this);
    return com::guard([&] {
        const std::string file = bstrView(fileName).empty() ? "" : path::full(bstrUtf8(fileName));
        try {
            Translation translation(bstrView(html), text::widen(file), syntax_);
            if (!translation.script.empty()) return returnText(run(std::move(translation), file), result);
            *result = html ? Bstr(bstrView(html)).detach() : nullptr;
            return S_OK;
        } catch (const TemplateError& error) {
            error_ = error;
            return S_FALSE;
        }
    });
}

Ref<IWevoScript> CWevoProcessor::createEngine() {
    const Ref<IWevoScript> engine =
        language_ == EWevoLang_JScript ? com::make<CWevoScript>() : com::create<IWevoScript>(CLSID_VBScript);
    for (const TNamedItem& item : items_)
        com::check(engine->AddNamedItem(Bstr(item.name), newestNamed(item.name)->object, item.hasGlobalMembers));
    const bool isGlobal = syntax_.docGenName.empty();
    const Bstr name = isGlobal ? text::formatWide("DocGenNameGlobal%d", items_.size()) : syntax_.docGenName;
    com::check(engine->AddNamedItem(name, generator_.get(), isGlobal));
    return engine;
}

std::u16string CWevoProcessor::run(Translation translation, const std::string& file) {
    const Ref<IWevoScript> engine = createEngine();
    // The script may have this processor run another template.
    const QScopedValueRollback outer(generator_->document);
    generator_->document = {std::string(path::folderOf(file)), std::move(translation.blocks), {}};
    const HRESULT outcome = engine->Run(Bstr(translation.script));
    if (outcome == SCRIPT_E_REPORTED)
        throw TemplateError{translation.placeOf(com::get(*engine, &IWevoScript::get_ErrorLine)),
                            text::widen(com::get(*engine, &IWevoScript::get_ErrorDescription))};
    com::check(outcome);
    return std::move(generator_->document.output);
}

std::span<const com::Member<CWevoProcessor>> CWevoProcessor::members() {
    using Self = CWevoProcessor;
    static const com::Member<Self> table[] = {
        com::getter<Self, &Self::get_Language>(0x201),
        com::setter<Self, &Self::put_Language>(0x201),
        com::getter<Self, &Self::get_StartMarker>(0x202),
        com::setter<Self, &Self::put_StartMarker>(0x202),
        com::getter<Self, &Self::get_EndMarker>(0x203),
        com::setter<Self, &Self::put_EndMarker>(0x203),
        com::getter<Self, &Self::get_DocGenName>(0x204),
        com::setter<Self, &Self::put_DocGenName>(0x204),
        com::getter<Self, &Self::get_ErrorDescription>(0x205),
        com::getter<Self, &Self::get_ErrorFileName>(0x206),
        com::getter<Self, &Self::get_ErrorLine>(0x207),
        {0x208, DISPATCH_METHOD, 4,
         [](Self& self, const com::Arguments& arguments, VARIANT*) {
             return self.AddNamedItemEx(arguments.text(0), arguments.object(1), nullptr, arguments.truth(3));
         },
         "AddNamedItemEx"},
        com::method<Self, &Self::AddNamedItem>(0x209),
        com::method<Self, &Self::AddNamedItemNoRef>(0x20A),
        com::method<Self, &Self::RemoveNamedItem>(0x20B),
        com::method<Self, &Self::RemoveAllNamedItems>(0x20C),
        com::getter<Self, &Self::get_BaseDir>(0x20E),
        com::setter<Self, &Self::put_BaseDir>(0x20E),
        com::method<Self, &Self::SetBaseDirFromHtml>(0x20F),
        com::method<Self, &Self::ProcessHtmlEx>(0x210),
        com::method<Self, &Self::ProcessHtmlFile>(0x211),
    };
    return table;
}
