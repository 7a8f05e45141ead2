#pragma once
// The place that the debugger's views are about: where the program stands, or a call that led there.

#include "vexa/core/open_project.h"
#include "vexa/core/running/program_database.h"

namespace vexa {

class Core;

class ExecutionPoint {
public:
    struct Place {
        uint32_t address;
        bool isCallerFrame; // then the address is that of the instruction behind the call
        std::optional<CodeLine> line = {};
        Ref<IPlixItem> item = {};             // of its file; null when the project doesn't list it
        std::optional<EKvLang> language = {}; // likewise; BASIC or C

        // Where scopes and names are looked up.
        uint32_t scopeAddress() const { return address - isCallerFrame; }
    };

    explicit ExecutionPoint(Core& core) : core_(core) {}

    void ShowExecutionPoint(uint32_t address, bool isCallerFrame);
    void ClearExecutionPoint();
    const std::optional<Place>& place() const { return place_; }
    Notification<> changed;

private:
    bool isShown(const Place& place) const;

    Core& core_;
    std::optional<Place> place_;
};

}
