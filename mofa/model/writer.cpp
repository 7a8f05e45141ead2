#include "mofa/model/writer.h"

#include "system/bytes.h"

namespace mofa {

namespace {

class TableWriter {
public:
    explicit TableWriter(const Model& model) : model_(model), file_(*model.file) {}

    void write(container::Kind kind) {
        file_.clearSymbols();
        file_.bytes(MOFA_SECTION_LIB_FILE_DIR).clear();
        file_.bytes(MOFA_SECTION_RES_FILE_DIR).clear();
        for (int section = MOFA_SECTION_COUNT_BIN; section < MOFA_SECTION_COUNT_OBJ; ++section)
            file_.sections[section].bytes.clear();

        writeFiles(MOFA_SECTION_LIB_FILE_DIR, model_.libraryFiles);
        writeFiles(MOFA_SECTION_RES_FILE_DIR, model_.resourceFiles);
        if (kind == container::Kind::image) return;
        writeReadOnlyItems();
        writeAddresses();
        writeTypes();
        writeFunctions();
        writeScopes();
        writeVariables();
        writeObjects();
        writeSyscalls();
        writeLines();
    }

private:
    DWORD symbol(Name name) { return file_.addSymbol(name); }

    template <class Record> void put(MOFA_SECTIONS section, const Record& record) {
        appendBytes(file_.bytes(section), record);
    }
    template <class Record> void putList(MOFA_SECTIONS section, const std::vector<Record>& records) {
        auto first = reinterpret_cast<const uint8_t*>(records.data());
        appendBytes(file_.bytes(section), std::span(first, records.size() * sizeof(Record)));
    }

    void writeFiles(MOFA_SECTIONS section, const std::vector<LinkedFile>& files) {
        for (const LinkedFile& file : files)
            put(section, MOFA_FILE_DIR_ENTRY{symbol(file.name), file.offset, file.size});
    }

    void writeReadOnlyItems() {
        for (const ReadOnlyItem& item : model_.readOnlyItems) {
            put(MOFA_SECTION_RDATA_DIR, MOFA_RDATA_DIR_ENTRY{item.offset, item.size, DWORD(item.references.size())});
            putList(MOFA_SECTION_RDATA_DIR, item.references);
        }
    }

    void writeAddresses() {
        for (const Address& address : model_.addresses) {
            put(MOFA_SECTION_ADDRESSES, MOFA_ADDRESS_ENTRY{address.flags, symbol(address.name), address.value,
                                                           address.base, DWORD(address.references.size())});
            putList(MOFA_SECTION_ADDRESSES, address.references);
        }
    }

    void writeTypes() {
        for (const TypeDescription& type : model_.types) {
            DWORD count = type.isArray() ? type.elementCount : type.isPointer() ? 1 : DWORD(type.members.size());
            put(MOFA_SECTION_TYPES,
                MOFA_TYPE_ENTRY{BYTE(type.kind), symbol(type.name), type.size, count, DWORD(type.references.size())});
            if (type.kind == MOFA_TYPE_ENUM) {
                put(MOFA_SECTION_TYPES, type.element.m_Type);
                for (const Member& member : type.members)
                    put(MOFA_SECTION_TYPES, MOFA_ENUM_MEMBER_ENTRY{symbol(member.name), member.value});
            } else if (type.isStructure()) {
                for (const Member& member : type.members)
                    put(MOFA_SECTION_TYPES, MOFA_STRUCT_MEMBER_ENTRY{symbol(member.name), member.type, member.value});
            } else {
                put(MOFA_SECTION_TYPES, type.element);
            }
            putList(MOFA_SECTION_TYPES, type.references);
        }
    }

    void writeFunctions() {
        for (const Function& function : model_.functions) {
            put(MOFA_SECTION_FUNCTIONS, MOFA_FUNCTION_ENTRY{function.flags, symbol(function.name), function.address,
                                                            function.event, DWORD(function.callees.size())});
            putList(MOFA_SECTION_FUNCTIONS, function.callees);
        }
    }

    void writeScopes() {
        for (const Scope& scope : model_.scopes)
            put(MOFA_SECTION_SCOPES, MOFA_SCOPE_ENTRY{anchor(scope.begin), anchor(scope.end)});
    }
    MOFA_SRC_ANCHOR anchor(const Anchor& anchor) {
        return {{symbol(model_.sourceFiles[anchor.file]), anchor.line, anchor.column}, anchor.address};
    }

    void writeVariables() {
        for (const Variable& variable : model_.variables)
            put(MOFA_SECTION_VARIABLES, MOFA_VARIABLE_ENTRY{variable.flags, symbol(variable.name), variable.address,
                                                            variable.scope, variable.type});
    }

    void writeObjects() {
        for (const PlatformObject& object : model_.objects) {
            put(MOFA_SECTION_OBJECTS, MOFA_OBJECT_ENTRY{symbol(object.name), DWORD(object.properties.size())});
            for (const Property& property : object.properties)
                put(MOFA_SECTION_OBJECTS, MOFA_PROPERTY_ENTRY{symbol(property.name), property.syscallGet,
                                                              property.syscallSet, property.type});
        }
    }

    void writeSyscalls() {
        for (const Syscall& syscall : model_.syscalls)
            put(MOFA_SECTION_SYSCALLS, MOFA_SYSCALL_ENTRY{symbol(syscall.name), syscall.number});
    }

    // Neighbouring lines of one source file form a group.
    void writeLines() {
        const std::vector<Line>& lines = model_.lines;
        for (size_t start = 0, end = 0; start < lines.size(); start = end) {
            while (end < lines.size() && model_.sameSourceFile(lines[start].file, lines[end].file))
                ++end;
            put(MOFA_SECTION_LINE_INFO,
                MOFA_SRC_FILE_ENTRY{symbol(model_.sourceFiles[lines[start].file]), DWORD(end - start)});
            for (size_t i = start; i < end; ++i)
                put(MOFA_SECTION_LINE_INFO, MOFA_LINE_INFO_ENTRY{lines[i].line, lines[i].address});
        }
    }

    const Model& model_;
    container::File& file_;
};

}

void writeTables(const Model& model, container::Kind kind) { TableWriter(model).write(kind); }

}
