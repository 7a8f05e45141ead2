#include "norik/test/listener.h"
#include "simulator/host/udp_transport.h"
#include "testing/devices/counting_image.h"
#include "testing/devices/device_client.h"
#include "testing/devices/restarting_device.h"
#include "testing/devices/scripted_devices.h"
#include "testing/network/cable.h"

#include <list>
#include <set>

namespace {

using protocol::devicePort;
using protocol::MachineState;
using protocol::serverPort;
using testing::UnorderedElementsAre;
using Events = _IKvRefreshEvents;

template <class Face> std::string textFrom(const Ref<Face>& object, HRESULT (Face::*property)(BSTR*)) {
    Bstr text;
    com::check((*object.*property)(text.put()));
    return text.utf8();
}
template <class Face, class Number> int numberFrom(const Ref<Face>& object, HRESULT (Face::*property)(Number*)) {
    Number number;
    com::check((*object.*property)(&number));
    return number;
}

// "0.1.2.3.4.5 127.0.0.1 <TEST-1.00.00> 'app' 2 on lo"
std::string describe(const Ref<IUnknown>& info) {
    if (auto server = info.as<IKvServerInfo>())
        return text::format(
            "%s %s %s '%s' '%s' %s", textFrom(server, &IKvServerInfo::get_MacAddress),
            textFrom(server, &IKvServerInfo::get_IpAddress), textFrom(server, &IKvServerInfo::get_Version),
            textFrom(server, &IKvServerInfo::get_OwnerName), textFrom(server, &IKvServerInfo::get_DeviceName),
            numberFrom(server, &IKvServerInfo::get_IsReachable) ? "reachable" : "unreachable");
    auto device = info.as<IKvDeviceInfo>();
    Ref<IKvAdapterInfo> adapter;
    com::check(device->get_Adapter(adapter.put()));
    return text::format("%s %s %s '%s' %d on %s", textFrom(device, &IKvDeviceInfo::get_MacAddress),
                        textFrom(device, &IKvDeviceInfo::get_IpAddress), textFrom(device, &IKvDeviceInfo::get_Version),
                        textFrom(device, &IKvDeviceInfo::get_ApplicationName),
                        numberFrom(device, &IKvDeviceInfo::get_State), textFrom(adapter, &IKvAdapterInfo::get_Name));
}

struct Finder {
    explicit Finder(std::u16string_view progId = u"norik.udprefresh") : object(com::create<IKvRefresh>(progId)) {
        events = {object.get(), Events::iid, [this](DISPID event, const com::Arguments& arguments) {
                      LONG number = arguments.number(0);
                      if (event == Events::OnDeviceFound)
                          keys.push_back(number), found.push_back(describe(info(number)));
                      if (event == Events::OnDeviceRemoved) removed.push_back(number);
                      if (event == Events::OnRefreshProgress) progress.push_back(number);
                      if (event == Events::OnRefreshComplete) ++completions;
                      if (reaction) reaction(event);
                  }};
    }
    Ref<IUnknown> info(LONG key) const {
        Ref<IUnknown> info;
        object->GetDevice(key, info.put());
        return info;
    }
    void start() {
        found.clear(), keys.clear(), removed.clear(), progress.clear(), completions = 0;
        com::check(object->Refresh());
    }
    const std::vector<std::string>& refresh() {
        start();
        EXPECT_TRUE(runUntil([&] { return completions; }));
        return found;
    }
    std::string first() { // without waiting for the rest
        start();
        runUntil([&] { return !found.empty() || completions; });
        return found.at(0);
    }

