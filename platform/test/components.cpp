#include "platform/test/greeter/greeter.h"

#include <gtest/gtest.h>

TEST(Components, AreCreatedByProgIdInAnyCaseWithAndWithoutVersion) {
    for (const char16_t* progId : {u"Example.Greeter", u"example.greeter", u"EXAMPLE.GREETER.2"}) {
        Bstr greeting;
        com::check(com::create<IGreeter>(progId)->Greet(Bstr(u"Ada"), greeting.put()));
        EXPECT_EQ(greeting.utf8(), "Hello, Ada");
    }
    for (const char16_t* progId : {u"Example.Greeter.1", u"Example", u""})
        EXPECT_THROW(com::create<IGreeter>(progId), com::ComError);
}

TEST(Components, FailuresReachTheClientWithTheirDescription) {
    auto greeter = com::create<IGreeter>(greeterClass);
    try {
        com::check(greeter->Greet(Bstr(u""), nullptr));
        FAIL() << "greeted nobody";
    } catch (const com::ComError& error) {
        EXPECT_EQ(error.code(), E_INVALIDARG);
        EXPECT_EQ(error.description(), u"Nobody is there to greet.");
    }
    com::ErrorObject error;
    EXPECT_FALSE(com::takeErrorObject(error)); // the client took it
}
