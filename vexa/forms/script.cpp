#include "vexa/forms/script.h"

#include "system/files.h"
#include "system/properties.h"
#include "vexa/core/scope_exit.h"
#include "vexa/forms/document.h"
#include "vexa/forms/pages.h"
#include "vexa/forms/trust.h"
#include "vexa/shell/application.h"

namespace vexa {

namespace {

std::vector<IPlixItem*> itemsBeingDecoded;

std::optional<std::string> asText(const Variant& value) {
    if (value.vt == VT_EMPTY || value.vt == VT_NULL) return {};
    try {
        return com::textOf(value).utf8();
    } catch (const com::ComError&) {
        return {};
    }
}

}

std::shared_ptr<XTextScript> XTextScript::LoadWithDecode(IPlixItem& item, CXTextDoc* document) {
    itemsBeingDecoded.push_back(&item);
    const ScopeExit decoded([] { itemsBeingDecoded.pop_back(); });

    const auto script = std::make_shared<XTextScript>(item, document);
    if (const XTextHandler& handler = script->file_->handler; !handler.isUsable()) {
        app().user.tell(handler.complaint());
        return nullptr;
    }
    if (!app().one<HandlerTrust>().mayRun()) return nullptr;
    return script->LoadXTextScript() && script->Decode() ? script : nullptr;
}

bool XTextScript::isBeingDecoded(IPlixItem& item) { return std::ranges::count(itemsBeingDecoded, &item); }

XTextHandler XTextScript::handlerOf(IPlixItem& item) {
    return ReadXTextHandlerIni(app().preferences.platforms.GetConfiguratorsFolder(),
                               com::get(item, &IPlixItem::get_Format));
}

XTextScript::XTextScript(IPlixItem& item, CXTextDoc* document) {
    file_->path = fullPathOf(item);
    file_->handler = handlerOf(item);
    file_->document = document;
    if (document) file_->item = &item;
}

// A value keeps its engine alive, and the engine its `external`: so that must let go of all values.
XTextScript::~XTextScript() {
    retire();
    if (engine_) engine_->Close();
    file_->data = Variant();
}

void XTextScript::retire() {
    file_->document = nullptr;
    external_->close();
}

bool XTextScript::LoadXTextScript() {
    const HRESULT result = com::guard([&] {
        engine_ = com::create<IWevoScript>(CLSID_WevoScript);
        com::check(engine_->AddNamedItem(Bstr("external"), external_->dispatch(), VARIANT_FALSE));
        com::check(engine_->RunFile(Bstr(file_->handler.script)));
        com::check(engine_->FindFunction(Bstr("Decode")));
        com::check(engine_->FindFunction(Bstr("Encode")));
    });
    return SUCCEEDED(result) || tellError("Error parsing script file");
}

bool XTextScript::Decode() {
    Variant content, data;
    try {
        content = Bstr(readDataFile(file_->path));
    } catch (const errors::SystemError&) {
        app().user.tell(text::format("Unable to open the file\n%s", file_->path));
        return false;
    }
    if (FAILED(engine_->Call(Bstr("Decode"), content, &data)))
        return tellError("Error executing script Decode() function");
    file_->data = std::move(data);
    return true;
}

std::optional<Bstr> XTextScript::page() const {
    return processPage(*createProcessor(external_->dispatch()), file_->handler.html);
}

std::optional<std::string> XTextScript::Encode() const {
    Variant result;
    if (FAILED(engine_->Call(Bstr("Encode"), file_->data, &result))) {
        tellError("Error executing script Encode() function");
        return {};
    }
    const auto content = asText(result);
    if (!content) app().user.tell("Error converting Encode() retval to string");
    return content;
}

bool XTextScript::tellError(std::string_view heading) const {
    const LONG line = engine_ ? com::get(*engine_, &IWevoScript::get_ErrorLine) : -1;
    const std::string description = engine_ ? com::get(*engine_, &IWevoScript::get_ErrorDescription) : "";
    app().user.tell(text::format("%s\n%s(%d)\n%s", heading, file_->handler.script, line + 1, description));
    return false;
}

}
