#pragma once
// The simulated device.
//
// Its work is done in three places, each a function that a test can call without any thread:
//   tick()   every 10 ms: lamps, buzzer, keypad, timers
//   pass()   the main loop: the network, the monitor, and what happened outside turned into events
//   machine  the application
// Each family of services keeps its own state in the device and adds its system calls, hooks and event rules when the
// device is made; small_services.cpp shows how.

#include "simulator/device/events.h"
#include "simulator/device/host.h"
#include "simulator/device/image.h"
#include "simulator/device/machine.h"
#include "simulator/device/monitor.h"
#include "simulator/device/signal.h"
#include "simulator/device/storage.h"
#include "simulator/device/syscalls.h"
#include "simulator/panel/panel.h"
#include "simulator/ports/lines.h"

#include <array>
#include <atomic>
#include <functional>
#include <initializer_list>
#include <memory>
#include <mutex>
#include <typeindex>
#include <vector>

// What a family does when its time comes. Hooks of one kind run in the order in which they were added.
struct Hooks {
    using Hook = std::vector<std::function<void()>>;
    Hook start;       // main loop, once: the image is loaded and the transport open
    Hook application; // machine: the application starts from the beginning; event sources post again
    Hook tick;        // every 10 ms
    Hook pass;        // main loop, each time around
    Hook halfSecond;  // main loop
    Hook hold;        // buffers are about to move, or the flash to change: the main loop stands still
    Hook resume;      // it may go on

    // Main loop: a message for one of the kinds from messageNextHopResolved to messageSocketDiscard, and the timer.
    std::function<void(MessageKind, uint8_t object)> message;
    std::function<void()> networkTimer;
    // Main loop: a whole Ethernet frame from a raw transport.
    std::function<void(std::span<const uint8_t> frame)> frame;
    // Main loop: sends a datagram of the monitor through the device's own stack, when the transport is raw.
    std::function<void(std::string_view datagram, network::MacAddress mac, network::Address to)> sendDatagram;
};

class Device {
public:
    static constexpr std::string_view version = "<SIMULATOR-3.60.94>";

    explicit Device(DeviceHost& host);
    ~Device();
    Device(const Device&) = delete;

    DeviceHost& host;
    Panel panel;
    IoLines lines;
    Storage storage{host};
    Image image{storage};
    Machine machine{*this};
    DataMemory memory{machine.memoryBytes()};
    Monitor monitor{*this};
    SyscallTable syscalls;
    Hooks hooks;
    std::array<EventRules, 32> eventRules; // by event code
    EventRing events;

    // Guards what the main loop, the tick and the machine share. Never wait for another thread while it is held.
    std::recursive_mutex mutex;

    Selection selected;
    network::MacAddress macAddress{0, 1, 2, 3, 4, 200};
    std::atomic<bool> linkUp = false;
    std::atomic<uint32_t> milliseconds = 0;     // advances by 10 each tick
    std::atomic<uint32_t> halfSeconds = 0;      // since the start
    std::atomic<uint16_t> runningTicks = 0;     // since the last run command, while the application may run
    std::atomic<uint8_t> buttonHalfSeconds = 0; // carried by the last event of the MD button

    // Set it before start(). An application that reboots at its start would lock the user out, so after its own restart
    // it waits long enough for the monitor to hear a request that is repeated.
    RestartCause lastRestart = RestartCause::user;
    bool mayStartApplication() const { return lastRestart != RestartCause::application || milliseconds >= 1000; }

    std::atomic<bool> applicationMissing = true;
    std::atomic<bool> memoryOverflow = false; // the application needs more data memory than there is
    bool canRunApplication() const { return !applicationMissing && !memoryOverflow; }
    std::atomic<uint8_t> dark = 0; // ticks for which a host that looks for this device keeps the status lamps dark

    // The state of a family, made with State(Device&) when first asked for. Keep the reference: the look-up is slow.
    template <class State> State& part() {
        for (auto& [type, state] : parts_)
            if (type == typeid(State)) return *static_cast<State*>(state.get());
        auto state = std::make_shared<State>(*this);
        parts_.emplace_back(typeid(State), state);
        return *state;
    }

    // False: the ring is full and the event is lost.
    bool PostEvent(uint8_t code, std::initializer_list<uint8_t> parameters = {});
    // For sources that post once and then wait for their handler, which raises the flag again. It may have done so
    // before PostEvent() returns, so the flag falls first. Without room for the event it stays up.
    template <class Flag> bool postOnce(Flag& armed, uint8_t code, std::initializer_list<uint8_t> parameters = {}) {
        std::lock_guard lock(mutex);
        uint8_t before = armed;
        if (!before) return false;
        armed = 0;
        if (PostEvent(code, parameters)) return true;
        armed = before;
        return false;
    }
    // Asks the main loop for work; from every thread.
    bool PostMessage(MessageKind kind, uint8_t object = 0);
    // The main loop looks around again at once, because a system call has left it something to do.
    void wakeMainLoop() { host.transport().wake(); }
    // Runs `change` while the main loop stands still; for system calls that move buffers or rewrite the flash. The
    // mutex must be free.
    void holdMainLoop(const std::function<void()>& change);

    // The device's life: start() once, then tick(), pass() and machine.cycle() over and over. DeviceThreads does it;
    // without threads pass() runs the machine where it has to wait for it.
    void start();
    void tick();
    bool pass();                      // false: there was nothing to do
    void restart(RestartCause cause); // ends this device; the next one starts with what the storage holds
    bool hasTransport() const { return transportOpen_; }
    // Main loop: waits until the machine has come so far; false when the device is being switched off.
    bool WaitForMachine(const std::function<bool()>& done);

    std::atomic<bool> hasMachineThread = false;
    std::atomic<bool> switchedOff = false;
    Signal machineWork;    // an event or an order for the machine
    Signal machineChanged; // it stands still, or has served a property

private:
    void openTransport();
    bool receivePacket();
    void answerCommand(std::string_view datagram, const network::Address& from);
    void sendMachineReport();
    void handleMessage(uint8_t message);
    void halfSecond();
    void postButtonEvent(uint8_t code);
    void watchButton();
    void watchInputLines();

    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> parts_;
    MessageQueue messages_;
    std::mutex passing_; // held while the main loop works
    bool transportOpen_ = false;
    std::vector<uint8_t> packet_;

    uint8_t ticks_ = 0; // to the half-second
    std::atomic<bool> networkTimerDone_ = true;
    uint8_t sinceButton_ = 0;                  // half-seconds
    static constexpr uint8_t buttonAtRest = 3; // ticks that the button has to be held, or let go, before it counts
    uint8_t buttonCounter_ = buttonAtRest;
    bool buttonPressed_ = true; // the application is told first of all that it is not

    std::array<bool, IoLines::inputs> inputLevels_{};
    std::atomic<bool> inputLinesArmed_ = true;
};
