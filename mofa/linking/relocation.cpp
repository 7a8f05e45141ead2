#include "mofa/linking/relocation.h"

#include "common/pcode/instructions.h"
#include "mofa/linking/call_graph.h"
#include "mofa/linking/copies.h"
#include "mofa/linking/type_records.h"
#include "mofa/model/dependencies.h"
#include "mofa/model/failure.h"
#include "system/bytes.h"

#include <algorithm>
#include <cstring>

namespace mofa {

namespace {

constexpr int lowestLastEvent = 32; // the event directory never ends before it

class Relocation {
public:
    explicit Relocation(Model& model) : model_(model), file_(*model.file) {}

    void run() {
        writeTypeRecords(model_);
        orderByBase(model_.addresses, basesFirst_);
        checkAddresses();
        CallGraph calls = separateCalls();
        const DWORD stackSize = calls.stackLocations() * model_.codeWidth();

        prependInitialisation();
        shiftCode();
        layOutMemory(calls, stackSize);
        resolveBases();
        fillEventDirectory();
        patchReferences();
        model_.isRelocated = true;
    }

private:
    void checkAddresses() const;
    CallGraph separateCalls();
    void prependInitialisation();
    void shiftCode();
    uint64_t placeGlobals();
    void layOutMemory(CallGraph& calls, DWORD stackSize);
    void moveFrames(const CallGraph& calls);
    void resolveBases();
    void fillEventDirectory();
    void patchReferences();
    void patch(const References& references, DWORD value, DWORD width);
    std::span<uint8_t> target(MOFA_SECTIONS section, uint64_t offset, DWORD size, const char* outside);

