#include "wevo/engine/script.h"

#include "common/look/qt_text.h"
#include "system/text.h"
#include "wevo/engine/engine.h"
#include "wevo/engine/source_file.h"

CWevoScript::CWevoScript() : engine_(&Engine::create()) {}

HRESULT CWevoScript::AddNamedItem(BSTR name, IUnknown* object, VARIANT_BOOL globalMembers) {
    return withEngine([&](Engine& engine) { engine.addNamedItem(toQt(bstrView(name)), object, globalMembers); });
}

HRESULT CWevoScript::Run(BSTR script) {
    return withEngine([&](Engine& engine) { engine.run(toQt(bstrView(script))); });
}

HRESULT CWevoScript::RunFile(BSTR path) {
    return com::guard([&] {
        const std::optional<std::u16string> script = readSourceFile(bstrUtf8(path));
        return script ? Run(Bstr(*script)) : com::fail(E_FAIL);
    });
}

HRESULT CWevoScript::FindFunction(BSTR name) {
    return withEngine([&](Engine& engine) {
        if (engine.hasFunction(toQt(bstrView(name)))) return;
        errorDescription_ = text::formatWide("It must declare \"function %S(...)\".", bstrView(name));
        errorLine_ = ScriptError::unknownLine;
        throw com::ComError(DISP_E_UNKNOWNNAME);
    });
}

HRESULT CWevoScript::Call(BSTR function, VARIANT argument, VARIANT* result) {
    return withEngine([&](Engine& engine) {
        const Variant value = engine.call(toQt(bstrView(function)), argument);
        if (result) com::check(returnVariant(value, result));
    });
}

HRESULT CWevoScript::Close() {
    return com::guard([&] {
        if (engine_) std::exchange(engine_, nullptr)->close();
    });
}

HRESULT CWevoScript::withEngine(const std::function<void(Engine&)>& use) {
    if (!engine_) return com::fail(E_UNEXPECTED);
    const Ref<IWevoScript> alive(this);
    Engine& engine = *engine_;
    const Table::Use inUse(engine);
    return com::guard([&] {
        try {
            use(engine);
            return S_OK;
        } catch (const ScriptError& error) {
            errorDescription_ = (error.name + ": " + error.message).toStdU16String();
            errorLine_ = error.line;
            return com::fail(SCRIPT_E_REPORTED, errorDescription_);
        }
    });
}
