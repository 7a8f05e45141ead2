#include "mofa/model/reader.h"

#include "common/container/records.h"
#include "mofa/model/dependencies.h"
#include "mofa/model/failure.h"

#include <algorithm>

namespace mofa {

namespace {

using container::readList;

constexpr DWORD highestEvent = 0xFFFF;

class TableReader {
public:
    TableReader(Model& model, const std::string& path) : model_(model), path_(path) {}

    void read() {
        const std::vector<uint8_t>& symbols = model_.file->bytes(MOFA_SECTION_SYMBOLS);
        if (!symbols.empty() && symbols.back() != 0) refuse("invalid symbols");
        names_ = std::make_shared<const std::string>(symbols.begin(), symbols.end());
        model_.nameTexts.push_back(names_);
        readAddresses();
        readTypes();
        computeTypeSizes();
        readFunctions();
        readScopes();
        readVariables();
        readObjects();
        readSyscalls();
        computeFrames();
        readReadOnlyItems();
        readLines();
        readNames(MOFA_SECTION_LIB_NAME_DIR, model_.libraryNames);
        readNames(MOFA_SECTION_INC_NAME_DIR, model_.includeNames);
        readFiles(MOFA_SECTION_LIB_FILE_DIR, model_.libraryFiles);
        readFiles(MOFA_SECTION_RES_FILE_DIR, model_.resourceFiles);
    }

private:
    [[noreturn]] void refuse(const char* reason) const {
        fail(errors::invalidData, "corrupted object file '%s' - %s", path_, reason);
    }

    // Hands each record of a section to `use`, which reads what follows it.
    template <class Record, class Use> void forEach(MOFA_SECTIONS section, const char* incomplete, Use&& use) {
        if (!container::forEachRecord<Record>(model_.file->bytes(section), use)) refuse(incomplete);
    }

    Name name(DWORD symbol) const {
        if (symbol == none) return {};
        if (symbol >= names_->size() || (symbol > 0 && (*names_)[symbol - 1] != 0)) refuse("invalid name");
        return names_->c_str() + symbol;
    }

    Index sourceFile(DWORD symbol) {
        auto [known, isNew] = sourceFiles_.try_emplace(symbol);
        if (isNew) known->second = model_.sourceFile(name(symbol));
        return known->second;
    }

    void readAddresses();
    void readTypes();
    TypeDescription readType(const MOFA_TYPE_ENTRY& entry, ByteReader& reader);
    MOFA_DATA_TYPE dataType(const MOFA_DATA_TYPE& stored) const;
    MOFA_DATA_TYPE knownType(const MOFA_DATA_TYPE& stored) const;
    void computeTypeSizes();
    uint64_t computeSize(TypeDescription& type) const;
    void readFunctions();
    void readScopes();
    Anchor anchor(const MOFA_SRC_ANCHOR& stored);
    void readVariables();
    void readObjects();
    void readSyscalls();
    void computeFrames();
    void readReadOnlyItems();
    void readLines();
    void readNames(MOFA_SECTIONS section, std::vector<Name>& names);
    void readFiles(MOFA_SECTIONS section, std::vector<LinkedFile>& files);

