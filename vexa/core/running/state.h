#pragma once
// The states of the IDE, and what the status bar says of them. Colours are 0xRRGGBB.

#include "interfaces/norpak.h"

#include <optional>

namespace vexa {

// The order is there for the questions below, and for nobody else.
enum class State {
    noProject,
    connecting,
    commanding, // a command for the device outside a debug session
    editing,
    building,
    built,
    uploading,
    uploaded,
    synchronizing,
    debugCommand,
    running,
    runningTrace, // a debug print waits to be fetched
    paused,       // between two events
    stopped,      // in the application's code
    stoppedTrace,
};

// A project is open, and nothing is under way.
constexpr bool isAtRest(State state) {
    return state == State::editing || state == State::built || state == State::uploaded;
}
constexpr bool isBuilt(State state) { return state >= State::built; } // the program database is that of the sources
constexpr bool isUploaded(State state) { return state >= State::uploaded; }
constexpr bool isDebugging(State state) { return state >= State::synchronizing; }
constexpr bool isMachineKnown(State state) { return state >= State::running; }
constexpr bool isMachineStanding(State state) { return state >= State::runningTrace; } // if only behind a debug print
constexpr bool hasStopped(State state) { return state >= State::paused; }              // until the user lets it go on
constexpr bool isInCode(State state) { return state >= State::stopped; }
constexpr bool IsStoppedState(State state) { return state == State::paused || state == State::stopped; }
constexpr bool IsOperationState(State state) {
    return state == State::commanding || state == State::building || state == State::uploading ||
           state == State::synchronizing || state == State::debugCommand;
}
constexpr bool isWaitingForDevice(State state) {
    return state == State::connecting || (IsOperationState(state) && state != State::building);
}

// Each has a layout of panes of its own.
enum class Mode { noProject, editing, debugging };
constexpr Mode modeOf(State state) {
    return isDebugging(state) ? Mode::debugging : state == State::noProject ? Mode::noProject : Mode::editing;
}

enum Register { registerA, registerB, registerPc, registerCallDepth, registerFlags };

struct StatusText {
    std::string label; // for the window's title, which stays as it is when there is none
    std::string shortText, longText;
    uint32_t colour;
    std::optional<uint32_t> background = {};
    std::string extraText = {};
};
StatusText statusTextOf(State state, const KAVOR_PCODE_MACHINE_STATE& machine, bool isRelease);

}