    Ref<IKvRefresh> object;
    com::Subscription events;
    std::vector<std::string> found;
    std::vector<LONG> keys, removed, progress;
    int completions = 0;
    std::function<void(DISPID)> reaction;
};

auto answering(std::string question, std::string reply, int times = 1000) {
    return [=](const std::string& command) mutable {
        return command == question && times-- > 0 ? std::optional(reply) : std::nullopt;
    };
}

TEST(Refresh, TellsWhatEachDeviceDoes) {
    const std::pair<ScriptedDevice, std::string> cases[] = {
        {{.identity = "<V>/build/app"}, "<V> 'app' 2"},
        {{.identity = "<V>/"}, "<V> '' 0"},
        {{.identity = "<V>//a/b|c"}, "<V> 'a/b|c' 2"},
        {{.identity = "bare"}, "bare '' 0"},
        {{.identity = "<V>/b/a", .state = MachineState{.run = 'R'}}, "<V> 'a' 2"},
        {{.identity = "<V>/b/a", .state = MachineState{.run = 'P'}}, "<V> 'a' 2"},
        {{.identity = "<V>/b/a", .state = MachineState{}}, "<V> 'a' 4"},
        {{.identity = "<V>/b/a", .state = MachineState{.stopped = 'B'}}, "<V> 'a' 5"},
        {{.identity = "<V>/b/a", .state = MachineState{.stopped = 'P'}}, "<V> 'a' 5"},
        {{.identity = "<V>/", .state = MachineState{.applicationMissing = true}}, "<V> '' 0"},
        // Lost datagrams are made up for, and a device that tells little is still there.
        {{.identity = "<V>/b/a", .script = answering("?", "", 2)}, "<V> 'a' 2"},
        {{.identity = "<V>/b/a", .script = answering("X", "", 2)}, "<V> 'a' 2"},
        {{.identity = "<V>/b/a", .script = answering("PC", "", 2)}, "<V> 'a' 2"},
        {{.identity = "<V>/b/a", .script = answering("PC", "")}, "<V> 'a' 0"},
        {{.script = answering("X", "")}, " '' 0"},
        {{.script = answering("X", "Cwhat/is/that")}, " '' 0"},
    };
    withOwnNetwork([&] {
        std::vector<ScriptedDevice> scripts;
        std::vector<std::string> expected;
        for (const auto& [device, told] : cases) {
            expected.push_back(text::format("0.1.2.30.200.%d 127.0.0.1 %s on lo", scripts.size(), told));
            scripts.push_back(device);
            scripts.back().mac = {0, 1, 2, 30, 200, uint8_t(scripts.size() - 1)};
        }
        ScriptedDevices devices(devicePort, scripts);
        EXPECT_THAT(Finder().refresh(), testing::UnorderedElementsAreArray(expected));
    });
}

TEST(Refresh, FollowsTheSimulator) {
    withOwnNetwork([] {
        Finder finder;
        {
            TestHost log;
            UdpTransport udp(log);
            RestartingDevice simulator(udp);
            const std::string row = "0.1.2.3.4.5 127.0.0.1 <SIMULATOR-3.60.94> ";
            EXPECT_EQ(finder.first(), row + "'' 0 on lo");
            finder.object->Abort();

            auto client = com::make<Client>(com::create<IUnknown>(u"norik.udpdevice"));
            client->connect("0.1.2.3.4.5");
            client->load(counting("build-1").build());
            client->stateAfter(client->debuggee->BeginDebug());
            EXPECT_EQ(finder.first(), row + "'demo' 4 on lo");
            EXPECT_EQ(client->pcAfter(client->debuggee->RunTo(line(3))), line(3));
            EXPECT_EQ(finder.first(), row + "'demo' 5 on lo");
            client->outcome(client->debuggee->Run());
            EXPECT_EQ(finder.first(), row + "'demo' 2 on lo");
            client->leave();
        }
        const LONG key = finder.keys.at(0);
        EXPECT_THAT(finder.refresh(), IsEmpty());
        EXPECT_THAT(finder.removed, ElementsAre(key));
    });
}

TEST(Refresh, KeepsKeysAndObjectsAndRemovesTheSilent) {
    withOwnNetwork([] {
        ScriptedDevices devices(devicePort, {{.mac = {1}}, {.mac = {2}}});
        Finder finder;
        ASSERT_EQ(finder.refresh().size(), 2u);
        EXPECT_EQ(devices.datagrams(), 3 + 2 * 2u);
        EXPECT_THAT(finder.progress, ElementsAre(10, 20, 30, 40, 50, 60, 70, 80, 90));
        const LONG staying = finder.keys[0], going = finder.keys[1];
        const Ref<IUnknown> info = finder.info(staying), orphan = finder.info(going);

        devices.change(0, [](ScriptedDevice& device) { device.identity = "<NEW>/b/new"; });
        devices.change(1, [](ScriptedDevice& device) { device.isOn = false; });
        finder.first();
        finder.object->Abort();
        finder.object->Abort();
        EXPECT_EQ(finder.completions, 1);
        EXPECT_THAT(finder.removed, IsEmpty());

        finder.first();
        finder.refresh(); // anew
        EXPECT_THAT(finder.keys, ElementsAre(staying));
        EXPECT_THAT(finder.removed, ElementsAre(going));
        EXPECT_EQ(finder.info(staying), info);
        EXPECT_EQ(describe(info), "1.0.0.0.0.0 127.0.0.1 <NEW> 'new' 2 on lo");
        EXPECT_THAT(describe(orphan), testing::StartsWith("2.0.0.0.0.0"));
        IUnknown* none = nullptr;
        EXPECT_EQ(finder.object->GetDevice(going, &none), E_INVALIDARG);

        const size_t datagrams = devices.datagrams();
        pollfd work{loop::MessageLoop::current().descriptor(), POLLIN, 0};
        EXPECT_EQ(poll(&work, 1, 400), 0); // no timer and no socket is left
        EXPECT_EQ(devices.datagrams(), datagrams);
        EXPECT_EQ(finder.completions, 1);
    });
}

TEST(Refresh, ReportsEachWayOrTheChosenOne) {
    withCable([] {
        ScriptedDevices devices(devicePort, {{.mac = {1}, .ip = "10.0.0.7", .identity = "far/"}});
        Finder finder;
        EXPECT_THAT(finder.refresh(), UnorderedElementsAre("1.0.0.0.0.0 10.0.0.7 far '' 0 on lo",
                                                           "1.0.0.0.0.0 10.0.0.7 far '' 0 on left"));
        EXPECT_EQ(finder.keys.at(0), finder.keys.at(1));

        for (const network::Adapter& adapter : network::adapters())
            if (adapter.name == "left") finder.object->put_Adapter(Bstr(protocol::macText(adapter.mac)));
        EXPECT_EQ(finder.object->put_Adapter(Bstr("1.2.3")), E_INVALIDARG);
        EXPECT_THAT(finder.refresh(), ElementsAre("1.0.0.0.0.0 10.0.0.7 far '' 0 on left"));
        auto adapterOfLatest = [&] {
            Ref<IKvAdapterInfo> adapter;
            finder.info(finder.keys.at(0)).as<IKvDeviceInfo>()->get_Adapter(adapter.put());
            return std::pair(numberFrom(adapter, &IKvAdapterInfo::get_Type),
                             textFrom(adapter, &IKvAdapterInfo::get_IpAddress));
        };
        EXPECT_THAT(adapterOfLatest(), testing::Pair(KADAPTER_ETHERNET, "10.0.0.2"));
        finder.object->put_Adapter(Bstr("9.9.9.9.9.9")); // one that has gone
        EXPECT_EQ(finder.refresh().size(), 2);
        finder.object->put_Adapter(nullptr);
        finder.reaction = [&](DISPID) { finder.object->Abort(); };
        const bool isLocal = finder.first().ends_with("on lo"); // whichever answer comes first
        EXPECT_THAT(adapterOfLatest(), isLocal ? testing::Pair(KADAPTER_OTHER, "127.0.0.1")
                                               : testing::Pair(KADAPTER_ETHERNET, "10.0.0.2"));
    });
}

TEST(Refresh, KnowsASimulatorOnThisComputerOnEveryWay) {
    withCable([] {
        TestHost log;
        UdpTransport udp(log);
        RestartingDevice simulator(udp);
        const std::string row = "0.1.2.3.4.5 127.0.0.1 <SIMULATOR-3.60.94> '' 0 on ";
        EXPECT_THAT(Finder().refresh(), UnorderedElementsAre(row + "lo", row + "left"));
    });
}

TEST(Refresh, FindsASimulatorAtTheEndOfACable) {
    withCable([] {
        CableDevice simulator(counting("build-1").build());
        EXPECT_THAT(Finder().refresh(),
                    ElementsAre(testing::EndsWith(" 1.0.0.1 <SIMULATOR-3.60.94> 'demo' 4 on left")));
    });
}

TEST(Refresh, FindsServersAndWhetherTheyAreReachable) {
    withCable([] {
        ScriptedDevices devices(devicePort, {{.mac = {9}}});
        ScriptedDevices servers(serverPort, {{.mac = {1}, .ip = "10.0.0.7", .identity = "<V>/Ann/door"},
                                             {.mac = {2}, .ip = "10.0.1.7", .identity = "<V>//"}});
        Finder finder(u"fxd.udprefresh");
        finder.refresh();
        ASSERT_EQ(finder.keys.size(), 4u);
        EXPECT_THAT((std::vector{describe(finder.info(1)), describe(finder.info(2))}),
                    UnorderedElementsAre("1.0.0.0.0.0 10.0.0.7 <V> 'Ann' 'door' reachable",
                                         "2.0.0.0.0.0 10.0.1.7 <V> '' '' unreachable"));
        EXPECT_EQ(servers.datagrams(), 2 * (3 + 2u)); // on two ways, and no "PC"
        EXPECT_EQ(devices.datagrams(), 0u);
    });
}

TEST(Refresh, ListsHundredsOfDevices) {
#ifdef __SANITIZE_THREAD__ // on a busy computer it makes more than these answer too late every time
    static constexpr size_t count = 100;
#else
    static constexpr size_t count = 500;
#endif
    withCable([] {
        std::vector<ScriptedDevice> scripts;
        for (size_t i = 0; i < count; ++i)
            scripts.push_back({.mac = {2, 0, 0, 0, uint8_t(i >> 8), uint8_t(i)}, .ip = "10.0.0.7"});
        ScriptedDevices devices(devicePort, scripts);
        Finder finder;
        const auto isWhole = [](const std::string& device) { return device.find("'app' 2") != device.npos; };
        // A busy computer hears some answers too late. Before the devices are asked again, they must have come to rest.
        for (int round = 0; round < 20 && std::ranges::count_if(finder.refresh(), isWhole) != 2 * count; ++round)
            for (size_t heard = ~0; heard != devices.datagrams(); runFor(200ms))
                heard = devices.datagrams();
        EXPECT_EQ(finder.found.size(), 2 * count);
        EXPECT_THAT(finder.found, testing::Each(testing::HasSubstr("'app' 2")));
        EXPECT_EQ(std::set(finder.keys.begin(), finder.keys.end()).size(), count);
    });
}

TEST(Refresh, MayBeEndedFromWithinAnyEvent) {
    const std::function<void(Finder&)> endings[] = {
        [](Finder& finder) { finder.object->Abort(); },
        [](Finder& finder) { finder.object->Refresh(), finder.object->Abort(); },
        [](Finder& finder) { finder.events = {}, finder.object = nullptr, ++finder.completions; },
    };
    withOwnNetwork([&] {
        ScriptedDevices devices(devicePort, {{.mac = {1}}, {.mac = {2}}, {.mac = {3}}, {.mac = {4}}});
        std::list<Finder> finders;
        for (DISPID moment : {Events::OnDeviceRemoved, Events::OnDeviceFound, Events::OnRefreshProgress})
            for (const auto& ending : endings) {
                Finder& finder = finders.emplace_back();
                finder.start();
                runUntil([&] { return finder.found.size() == 4; });
                finder.object->Abort();
                finder.reaction = [&, moment](DISPID event) {
                    if (event == moment) ending(finder);
                };
            }
        for (size_t silent : {2, 3})
            devices.change(silent, [](ScriptedDevice& device) { device.isOn = false; });
        for (Finder& finder : finders)
            finder.start();
        runUntil([&] { return std::ranges::all_of(finders, &Finder::completions); });
        runFor(150ms);
        size_t place = 0;
        for (const Finder& finder : finders) {
            const size_t heard[] = {finder.removed.size(), finder.found.size(), finder.progress.size()};
            EXPECT_EQ(heard[place++ / std::size(endings)], 1u) << place;
            EXPECT_EQ(finder.completions, 1) << place;
        }
    });
}

TEST(Refresh, SurvivesRandomDatagrams) {
    withOwnNetwork([] {
        std::mt19937 random;
        for (auto [progId, port] : {std::pair{u"norik.udprefresh", devicePort}, {u"fxd.udprefresh", serverPort}}) {
            network::UdpSocket socket({network::anyAddress, port});
            Finder finder(progId);
            finder.start();
            network::Address asker;
            ASSERT_TRUE(socket.wait(5000) && socket.receive({}, asker));
            runUntil([&] {
                const std::string pieces[] = {"A",
                                              "/",
                                              "|",
                                              "]",
                                              protocol::formatState(protocol::accepted, {}).substr(0, random() % 64),
                                              randomBytes(random, random() % 8),
                                              std::string(random() % 2000, 'x')};
                std::string datagram = random() % 8 ? protocol::formatReply({uint8_t(random())}, "") : "";
                while (random() % 4)
                    datagram += pieces[random() % std::size(pieces)];
                socket.send(bytesOf(datagram + text::format("|%08x", random() % 3)), asker);
                return finder.completions;
            });
            EXPECT_EQ(finder.completions, 1);
            EXPECT_GT(finder.found.size(), 10u);
        }
    });
}

}
