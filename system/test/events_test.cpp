#include "system/test/greeter/greeter.h"

#include "system/events.h"

#include <gmock/gmock.h>

using com::Subscription;
using testing::ElementsAre;

namespace {

// Greets through the example component and writes down which listener heard it.
struct Listening : testing::Test {
    Subscription listen(std::string name, std::function<void()> reaction = [] {}) {
        return Subscription(greeter.get(), greeterEvents, [=, this](DISPID member, const com::Arguments& arguments) {
            heard.push_back(name + std::to_string(member) + bstrUtf8(arguments.text(0)));
            reaction();
        });
    }
    std::vector<std::string> greet() {
        heard.clear();
        Bstr greeting;
        com::check(greeter->Greet(Bstr(u"!"), greeting.put()));
        return heard;
    }

    Ref<IGreeter> greeter = com::create<IGreeter>(greeterClass);
    std::vector<std::string> heard;
};

}

TEST_F(Listening, ReachesEverySinkInOrderAndReusesFreedPlaces) {
    Subscription a = listen("a"), b = listen("b"), c = listen("c");
    EXPECT_THAT(greet(), ElementsAre("a1!", "b1!", "c1!"));
    b = Subscription();
    EXPECT_THAT(greet(), ElementsAre("a1!", "c1!"));
    Subscription d = listen("d"), e = listen("e");
    EXPECT_THAT(greet(), ElementsAre("a1!", "d1!", "c1!", "e1!"));
}

TEST_F(Listening, GoesOnAfterASinkThatFailsOrLeavesOrJoins) {
    Subscription a, b, c, late;
    a = listen("a", [] { throw std::runtime_error("a sink's own trouble"); });
    b = listen("b", [&] {
        c = Subscription();
        late = listen("late"); // in the place of c
        b = Subscription();
    });
    c = listen("c");
    Subscription d = listen("d");
    EXPECT_THAT(greet(), ElementsAre("a1!", "b1!", "d1!"));
    EXPECT_THAT(greet(), ElementsAre("a1!", "late1!", "d1!"));
}

TEST_F(Listening, TellsWhoIsConnected) {
    auto container = greeter.as<IConnectionPointContainer>();
    Ref<IConnectionPoint> point;
    EXPECT_EQ(container->FindConnectionPoint(IGreeter::iid, point.put()), CONNECT_E_NOCONNECTION);

    Ref<IEnumConnectionPoints> points;
    com::check(container->EnumConnectionPoints(points.put()));
    ASSERT_EQ(points->Next(1, point.put(), nullptr), S_OK);
    GUID iid;
    com::check(point->GetConnectionInterface(&iid));
    EXPECT_EQ(iid, greeterEvents);
    Ref<IConnectionPoint> more;
    EXPECT_EQ(points->Next(1, more.put(), nullptr), S_FALSE);

    DWORD cookie = 0;
    EXPECT_EQ(point->Advise(greeter.as<IUnknown>().get(), &cookie), com::CONNECT_E_CANNOTCONNECT);
    EXPECT_EQ(point->Unadvise(1), CONNECT_E_NOCONNECTION);
    Subscription listener = listen("a");
    Ref<IEnumConnections> connections;
    com::check(point->EnumConnections(connections.put()));
    CONNECTDATA connection[2];
    ULONG fetched = 0;
    EXPECT_EQ(connections->Next(2, connection, &fetched), S_FALSE);
    ASSERT_EQ(fetched, 1u);
    connection[0].pUnk->Release();
    EXPECT_EQ(point->Unadvise(connection[0].dwCookie), S_OK);
    EXPECT_THAT(greet(), ElementsAre());
}
