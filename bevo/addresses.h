#pragma once
// Places in code and data that the linker moves: each has a name, and a list of the spots that receive its value.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

class StorageArea;

// A spot in a section that the linker patches.
struct Reference {
    Reference* next = nullptr; // the last one leads back to the first
    uint32_t offset = 0;
    uint8_t type = 0; // MOFA_REFERENCE_TYPES: the section
};

class ReferenceList {
public:
    void append(Reference& reference);
    void takeAll(ReferenceList& other);
    bool empty() const { return !last_; }
    uint32_t count() const;

    template <class Visit> void each(Visit&& visit) const {
        for (const Reference* reference = last_; reference;) {
            reference = reference->next;
            visit(*reference);
            if (reference == last_) break;
        }
    }

private:
    Reference* last_ = nullptr;
};

// The name under which the linker knows an address. Names that begin with "!" are private to the object file.
struct AddressTag {
    enum Kind : uint8_t {
        none,      // never seen by the linker: the arguments of system calls lie at fixed places
        label,     // "again@Main", "!false_jmp@Main"; "again" outside procedures
        entry,     // "?F:Main"
        argument,  // "?A:Area:0"
        variable,  // "?V:count"
        local,     // "?V:i:local(Main:3)"
        temporary, // "!V:_tmp_7"
        element,   // "?V:buffer+0a": an offset from another address
    };
    Kind kind = none;
    uint32_t number = 0;
    std::string_view name = {};
    const std::string* procedure = nullptr;
};

struct ADDRESS {
    explicit ADDRESS(const AddressTag& tag, uint8_t flags) : tag(tag), flags(flags) {}

    AddressTag tag;
    uint8_t flags;           // MOFA_ADDRESS_FLAGS
    int index = -1;          // in the object file's table; -1 while it has none
    uint32_t value = 0;      // offset in its section, memory area or base
    ADDRESS* next = nullptr; // in the order of creation
    ReferenceList references;

    bool isCode() const;
    bool isDefined() const;
};

struct DATA_ADDRESS : ADDRESS {
    using ADDRESS::ADDRESS;

    DATA_ADDRESS* base = nullptr; // of an element or member at a fixed offset
    uint32_t size = 0;            // bytes it takes in its area

    StorageArea* area = nullptr; // while it takes room there
    DATA_ADDRESS* previousInArea = nullptr;
    DATA_ADDRESS* nextInArea = nullptr;
};

void appendTag(const ADDRESS& address, std::string& text);

// Memory for the globals, or for the variables of the procedure that is being compiled. A new variable lies behind the
// last one that is still alive.
class StorageArea {
public:
    // Globals start as zero, so they never take room that a temporary of the initialisation code had before them.
    explicit StorageArea(bool reusesTemporaries) : reusesTemporaries_(reusesTemporaries) {}

    void add(DATA_ADDRESS& address, uint32_t size, bool isTemporary);
    static void remove(DATA_ADDRESS& address);

private:
    const bool reusesTemporaries_;
    uint32_t temporariesEnd_ = 0;
    DATA_ADDRESS* last_ = nullptr;
};
