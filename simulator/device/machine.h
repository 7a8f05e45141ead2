#pragma once
// Runs the application: takes its events, calls its handlers, serves its system calls, and obeys the debugger.
//
// cycle() belongs to the machine's thread, or to a test. The main loop gives orders and, once isStill(), may look into
// the machine and change it: nothing moves before the next order.

#include "common/pcode/machine.h"
#include "common/protocol/messages.h"
#include "simulator/device/data_memory.h"
#include "simulator/device/events.h"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string_view>
#include <vector>

class Device;
enum class ImageState : uint8_t;

class Machine {
public:
    explicit Machine(Device& device) : device_(device) {}

    // For system calls.

    std::span<uint8_t, DataMemory::size> memoryBytes() {
        return std::span<uint8_t, DataMemory::size>(core_.memory.bytes());
    }
    pcode::Registers& registers = core_.registers; // pc is the instruction behind the call
    // The event whose handler runs; its code is 0 while the application's start-up code does.
    const Event& event() const { return event_; }
    bool debugMode() const { return debugMode_; }
    // The application may run: no debugger holds it, no upload is under way.
    bool runRequested() const { return runRequest_; }
    // Debug images: shows a line of text in the debugger, which stops the machine after the system call.
    void showDebugText(std::string_view text);
    // Calls a service as the application would, with the arguments in data memory; returns its status.
    uint8_t DispatchSyscall(uint32_t number);

    // The machine's thread. False: it waits for an event or an order.
    bool cycle();

    // Orders of the main loop.

    void loadImage(); // a good one, before the machine runs for the first time
    bool isStill() const { return phase_ != Phase::running; }
    bool inHandler() const { return active_; }
    protocol::MachineState state() const; // but for what the device knows: the missing application and the ticks

    struct RunCommand {
        std::optional<uint32_t> runTo;
        std::optional<pcode::DebugControl::Step> step;
        std::optional<std::vector<uint32_t>> breakpoints; // the old ones stay without
    };
    void run(RunCommand command);
    void setBreakpoints(std::vector<uint32_t> addresses);
    void stepInstruction();
    void pause(); // hasStopped() a little later: in a handler, unless none has begun
    bool hasStopped() const { return isStill() && !runRequest_; }

    // Stands the machine still for a command that changes the device. Afterwards an application that nobody debugs goes
    // on as if nothing had been; a debugger finds its own paused.
    void hold();
    void release();

    // Reads a property into the debugger's mailbox, or sets it from there, by calling its system call. It is done when
    // propertyDone().
    enum class PropertyAccess { get, set };
    void accessProperty(uint32_t syscall, PropertyAccess access);
    bool propertyDone() const { return !propertyWanted_; }

private:
    enum class Phase : uint8_t { off, waiting, running, paused };
    enum class Outcome { goOn, stop, doEvents };
    enum class DebugText : uint8_t { none, alone, atStop };

    bool startRunning();
    void startApplication();
    void resetSerialPorts();
    bool beginNextEvent();
    void beginEvent(const Event& event);
    void endEvent();
    void openDoEvents();
    void closeDoEvents();
    bool* busyFlag(const Event& event);
    void enter(uint32_t address, bool keepRegisters);
    void execute();
    void serveSyscall(uint32_t number);
    void stopFor(pcode::Stop reason);
    void standStill(Phase phase, bool isOrderDone = false);
    void serveProperty();
    template <class Change> void change(Change&& change);

    Device& device_;
    pcode::Machine core_{{.code = 3, .data = 4}, DataMemory::size};

    // The order and what becomes of it change together, under the lock.
    mutable std::mutex mutex_;
    std::atomic<Phase> phase_ = Phase::off;
    std::atomic<bool> runRequest_ = false;
    std::atomic<bool> debugMode_ = false;      // the image's
    std::atomic<bool> held_ = false;           // until release(), without a debugger
    bool runsBehindHold_ = false;              // unless it halts until then
    std::atomic<bool> active_ = false;         // a handler, or its beginning, is in progress
    std::atomic<bool> waitsInHandler_ = false; // for an event, in a doevents
    pcode::Registers lastRegisters_;           // while it runs
    std::atomic<uint8_t> syscallStatus_ = 0;
    std::atomic<uint8_t> fault_ = 0; // why the program stopped, until it runs on
    std::atomic<DebugText> debugText_ = DebugText::none;

    bool resetRegisters_ = false, checkFirst_ = true; // for the next execute()
    bool beginAgain_ = false;                         // the event that has just ended

    Event event_;
    struct Frame { // of a handler that waits in a doevents
        Event event;
        Selection selected;
        uint8_t handlerBase;
        bool* busy;
    };
    std::vector<Frame> frames_;
    std::array<bool, 32> busy_{}; // event codes whose handler waits in a doevents
    bool* eventBusy_ = &busy_[0]; // the running event's flag, even if its connection ends

    uint32_t propertySyscall_ = 0;
    PropertyAccess propertyAccess_ = PropertyAccess::get;
    std::atomic<bool> propertyWanted_ = false;
};
