#include "bevo/object/object_tables.h"

void ObjectTables::write() {
    writeNames(MOFA_SECTION_LIB_NAME_DIR, program_.libraries);
    writeNames(MOFA_SECTION_INC_NAME_DIR, program_.includedFiles);
    writeAddresses();
    writeTypes();
    writeFunctions();
    writeScopes();
    writeVariables();
    writeObjects();
    writeSyscalls();
    writeLines();
    writeReadOnlyData();
    for (MOFA_SECTIONS section : {MOFA_SECTION_CODE, MOFA_SECTION_INIT, MOFA_SECTION_FILE_DATA})
        writeSection(section, emitter_.bytes(section));
}

void ObjectTables::writeNames(MOFA_SECTIONS section, const Program::Names& names) {
    for (const std::string& name : names)
        add(symbol(name));
    finish(section);
}

static bool isUsed(const ADDRESS& address) { return address.isDefined() || !address.references.empty(); }

// Whatever an element or member that is used belongs to is written, too. A base is always older than its elements.
void ObjectTables::markBases() {
    for (ADDRESS* element : emitter_.elements()) {
        element->flags |= element->base->flags;
        if (isUsed(*element))
            for (ADDRESS* base = element->base; base && base->index != wanted; base = base->base)
                base->index = wanted;
    }
}

// What nothing refers to and nothing defines gets no entry.
void ObjectTables::writeAddresses() {
    markBases();
    int next = 0;
    for (ADDRESS& address : emitter_.addresses()) {
        const bool isWritten = address.tag.kind != AddressTag::none && (isUsed(address) || address.index == wanted);
        address.index = isWritten ? next++ : -1;
        if (!isWritten) continue;
        name_.clear();
        appendTag(address, name_);
        add(MOFA_ADDRESS_ENTRY{.m_Flags = address.flags,
                               .m_dwTag = symbol(name_),
                               .m_dwAddress = address.value,
                               .m_dwBaseAddress = address.base ? DWORD(address.base->index) : MOFA_NONE,
                               .m_nRefCount = address.references.count()});
        addReferences(address.references);
    }
    finish(MOFA_SECTION_ADDRESSES);
}

// Strings have no entry: their capacity stands wherever they are used.
void ObjectTables::writeTypes() {
    int next = 0;
    for (const auto& type : program_.types.declared())
        if (!isString(type.get())) type->index = next++;
    for (const auto& type : program_.types.declared())
        if (!isString(type.get())) writeType(*type);
    finish(MOFA_SECTION_TYPES);
}

// The linker joins types by their names, but for those that begin with "!".
void ObjectTables::writeType(const DATA_TYPE& type) {
    MOFA_TYPE_ENTRY entry{.m_Type = BYTE(type.code),
                          .m_dwName = symbol(type.isLocal ? "!" + type.name : type.name),
                          .m_dwSize = type.size,
                          .m_nElementCount = ElementCount(&type),
                          .m_nRefCount = type.runTimeRecord.count()};
    if (type.code == MOFA_TYPE_ENUM) {
        const auto& enumeration = static_cast<const ENUM_TYPE&>(type);
        entry.m_nElementCount = DWORD(enumeration.members.size());
        add(entry);
        add(BYTE(enumeration.underlying->code));
        for (const ENUM_TYPE::Member& member : enumeration.members)
            add(MOFA_ENUM_MEMBER_ENTRY{.m_dwName = symbol(member.name), .m_dwValue = DWORD(member.value)});
    } else if (type.code == MOFA_TYPE_ARRAY) {
        add(entry);
        add(encode(static_cast<const ARRAY_TYPE&>(type).element));
    } else {
        add(entry);
        for (const STRUCT_TYPE::Member& member : static_cast<const STRUCT_TYPE&>(type).members)
            add(MOFA_STRUCT_MEMBER_ENTRY{
                .m_dwName = symbol(member.name), .m_Type = encode(member.type), .m_dwOffset = member.offset});
    }
    addReferences(type.runTimeRecord);
}

void ObjectTables::writeFunctions() {
    int next = 0;
    for (const auto& function : program_.functions)
        if (function->address->index >= 0) function->index = next++;
    for (const auto& function : program_.functions) {
        if (function->index < 0) continue;
        const bool isEvent = function->kind == FUNCTION::eventHandler;
        add(MOFA_FUNCTION_ENTRY{.m_Flags = function->flags,
                                .m_dwName = symbol(function->name),
                                .m_dwAddress = DWORD(function->address->index),
                                .m_nEventIdx = isEvent ? static_cast<EVENT_HANDLER&>(*function).number : MOFA_NONE,
                                .m_nCalleeCount = DWORD(function->callees.size())});
        for (const NORMAL_FUNCTION* callee : function->callees)
            add(DWORD(callee->index));
    }
    finish(MOFA_SECTION_FUNCTIONS);
}

void ObjectTables::writeScopes() {
    int next = -1; // the global scope, which has no entry
    for (Scope& scope : program_.scopes) {
        scope.index = next++;
        if (scope.index >= 0) add(MOFA_SCOPE_ENTRY{.m_Begin = encode(scope.begin), .m_End = encode(scope.end)});
    }
    finish(MOFA_SECTION_SCOPES);
}

