#pragma once
// Types in an object file. Pointers, arrays, enumerations and structures have a record in TYPES; the five bytes by
// which other records name a type hold its number there, or else all that is to be said of it.

#include "interfaces/mofa.h"
#include "modra/storage/sections.h"
#include "modra/types/type_manager.h"

#include <unordered_map>

namespace modra {

class TypeWriter {
public:
    // Writes TYPES.
    TypeWriter(const CKvTypeMgr& types, SectionWriter& file);

    // A type that the manager doesn't list, such as one of an import's import, gets its record now.
    MOFA_DATA_TYPE WriteDataType(const CKvTypeRoot& type);

private:
    DWORD numberOf(const CKvTypeRoot& type);
    MOFA_DATA_TYPE describe(const CKvTypeRoot& type);
    void writeNewRecords();
    void writeHead(const CKvTypeRoot& type, DWORD elementCount);
    void write(const CKvEnumType& type);
    void write(const CKvStructType& type);

    SectionWriter& file_;
    std::vector<const CKvTypeRoot*> numbered_;
    std::unordered_map<const CKvTypeRoot*, DWORD> numbers_;
    size_t written_ = 0;
};

class TypeReader {
public:
    // Clears the manager and fills it from TYPES.
    TypeReader(CKvTypeMgr& types, SectionReader& file);

    CKvTypeRoot& ReadDataType(const MOFA_DATA_TYPE& description);

private:
    struct Record {
        MOFA_TYPE_ENTRY head;
        MOFA_DATA_TYPE base = {};
        std::vector<MOFA_STRUCT_MEMBER_ENTRY> members = {};
        std::span<const BYTE> references = {};
        CKvTypeRoot* type = nullptr;

        void readFixups(Arena& memory, FixupList& fixups) const;
    };

    void readRecord(const MOFA_TYPE_ENTRY& head, ByteReader& rest);
    CKvEnumType& readEnumeration(const MOFA_TYPE_ENTRY& head, ByteReader& rest);
    CKvTypeRoot& typeOf(Record& record, uint32_t depth);
    CKvTypeRoot& typeOf(const MOFA_DATA_TYPE& description, uint32_t depth);
    CKvTypeRoot& baseType(BYTE code) const;
    Record* structureIn(MOFA_DATA_TYPE description);
    void fillStructures();
    void fill(const Record& record);

    CKvTypeMgr& types_;
    SectionReader& file_;
    std::vector<Record> records_;
};

}
