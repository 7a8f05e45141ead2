#pragma once
// An external object for scripts and pages, and a script that uses it.

#include "interfaces/wevo.h"
#include "system/dual.h"
#include "system/events.h"
#include "system/properties.h"
#include "testing/windows/widgets.h"
#include "wevo/engine/script.h"
#include "wevo/engine/watchdog.h"

#include <QScopedValueRollback>

class Host : public com::Dispatch<Host, IDispatch, com::ConnectionPoints, IWevoEventSource> {
public:
    Host() { offerEvents({&events_}); }

    HRESULT get_Data(VARIANT* value) { return returnVariant(data, value); }
    HRESULT put_Data(VARIANT value) { return VariantCopy(&data, &value); }
    HRESULT put_Modified(VARIANT_BOOL) { return S_OK; }
    HRESULT Print(BSTR text) {
        printed += bstrUtf8(text) + ";";
        return S_OK;
    }
    HRESULT Act(LONG number, LONG* result) { return returnValue(act(number), result); }
    HRESULT Fail() { return com::fail(E_FAIL, u"No luck."); }

    static std::span<const com::Member<Host>> members() {
        static const com::Member<Host> table[] = {
            com::getter<Host, &Host::get_Data>(1),     com::setter<Host, &Host::put_Data>(1),
            com::setter<Host, &Host::put_Modified>(2), com::method<Host, &Host::Print>(3),
            com::method<Host, &Host::Act>(4),          com::method<Host, &Host::Fail>(5),
        };
        return table;
    }

    HRESULT FindEvent(BSTR name, GUID* events, DISPID* event) override {
        *events = events_.iid();
        *event = onChanged;
        return com::isMemberName("OnChanged", bstrView(name)) ? S_OK : DISP_E_UNKNOWNNAME;
    }
    void fireChanged(const Variant& value) { events_.fire(onChanged, {value}); }

    IDispatch* face() { return this; }
    ULONG references() { return AddRef(), Release(); }
    // What has been printed once there are so many lines.
    std::string awaitLines(int count) {
        eventually([&] { return std::ranges::count(printed, ';') >= count; });
        return std::exchange(printed, {});
    }

    Variant data;
    std::string printed;
    std::function<LONG(LONG)> act;

private:
    static constexpr DISPID onChanged = 297;
    com::SinkList events_{GUID("{61E4C7A9-05BD-4F32-8C7E-D9A3B12F6E40}")};
};

class Script {
public:
    Script(Host& host, const std::string& text) {
        com::check(engine->AddNamedItem(Bstr("external"), host.face(), VARIANT_FALSE));
        com::check(engine->Run(Bstr(text + "\nfunction evaluated(text) { return eval(text); }")));
    }

    // The value of an expression as a text, or the error.
    std::string operator()(const std::string& expression) const {
        Variant result;
        const Ref<IWevoScript> kept = engine;
        if (FAILED(kept->Call(Bstr("evaluated"), Variant(Bstr(expression)), &result)))
            return com::get(*kept, &IWevoScript::get_ErrorDescription);
        return result.vt == VT_UNKNOWN ? "an object" : com::textOf(result).utf8();
    }

    Ref<IWevoScript> engine = com::make<CWevoScript>();
};

inline auto shortTimeLimit() { return QScopedValueRollback(Watchdog::limit, std::chrono::milliseconds(300)); }

class WithHost : public testing::Test {
protected:
    // Whatever a test has done, the engines and pages let go in the end.
    void TearDown() override {
        host->data = {};
        host->act = {};
        EXPECT_TRUE(eventually([&] { return host->references() == 1; }));
    }

    const Ref<Host> host = com::make<Host>();
};
