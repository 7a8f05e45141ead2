#include "system/test/greeter/greeter.h"

#include "system/errors.h"
#include "system/events.h"

namespace {

class Greeter : public com::Object<IGreeter, com::ErrorInfoFor<IGreeter>, com::ConnectionPoints> {
public:
    Greeter() { offerEvents({&greeted_}); }

    HRESULT Greet(BSTR name, BSTR* greeting) override {
        return com::guard([&] {
            if (!SysStringLen(name)) throw com::ComError(E_INVALIDARG, u"Nobody is there to greet.");
            greeted_.fire(1, {Bstr(bstrView(name))});
            return returnText(u"Hello, " + std::u16string(bstrView(name)), greeting);
        });
    }

private:
    com::SinkList greeted_{greeterEvents};
};

constexpr com::ComponentClass classes[] = {
    {greeterClass, "Example.Greeter", 2, "Greets whoever has a name", com::createObject<Greeter>},
};

}

std::span<const com::ComponentClass> componentClasses() { return classes; }
