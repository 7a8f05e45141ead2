#include "system/class_catalogue.h"
#include "system/files.h"
#include "system/host.h"
#include "system/test/greeter/greeter.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <thread>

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
    EXPECT_EQ(greeter.as<ISupportErrorInfo>()->InterfaceSupportsErrorInfo(IGreeter::iid), S_OK);
    EXPECT_EQ(greeter.as<ISupportErrorInfo>()->InterfaceSupportsErrorInfo(greeterEvents), S_FALSE);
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

namespace {

struct IPart : Interface<IUnknown, "{4A7C2C5E-0B5C-4F38-9C1B-0D5E6B1A7F04}"> {
    virtual HRESULT Number(LONG* number) = 0;
};

// Offers the greeter's interface as its own.
class Whole : public com::Object<IPart> {
public:
    explicit Whole(bool& isAlive) : isAlive_(isAlive) {
        isAlive_ = true;
        void* greeter = nullptr;
        com::check(com::createInstance(greeterClass, ownUnknown(), IUnknown::iid, &greeter));
        greeter_ = Ref<IUnknown>::adopt(static_cast<IUnknown*>(greeter));
    }
    ~Whole() override { isAlive_ = false; }
    HRESULT Number(LONG* number) override { return *number = 7, S_OK; }

private:
    void* findInterface(const GUID& iid) override {
        void* face = nullptr;
        if (greeter_ && SUCCEEDED(greeter_->QueryInterface(iid, &face))) Release(); // the caller adds the reference
        return face;
    }

    bool& isAlive_;
    Ref<IUnknown> greeter_;
};

}

TEST(Components, ActAsPartOfAnOuterObject) {
    bool isAlive = false;
    auto part = com::make<Whole>(isAlive).as<IPart>();
    auto greeter = part.as<IGreeter>();
    ASSERT_TRUE(greeter);
    EXPECT_EQ(greeter.as<IUnknown>(), part.as<IUnknown>()); // one identity
    EXPECT_TRUE(greeter.as<IPart>());
    part = nullptr;
    EXPECT_TRUE(isAlive); // the inner interface holds the whole
    greeter = nullptr;
    EXPECT_FALSE(isAlive);

    void* object = nullptr;
    EXPECT_EQ(com::createInstance(greeterClass, com::make<Whole>(isAlive)->ownUnknown(), IGreeter::iid, &object),
              E_INVALIDARG); // an outer object needs the inner one's own IUnknown
}

TEST(Components, MissingOnesAreReported) {
    Ref<IClassFactory> factory;
    EXPECT_EQ(com::getClassObject(IPart::iid, factory), REGDB_E_CLASSNOTREG);
    void* object = nullptr;
    EXPECT_EQ(com::createInstance(greeterClass, nullptr, IPart::iid, &object), E_NOINTERFACE);
    EXPECT_EQ(object, nullptr);
}

TEST(Components, EnteredAtTheSameTimeAreAllInTheCatalogue) {
    constexpr size_t libraries = 8;
    auto path = [](size_t number) { return files::programFolder() + "missing" + std::to_string(number) + ".so"; };
    auto entered = [] {
        auto entries = com::readCatalogue();
        return std::count_if(entries.begin(), entries.end(),
                             [](const com::ClassEntry& entry) { return entry.library.starts_with("missing"); });
    };
    auto forAll = [&](auto enter) {
        std::vector<std::jthread> threads;
        for (size_t i = 0; i < libraries; ++i)
            threads.emplace_back(enter, i);
    };
    forAll([&](size_t i) {
        const com::ComponentClass offered{Host::current().newGuid(), "Example.Missing", 1, "", nullptr};
        for (int times = 0; times < 3; ++times)
            com::enterClasses(path(i), {&offered, 1});
    });
    EXPECT_EQ(entered(), libraries);
    EXPECT_THROW(com::create<IGreeter>(u"example.missing"), com::ComError);
    forAll([&](size_t i) { com::enterClasses(path(i), {}); });
    EXPECT_EQ(entered(), 0);
    EXPECT_TRUE(com::create<IGreeter>(greeterClass)); // the others stay
}