// Elements at fixed places belong to a whole variable and have no entry of their own.
void ObjectTables::writeVariables() {
    for (const Variable& variable : program_.variables) {
        const ADDRESS& address = *variable.address;
        if (address.index < 0 || !address.isDefined() || address.base) continue;
        name_ = variable.name;
        if (variable.number) name_ += std::to_string(variable.number);
        add(MOFA_VARIABLE_ENTRY{.m_Flags = variable.flags,
                                .m_dwName = symbol(name_),
                                .m_dwAddress = DWORD(address.index),
                                .m_dwOwnerScope = DWORD(variable.owner->index),
                                .m_DataType = encode(variable.type)});
    }
    finish(MOFA_SECTION_VARIABLES);
}

void ObjectTables::writeObjects() {
    const auto numberOf = [](const SYSCALL* accessor) { return accessor ? accessor->number : MOFA_NONE; };
    for (const PlatformObject& object : program_.objects) {
        add(MOFA_OBJECT_ENTRY{.m_dwName = symbol(object.name), .m_nPropertyCount = DWORD(object.properties.size())});
        for (const Property* property : object.properties)
            add(MOFA_PROPERTY_ENTRY{.m_dwName = symbol(property->name),
                                    .m_nSyscallGet = numberOf(property->getter),
                                    .m_nSyscallSet = numberOf(property->setter),
                                    .m_DataType = encode(property->type)});
    }
    finish(MOFA_SECTION_OBJECTS);
}

void ObjectTables::writeSyscalls() {
    for (const SYSCALL& syscall : program_.syscalls)
        add(MOFA_SYSCALL_ENTRY{.m_dwName = symbol(syscall.name), .m_nSyscallIdx = WORD(syscall.number)});
    finish(MOFA_SECTION_SYSCALLS);
}

void ObjectTables::writeLines() {
    for (const LineTable::File& file : program_.lines.files()) {
        add(MOFA_SRC_FILE_ENTRY{.m_dwFileName = symbol(file.path), .m_nLineCount = DWORD(file.lines.size())});
        for (const MOFA_LINE_INFO_ENTRY& line : file.lines)
            add(line);
    }
    finish(MOFA_SECTION_LINE_INFO);
}

void ObjectTables::writeReadOnlyData() {
    writeSection(MOFA_SECTION_RDATA, emitter_.readOnly.bytes());
    for (const ReadOnlyItem& item : emitter_.readOnly.items()) {
        add(MOFA_RDATA_DIR_ENTRY{
            .m_dwData = item.offset, .m_dwSize = item.size, .m_nRefCount = item.references.count()});
        addReferences(item.references);
    }
    finish(MOFA_SECTION_RDATA_DIR);
}

void ObjectTables::writePage(std::string_view name) {
    add(MOFA_FILE_DIR_ENTRY{
        .m_dwFileName = symbol(name), .m_dwFileOffset = 0, .m_dwFileSize = emitter_.size(MOFA_SECTION_FILE_DATA)});
    finish(MOFA_SECTION_RES_FILE_DIR);
}

// The file keeps one entry for each text. Most are asked for again soon, which saves a call.
DWORD ObjectTables::symbol(std::string_view text) {
    if (text.empty()) return MOFA_NONE;
    KnownSymbol& known = symbols_[std::hash<std::string_view>()(text) % symbols_.size()];
    if (known.text != text) {
        LONG id = -1;
        com::check(file_.AddSymbol(Bstr(text), &id));
        known.text = text;
        known.id = DWORD(id);
    }
    return known.id;
}

MOFA_DATA_TYPE ObjectTables::encode(const DATA_TYPE* type) const {
    MOFA_DATA_TYPE encoded{.m_Type = MOFA_TYPE_BYTE, .m_TypeDesc = 0};
    if (!type) return encoded;
    encoded.m_Type = BYTE(type->code);
    if (isString(type))
        encoded.m_TypeDesc = static_cast<const STRING_TYPE*>(type)->capacity;
    else if (type->code > MOFA_TYPE_STRING)
        encoded.m_TypeDesc = DWORD(type->index);
    return encoded;
}

MOFA_SRC_ANCHOR ObjectTables::encode(const Scope::Anchor& anchor) {
    const SourcePosition& position = anchor.position;
    return {.m_SrcPos = {.m_FileName = symbol(position.path()),
                         .m_Line = DWORD(position.line),
                         .m_Col = DWORD(position.column)},
            .m_Address = anchor.codeOffset};
}

void ObjectTables::addReferences(const ReferenceList& references) {
    references.each([&](const Reference& reference) {
        add(MOFA_REFERENCE_ENTRY{.m_Type = reference.type, .m_dwReferencedFrom = reference.offset});
    });
}

void ObjectTables::finish(MOFA_SECTIONS section) {
    writeSection(section, table_);
    table_.clear();
}

void ObjectTables::writeSection(MOFA_SECTIONS section, const std::vector<uint8_t>& bytes) {
    if (bytes.empty()) return;
    Ref<IUnknown> object;
    com::check(file_.get_Section(section, object.put()));
    com::check(object.as<IMofaSection>()->Write(bytes.data(), LONG(bytes.size())));
}
