#include "vexa/core/running/state.h"

#include "system/text.h"

namespace vexa {

namespace {

constexpr uint32_t grey = 0x808080, white = 0xFFFFFF, black = 0, green = 0x008000, yellow = 0xFFFF00, red = 0xFF0000;

const StatusText rows[] = {
    {"No project", "No project opened", "", grey},
    {"Editing", "Loading...", "", grey},
    {"Editing", "Communicating...", "", grey},
    {"Editing", "Edit", "", green},
    {"Editing", "Building...", "", grey},
    {"Editing", "Post build", "", 0x000080},
    {"Editing", "Loading...", "", grey},
    {"Editing", "Binary uploaded", "", 0x008080},
    {"DEBUG", "Synchronizing...", "", grey},
    {"", "Communicating...", "", grey},
    {"RUN", "RUN", "Target is running", white, green},
    {"", "TRACE", "Target is running (debug trace present)", white, green},
    {"PAUSE", "PAUSE", "Target is paused", white, 0x800000},
    {"BREAK", "BREAK", "Target is paused in user code", black, yellow},
    {"", "TRACE", "Target is paused in user code (debug trace present)", black, yellow},
};

// By their codes; the first two are no aborts.
constexpr LONG firstAbort = 2;
constexpr std::pair<const char*, const char*> aborts[] = {
    {"DIV0", "Division by zero."},
    {"IOC", "Invalid (unsupported) opcode has been encountered by the target (internal Vexa/KvOS error)."},
    {"OUM", "Invalid memory access (outside of user memory boundaries; internal Vexa/KvOS error)."},
    {"HALT", "Execution halted through BASIC instruction"},
    {"SOF", "Stack overflow. Execution cannot be continued (internal Vexa/KvOS error)."},
    {"DOEV", ""},
    {"SCL", ""},
    {"TDLF", "Failed to execute a \"loadable\" syscall. (internal Vexa/KvOS error)."},
    {"OOR", "Array index out of range"},
    {"FPERR", "Floating point error (positive/negative infinity or not a number)"},
};

void describeStop(StatusText& status, const KAVOR_PCODE_MACHINE_STATE& machine) {
    const DWORD ticks = machine.m_dwTickCount;
    status.extraText = ticks == 0xFFFF ? " >655.35 sec" : text::format(" %d.%02d sec", ticks / 100, ticks % 100);
    if (machine.m_lError < firstAbort) return;
    if (const auto index = size_t(machine.m_lError - firstAbort); index < std::size(aborts)) {
        status.shortText = text::format("ABORT(%s)", aborts[index].first);
        status.longText = aborts[index].second;
    } else {
        status.shortText = text::format("ABORT(%d)", machine.m_lError);
        status.longText = text::format("Unknown STOP CODE %d", machine.m_lError);
    }
    status.colour = white;
    status.background = red;
}

}

StatusText statusTextOf(State state, const KAVOR_PCODE_MACHINE_STATE& machine, bool isRelease) {
    StatusText status = rows[size_t(state)];
    if (hasStopped(state)) describeStop(status, machine);
    if (isRelease) {
        status.longText += status.longText.empty() ? "Release" : " (Release)";
        status.background = 0xFFDE82;
    }
    return status;
}

}
