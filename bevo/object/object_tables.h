#pragma once
// Writes what a compilation has produced into the sections of an object file.

#include "bevo/code/emission.h"
#include "bevo/object/program.h"
#include "system/bytes.h"

#include <array>
#include <string>
#include <string_view>
#include <vector>

class ObjectTables {
public:
    // Failures are com::ComErrors.
    ObjectTables(IMofaFileBase& file, Program& program, Emitter& emitter)
        : file_(file), program_(program), emitter_(emitter) {}
    void write();
    void writePage(std::string_view name); // the text of a page becomes a file of the device

private:
    void writeNames(MOFA_SECTIONS section, const Program::Names& names);
    void markBases();
    void writeAddresses();
    void writeTypes();
    void writeType(const DATA_TYPE& type);
    void writeFunctions();
    void writeScopes();
    void writeVariables();
    void writeObjects();
    void writeSyscalls();
    void writeLines();
    void writeReadOnlyData();

    DWORD symbol(std::string_view text);
    MOFA_DATA_TYPE encode(const DATA_TYPE* type) const;
    MOFA_SRC_ANCHOR encode(const Scope::Anchor& anchor);
    void addReferences(const ReferenceList& references);
    template <class Record> void add(const Record& record) { appendBytes(table_, record); }
    void finish(MOFA_SECTIONS section); // the table that add() has filled
    void writeSection(MOFA_SECTIONS section, const std::vector<uint8_t>& bytes);

    static constexpr int wanted = -2; // the index of an address that has none yet but needs one
    IMofaFileBase& file_;
    Program& program_;
    Emitter& emitter_;
    std::vector<uint8_t> table_;
    std::string name_; // that is being put together

    struct KnownSymbol {
        std::string text;
        DWORD id = MOFA_NONE;
    };
    std::array<KnownSymbol, 1024> symbols_;
};