    Model& model_;
    const std::string& path_;
    std::shared_ptr<const std::string> names_;     // the content of SYMBOLS
    std::unordered_map<DWORD, Index> sourceFiles_; // by symbol
};

void TableReader::readAddresses() {
    forEach<MOFA_ADDRESS_ENTRY>(MOFA_SECTION_ADDRESSES, "invalid address", [&](const auto& entry, ByteReader& reader) {
        model_.addresses.push_back({entry.m_Flags, name(entry.m_dwTag), entry.m_dwAddress, entry.m_dwBaseAddress,
                                    readList<MOFA_REFERENCE_ENTRY>(reader, entry.m_nRefCount)});
    });
    for (const Address& address : model_.addresses)
        if (address.base != none && address.base >= model_.addresses.size()) refuse("invalid base address");
    std::vector<Index> order;
    if (orderByBase(model_.addresses, order) != none) refuse("invalid base address");
}

void TableReader::readTypes() {
    forEach<MOFA_TYPE_ENTRY>(MOFA_SECTION_TYPES, "invalid typedesc", [&](const auto& entry, ByteReader& reader) {
        model_.types.push_back(readType(entry, reader));
    });
    for (TypeDescription& type : model_.types) {
        if (type.isArray() || type.isPointer()) knownType(type.element);
        if (type.isStructure())
            for (Member& member : type.members)
                knownType(member.type);
    }
}

TypeDescription TableReader::readType(const MOFA_TYPE_ENTRY& entry, ByteReader& reader) {
    TypeDescription type;
    type.kind = MOFA_DATA_TYPES(entry.m_Type);
    type.name = name(entry.m_dwName);
    type.size = entry.m_dwSize;
    if (type.kind == MOFA_TYPE_ENUM) {
        type.element.m_Type = reader.read<BYTE>();
        if (type.element.m_Type < MOFA_TYPE_BYTE || type.element.m_Type > MOFA_TYPE_LONG)
            fail(errors::invalidData, "invalid enum type '%d'", type.element.m_Type);
        for (const auto& member : readList<MOFA_ENUM_MEMBER_ENTRY>(reader, entry.m_nElementCount))
            type.members.push_back({name(member.m_dwName), member.m_dwValue, {}});
    } else if (type.isStructure()) {
        for (const auto& member : readList<MOFA_STRUCT_MEMBER_ENTRY>(reader, entry.m_nElementCount))
            type.members.push_back({name(member.m_dwName), member.m_dwOffset, dataType(member.m_Type)});
    } else if (type.isArray() || type.isPointer()) {
        auto element = reader.read<MOFA_DATA_TYPE>();
        if (!reader.failed()) type.element = dataType(element);
        if (type.isArray()) type.elementCount = entry.m_nElementCount;
    } else {
        refuse("invalid typedesc");
    }
    if (type.isArray() || type.isStructure())
        type.references = readList<MOFA_REFERENCE_ENTRY>(reader, entry.m_nRefCount);
    return type;
}

// The stored type without what its kind doesn't use.
MOFA_DATA_TYPE TableReader::dataType(const MOFA_DATA_TYPE& stored) const {
    MOFA_DATA_TYPE type{};
    type.m_Type = stored.m_Type;
    if (stored.m_Type < MOFA_TYPE_BOOLEAN || stored.m_Type > MOFA_TYPE_UNION)
        fail(errors::invalidData, "invalid data type '%d'", stored.m_Type);
    if (stored.m_Type == MOFA_TYPE_STRING) type.m_String = stored.m_String;
    if (hasDescription(stored.m_Type)) type.m_TypeDesc = stored.m_TypeDesc;
    if (stored.m_Type == MOFA_TYPE_BITFIELD) {
        type.m_BitField = stored.m_BitField;
        if (type.m_BitField.m_BaseType < MOFA_TYPE_BYTE || type.m_BitField.m_BaseType > MOFA_TYPE_SHORT)
            fail(E_INVALIDARG, "invalid bitfield base data type '%d'", type.m_BitField.m_BaseType);
    }
    return type;
}

MOFA_DATA_TYPE TableReader::knownType(const MOFA_DATA_TYPE& stored) const {
    MOFA_DATA_TYPE type = dataType(stored);
    if (hasDescription(type.m_Type) && type.m_TypeDesc >= model_.types.size()) refuse("invalid type index");
    return type;
}

// A type's size needs the sizes of what it holds. Holding itself it would have none; pointers hold nothing.
void TableReader::computeTypeSizes() {
    std::vector<Index> order;
    if (orderByContent(model_.types, order) != none) refuse("type contains itself");
    for (Index index : order) {
        uint64_t size = computeSize(model_.types[index]);
        if (size > INT32_MAX) refuse("invalid type size");
        model_.types[index].size = DWORD(size);
    }
}

uint64_t TableReader::computeSize(TypeDescription& type) const {
    switch (type.kind) {
    case MOFA_TYPE_ENUM: return model_.sizeOf(type.element);
    case MOFA_TYPE_ARRAY: return uint64_t(model_.sizeOf(type.element)) * type.elementCount + 2;
    case MOFA_TYPE_ARRAY_C: return uint64_t(model_.sizeOf(type.element)) * type.elementCount;
    case MOFA_TYPE_POINTER:
    case MOFA_TYPE_REFERENCE: return model_.dataWidth();
    case MOFA_TYPE_STRUCT: {
        uint64_t size = 2;
        for (Member& member : type.members) {
            member.value = DWORD(size);
            size += model_.sizeOf(member.type);
        }
        return size;
    }
    default: return type.size;
    }
}

void TableReader::readFunctions() {
    forEach<MOFA_FUNCTION_ENTRY>(
        MOFA_SECTION_FUNCTIONS, "invalid function", [&](const auto& entry, ByteReader& reader) {
            if (entry.m_dwAddress >= model_.addresses.size()) refuse("invalid function address");
            if (entry.m_Flags & MOFA_FUN_EVENT && entry.m_nEventIdx > highestEvent) refuse("invalid event number");
            model_.functions.push_back({entry.m_Flags, name(entry.m_dwName), entry.m_dwAddress, entry.m_nEventIdx,
                                        readList<Index>(reader, entry.m_nCalleeCount)});
        });
    for (const Function& function : model_.functions)
        for (Index callee : function.callees)
            if (callee >= model_.functions.size()) refuse("invalid callee index");
}

// Scopes are stored depth first. Each lies in the nearest one before it that ends no earlier; one that lies in none
// begins where its function does.
void TableReader::readScopes() {
    std::unordered_map<DWORD, Index> functionsByEntry;
    for (Index i = 0; i < model_.functions.size(); ++i) {
        const Address& entry = model_.addresses[model_.functions[i].address];
        if (entry.isDefined()) functionsByEntry[entry.value] = i;
    }
    Index previous = none;
    forEach<MOFA_SCOPE_ENTRY>(MOFA_SECTION_SCOPES, "invalid scope", [&](const auto& entry, ByteReader&) {
        Scope scope{anchor(entry.m_Begin), anchor(entry.m_End), previous};
        while (scope.parent != none && model_.scopes[scope.parent].end.address < scope.end.address)
            scope.parent = model_.scopes[scope.parent].parent;
        if (scope.parent != none) {
            scope.function = model_.scopes[scope.parent].function;
        } else {
            auto function = functionsByEntry.find(scope.begin.address);
            if (function == functionsByEntry.end()) refuse("invalid scope structure (no enclosing function)");
            scope.function = function->second;
        }
        previous = Index(model_.scopes.size());
        model_.scopes.push_back(scope);
    });
}

Anchor TableReader::anchor(const MOFA_SRC_ANCHOR& stored) {
    return {sourceFile(stored.m_SrcPos.m_FileName), stored.m_SrcPos.m_Line, stored.m_SrcPos.m_Col, stored.m_Address};
}

void TableReader::readVariables() {
    forEach<MOFA_VARIABLE_ENTRY>(MOFA_SECTION_VARIABLES, "invalid variable", [&](const auto& entry, ByteReader&) {
        if (entry.m_dwAddress >= model_.addresses.size()) refuse("invalid variable address");
        if (entry.m_dwOwnerScope != none && entry.m_dwOwnerScope >= model_.scopes.size())
            refuse("invalid variable scope");
        Variable variable{entry.m_Flags, name(entry.m_dwName), entry.m_dwAddress, entry.m_dwOwnerScope,
                          knownType(entry.m_DataType)};
        if (!rangeInside(model_.addresses[variable.address].value, model_.storageOf(variable), UINT32_MAX))
            refuse("invalid variable address");
        model_.variables.push_back(std::move(variable));
    });
}

void TableReader::readObjects() {
    forEach<MOFA_OBJECT_ENTRY>(MOFA_SECTION_OBJECTS, "invalid object", [&](const auto& entry, ByteReader& reader) {
        PlatformObject object{name(entry.m_dwName), {}};
        for (const auto& property : readList<MOFA_PROPERTY_ENTRY>(reader, entry.m_nPropertyCount))
            object.properties.push_back({name(property.m_dwName), property.m_nSyscallGet, property.m_nSyscallSet,
                                         knownType(property.m_DataType)});
        model_.objects.push_back(std::move(object));
    });
}

void TableReader::readSyscalls() {
    forEach<MOFA_SYSCALL_ENTRY>(MOFA_SECTION_SYSCALLS, "invalid syscall", [&](const auto& entry, ByteReader&) {
        model_.syscalls.push_back({name(entry.m_dwName), entry.m_nSyscallIdx});
    });
}

// A function's frame reaches from its first local variable to the end of its last.
void TableReader::computeFrames() {
    std::vector<DWORD> ends(model_.functions.size(), 0);
    std::vector<bool> hasLocals(model_.functions.size());
    for (const Variable& variable : model_.variables) {
        if (variable.scope == none || variable.isStatic()) continue;
        Index owner = model_.scopes[variable.scope].function;
        Function& function = model_.functions[owner];
        DWORD start = model_.addresses[variable.address].value;
        function.frameBase = hasLocals[owner] ? std::min(function.frameBase, start) : start;
        ends[owner] = std::max(ends[owner], start + model_.storageOf(variable));
        hasLocals[owner] = true;
    }
    for (size_t i = 0; i < ends.size(); ++i)
        if (hasLocals[i]) model_.functions[i].frameSize = ends[i] - model_.functions[i].frameBase;
}

void TableReader::readReadOnlyItems() {
    size_t total = model_.file->bytes(MOFA_SECTION_RDATA).size();
    forEach<MOFA_RDATA_DIR_ENTRY>(
        MOFA_SECTION_RDATA_DIR, "invalid read-only data", [&](const auto& entry, ByteReader& reader) {
            if (!rangeInside(entry.m_dwData, entry.m_dwSize, total)) refuse("invalid read-only data");
            model_.readOnlyItems.push_back(
                {entry.m_dwData, entry.m_dwSize, readList<MOFA_REFERENCE_ENTRY>(reader, entry.m_nRefCount)});
        });
}

void TableReader::readLines() {
    forEach<MOFA_SRC_FILE_ENTRY>(MOFA_SECTION_LINE_INFO, "invalid line table",
                                 [&](const auto& entry, ByteReader& reader) {
                                     Index file = sourceFile(entry.m_dwFileName);
                                     for (const auto& line : readList<MOFA_LINE_INFO_ENTRY>(reader, entry.m_nLineCount))
                                         model_.lines.push_back({file, line.m_dwLine, line.m_dwAddress});
                                 });
}

void TableReader::readNames(MOFA_SECTIONS section, std::vector<Name>& names) {
    forEach<DWORD>(section, "invalid name list", [&](DWORD symbol, ByteReader&) { names.push_back(name(symbol)); });
}

void TableReader::readFiles(MOFA_SECTIONS section, std::vector<LinkedFile>& files) {
    size_t total = model_.file->bytes(MOFA_SECTION_FILE_DATA).size();
    forEach<MOFA_FILE_DIR_ENTRY>(section, "invalid file directory", [&](const auto& entry, ByteReader&) {
        if (!rangeInside(entry.m_dwFileOffset, entry.m_dwFileSize, total)) refuse("invalid file directory");
        files.push_back({name(entry.m_dwFileName), entry.m_dwFileOffset, entry.m_dwFileSize});
    });
}

}

Model readTables(std::shared_ptr<container::File> file, const std::string& path) {
    Model model(std::move(file));
    TableReader(model, path).read();
    return model;
}

}
