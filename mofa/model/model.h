#pragma once
// The tables of an object file. Entries refer to each other by their positions.

#include "common/container/file.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

namespace mofa {

using Index = DWORD;
constexpr Index none = MOFA_NONE;
using References = std::vector<MOFA_REFERENCE_ENTRY>;
// Moves a reference with the bytes that it lies in. A place beyond the 32-bit range stays beyond every section, where
// relocation refuses it.
inline void shift(MOFA_REFERENCE_ENTRY& reference, DWORD distance) {
    const uint64_t place = uint64_t(reference.m_dwReferencedFrom) + distance;
    reference.m_dwReferencedFrom = DWORD(std::min<uint64_t>(place, UINT32_MAX));
}
using Name = std::string_view; // kept by the model, empty for none

struct Address {
    BYTE flags = 0;
    Name name;
    DWORD value = 0; // counted from the base address when there is one
    Index base = none;
    References references{};

    bool isDefined() const { return flags & MOFA_ADDR_DEFINED; }
    bool isCode() const { return flags & MOFA_ADDR_CODE; }
    bool isInit() const { return flags & MOFA_ADDR_INIT; }
};

struct Function {
    BYTE flags = 0;
    Name name;
    Index address = none;
    DWORD event = 0; // for event handlers
    std::vector<Index> callees{};
    DWORD frameBase = 0;
    DWORD frameSize = 0;

    bool isEvent() const { return flags & MOFA_FUN_EVENT; }
    bool isHtml() const { return flags & MOFA_FUN_HTML; }
};

struct Anchor {
    Index file = none; // in sourceFiles
    DWORD line = 0;
    DWORD column = 0;
    DWORD address = 0;
};

struct Scope {
    Anchor begin;
    Anchor end;
    Index parent = none;
    Index function = none;
};

struct Variable {
    BYTE flags = 0;
    Name name;
    Index address = none;
    Index scope = none; // none for a global
    MOFA_DATA_TYPE type{};

    bool isStatic() const { return flags & MOFA_VAR_STATIC; }
};

struct Property {
    Name name;
    DWORD syscallGet = 0;
    DWORD syscallSet = 0;
    MOFA_DATA_TYPE type{};
};

struct PlatformObject {
    Name name;
    std::vector<Property> properties{};
};

struct Syscall {
    Name name;
    WORD number = 0;
};

struct Member {
    Name name;
    DWORD value = 0;       // of an enumeration's member; a structure member's offset
    MOFA_DATA_TYPE type{}; // of a structure's member
};

struct TypeDescription {
    MOFA_DATA_TYPES kind = MOFA_TYPE_UNKNOWN;
    Name name;
    DWORD size = 0;
    DWORD elementCount = 0;   // of an array
    MOFA_DATA_TYPE element{}; // what an array holds, a pointer points to, an enumeration is stored as
    std::vector<Member> members{};
    References references{}; // places that receive the offset of the type's run-time record

    bool isArray() const { return kind == MOFA_TYPE_ARRAY || kind == MOFA_TYPE_ARRAY_C; }
    bool isStructure() const {
        return kind == MOFA_TYPE_STRUCT || kind == MOFA_TYPE_STRUCT_C || kind == MOFA_TYPE_UNION;
    }
    bool isPointer() const { return kind == MOFA_TYPE_POINTER || kind == MOFA_TYPE_REFERENCE; }

    // The n-th type that a value of this one holds, null behind the last. Pointers hold nothing.
    const MOFA_DATA_TYPE* part(size_t n) const {
        if (isArray()) return n == 0 ? &element : nullptr;
        return isStructure() && n < members.size() ? &members[n].type : nullptr;
    }
};

struct ReadOnlyItem {
    DWORD offset = 0; // in RDATA
    DWORD size = 0;
    References references{};
};

struct Line {
    Index file = none; // in sourceFiles
    DWORD line = 0;
    DWORD address = 0;
};

struct LinkedFile {
    Name name;
    DWORD offset = 0; // in FILE_DATA
    DWORD size = 0;
};

struct Model {
    explicit Model(std::shared_ptr<container::File> file) : file(std::move(file)) {}

    std::shared_ptr<container::File> file; // header values and the bytes of CODE, INIT, RDATA and FILE_DATA
    bool isRelocated = false;

    std::vector<Address> addresses;
    std::vector<TypeDescription> types;
    std::vector<Function> functions;
    std::vector<Scope> scopes;
    std::vector<Variable> variables;
    std::vector<PlatformObject> objects;
    std::vector<Syscall> syscalls;
    std::vector<ReadOnlyItem> readOnlyItems;
    std::vector<Line> lines;
    std::vector<Name> sourceFiles;
    std::vector<Name> libraryNames;
    std::vector<Name> includeNames;
    std::vector<LinkedFile> libraryFiles;
    std::vector<LinkedFile> resourceFiles;
    std::vector<std::shared_ptr<const std::string>> nameTexts; // what the names point into

    DWORD codeWidth() const { return file->flags & MOFA_FLAG_CODE24 ? 3 : 2; }
    DWORD dataWidth() const { return file->flags & MOFA_FLAG_DATA32 ? 4 : 2; }
    DWORD sizeOf(const MOFA_DATA_TYPE& type) const;
    // What a variable takes up in memory: the value, or the pointer to it.
    DWORD storageOf(const Variable& variable) const;
    // A range of a section that tables point to. Clients can change sections, so it may be gone.
    std::span<const uint8_t> bytesAt(MOFA_SECTIONS section, DWORD offset, DWORD size) const;

    Name keep(std::string text); // a name for an entry
    Index sourceFile(Name name); // its position in sourceFiles, entered when it is new
    bool sameSourceFile(Index a, Index b) const;

private:
    std::unordered_map<Name, Index> sourceFileIndex_;
};

// Names that begin with "!" were made by a compiler and stand for nothing outside their file.
inline bool isAnonymous(Name name) { return name.empty() || name[0] == '!'; }

constexpr bool hasDescription(int type) {
    return type >= MOFA_TYPE_ENUM && type <= MOFA_TYPE_UNION && type != MOFA_TYPE_VOID && type != MOFA_TYPE_BITFIELD;
}

struct SimpleType {
    const char* name;
    DWORD size;
};
constexpr SimpleType simpleTypes[] = {{"(unknown)", 0}, {"boolean", 1}, {"byte", 1}, {"char", 1}, {"word", 2},
                                      {"short", 2},     {"dword", 4},   {"long", 4}, {"real", 4}};
constexpr bool isSimpleType(int type) { return type >= MOFA_TYPE_BOOLEAN && type <= MOFA_TYPE_REAL; }

}