    Model& model_;
    container::File& file_;
    std::vector<Index> basesFirst_;
    DWORD codeShift_ = 0; // by the initialisation code and its return instruction
};

// An address without a value of its own gets one from its base.
void Relocation::checkAddresses() const {
    std::vector<bool> isKnown(model_.addresses.size());
    for (Index index : basesFirst_) {
        const Address& address = model_.addresses[index];
        isKnown[index] = address.isDefined() || (!address.isCode() && address.base != none && isKnown[address.base]);
    }
    for (size_t i = 0; i < isKnown.size(); ++i)
        if (!isKnown[i])
            fail(errors::invalidData, "unable to relocate - unresolved address '%s'", model_.addresses[i].name);
}

// Of the program in which all that can be active at once have functions of their own.
CallGraph Relocation::separateCalls() {
    CallGraph calls(model_);
    calls.stackLocations(); // which also limits the copies
    if (!copySharedFunctions(model_, calls)) return calls;
    orderByBase(model_.addresses, basesFirst_);
    return CallGraph(model_);
}

void Relocation::prependInitialisation() {
    std::vector<uint8_t> program = file_.bytes(MOFA_SECTION_INIT);
    program.push_back(pcode::RET);
    codeShift_ = DWORD(program.size());
    appendBytes(program, file_.bytes(MOFA_SECTION_CODE));
    checkCodeSize(model_, program.size());
    file_.bytes(MOFA_SECTION_CODE) = std::move(program);
}

void Relocation::shiftCode() {
    auto shiftPlaces = [&](References& references) {
        for (MOFA_REFERENCE_ENTRY& reference : references)
            if (reference.m_Type == MOFA_REF_CODE) shift(reference, codeShift_);
    };
    for (Address& address : model_.addresses) {
        if (address.isCode() && !address.isInit() && address.base == none) address.value += codeShift_;
        shiftPlaces(address.references);
    }
    for (TypeDescription& type : model_.types)
        shiftPlaces(type.references);
    for (ReadOnlyItem& item : model_.readOnlyItems)
        shiftPlaces(item.references);
    for (Scope& scope : model_.scopes) {
        scope.begin.address += codeShift_;
        scope.end.address += codeShift_;
    }
    for (Line& line : model_.lines)
        line.address += codeShift_;
}

// Data memory: platform area, globals and kept frames, return-address stack, shared frames.
void Relocation::layOutMemory(CallGraph& calls, DWORD stackSize) {
    const DWORD platformSize = file_.allocation.m_dwPlatformSize;
    CallGraph::Memory memory = calls.placeFrames(placeGlobals(), stackSize);
    if (memory.localEnd > UINT32_MAX) fail(errors::invalidData, "This program requires too much memory");
    moveFrames(calls);
    file_.allocation.m_dwGlobalAllocSize = DWORD(memory.globalEnd - platformSize);
    file_.allocation.m_dwStackSize = stackSize;
    file_.allocation.m_dwLocalAllocSize = DWORD(memory.localEnd - memory.globalEnd - stackSize);
}

// Linking has placed the globals of all objects one behind the other, from 0.
uint64_t Relocation::placeGlobals() {
    const DWORD platformSize = file_.allocation.m_dwPlatformSize;
    uint64_t end = platformSize;
    std::vector<bool> isPlaced(model_.addresses.size());
    for (const Variable& variable : model_.variables) {
        bool isGlobal = variable.scope == none || variable.isStatic();
        Address& address = model_.addresses[variable.address];
        if (!isGlobal || variable.flags & MOFA_VAR_ARGUMENT || address.base != none) continue;
        const uint64_t value = uint64_t(address.value) + (isPlaced[variable.address] ? 0 : platformSize);
        isPlaced[variable.address] = true;
        address.value = DWORD(value);
        end = std::max(end, value + model_.storageOf(variable));
    }
    return end;
}

void Relocation::moveFrames(const CallGraph& calls) {
    std::vector<bool> isMoved(model_.addresses.size());
    for (const Variable& variable : model_.variables) {
        if (variable.scope == none || variable.isStatic() || isMoved[variable.address]) continue;
        Address& address = model_.addresses[variable.address];
        Index function = model_.scopes[variable.scope].function;
        if (address.base == none) address.value += calls.frameBase(function) - model_.functions[function].frameBase;
        isMoved[variable.address] = true;
    }
    for (Index i = 0; i < model_.functions.size(); ++i) {
        model_.functions[i].frameBase = calls.frameBase(i);
        if (calls.runsEvents(i)) model_.functions[i].flags |= MOFA_FUN_DOEVENTS;
    }
}

void Relocation::resolveBases() {
    for (Index index : basesFirst_) {
        Address& address = model_.addresses[index];
        if (address.base != none) address.value += model_.addresses[address.base].value;
        address.base = none;
    }
}

void Relocation::fillEventDirectory() {
    int highest = lowestLastEvent;
    for (const Function& function : model_.functions)
        if (function.isEvent()) highest = std::max(highest, int(function.event));
    std::vector<uint8_t>& directory = file_.bytes(MOFA_SECTION_EVENT_DIR);
    directory.assign(size_t(highest + 1) * sizeof(MOFA_EVENT_HANDLER_ENTRY), 0xFF);
    for (const Function& function : model_.functions) {
        const Address& entry = model_.addresses[function.address];
        if (!function.isEvent() || !entry.isDefined()) continue;
        MOFA_EVENT_HANDLER_ENTRY handler{entry.value, function.frameBase};
        std::memcpy(directory.data() + size_t(function.event) * sizeof handler, &handler, sizeof handler);
    }
}

void Relocation::patchReferences() {
    for (const Address& address : model_.addresses)
        patch(address.references, address.value, address.isCode() ? model_.codeWidth() : model_.dataWidth());
    for (const ReadOnlyItem& item : model_.readOnlyItems)
        patch(item.references, item.offset, model_.dataWidth());
}

// Code takes the value's low bytes, text takes them as hexadecimal digits: 002a.
void Relocation::patch(const References& references, DWORD value, DWORD width) {
    for (const MOFA_REFERENCE_ENTRY& reference : references) {
        DWORD offset = reference.m_dwReferencedFrom;
        switch (reference.m_Type) {
        case MOFA_REF_CODE:
            std::memcpy(target(MOFA_SECTION_CODE, offset, width, "code reference out of code section").data(), &value,
                        width);
            break;
        case MOFA_REF_INIT:
            target(MOFA_SECTION_INIT, offset, width, "init reference out of init section");
            std::memcpy(file_.bytes(MOFA_SECTION_CODE).data() + offset, &value, width);
            break;
        case MOFA_REF_HTML: {
            std::string digits = text::format("%08x", value);
            std::span<uint8_t> place =
                target(MOFA_SECTION_FILE_DATA, offset, 2 * width, "html reference out of file data section");
            std::copy(digits.end() - ptrdiff_t(place.size()), digits.end(), place.begin());
            break;
        }
        default: fail(errors::invalidData, "unsupported reference type '%d'", reference.m_Type);
        }
    }
}

std::span<uint8_t> Relocation::target(MOFA_SECTIONS section, uint64_t offset, DWORD size, const char* outside) {
    std::vector<uint8_t>& bytes = file_.bytes(section);
    if (!rangeInside(offset, size, bytes.size())) fail(errors::invalidData, outside);
    return std::span(bytes).subspan(offset, size);
}

}

void relocate(Model& model) { Relocation(model).run(); }

void checkCodeSize(const Model& model, uint64_t size, uint64_t copies) {
    const uint64_t reach = uint64_t(1) << 8 * model.codeWidth();
    if (size <= reach) return;
    const std::string ofCopies =
        copies ? text::format("; %d bytes are copies of procedures that wait, for each page has its own", copies) : "";
    fail(errors::invalidData, "This program requires too much code memory (%d bytes max)%s", reach, ofCopies);
}

}
