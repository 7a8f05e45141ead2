#pragma once
// Places in code and data that the linker moves: each has a name, and a list of the spots that receive its value.

#include "interfaces/mofa.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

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
    ADDRESS(const AddressTag& tag, uint8_t flags, ADDRESS* base = nullptr, uint32_t value = 0)
        : tag(tag), flags(flags), value(value), base(base) {}

    AddressTag tag;
    uint8_t flags;  // MOFA_ADDRESS_FLAGS
    int index = -1; // in the object file's table; -1 while it has none
    uint32_t value; // offset in its section, memory area or base
    ADDRESS* base;  // of an element or member at a fixed offset
    ReferenceList references;

    bool isCode() const { return flags & MOFA_ADDR_CODE; }
    bool isDefined() const { return flags & MOFA_ADDR_DEFINED; }
};

void appendTag(const ADDRESS& address, std::string& text);

class StorageArea;

// The memory that a variable takes as long as this lives.
class Storage {
public:
    Storage() = default;
    Storage(const Storage&) = delete;
    ~Storage() {
        if (area_) release();
    }

private:
    friend class StorageArea;
    void release();

    StorageArea* area_ = nullptr; // none when it takes no memory
    Storage* previous_ = nullptr;
    Storage* next_ = nullptr;
    uint32_t end_ = 0;
};

// Memory for the globals, or for the variables of the procedure that is being compiled. A new variable lies behind the
// last one that is still alive.
class StorageArea {
public:
    // Globals start as zero, so they never take room that a temporary of the initialisation code had before them.
    explicit StorageArea(bool reusesTemporaries) : reusesTemporaries_(reusesTemporaries) {}

    uint32_t take(Storage& storage, uint32_t size, bool isTemporary); // gives the offset

private:
    friend class Storage;
    const bool reusesTemporaries_;
    uint32_t temporariesEnd_ = 0;
    Storage* last_ = nullptr;
};
