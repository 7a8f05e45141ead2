// From the tables of an object file or a program database to a module. No byte of the file is trusted.

#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/items/function_manager.h"
#include "modra/module/files.h"
#include "modra/module/lines.h"
#include "modra/module/module.h"
#include "modra/scopes/scope_manager.h"
#include "modra/storage/object_file.h"
#include "modra/storage/references.h"
#include "modra/storage/sections.h"
#include "modra/types/type_records.h"

namespace modra {

namespace {

using container::readList;

template <class Table> auto& element(const Table& table, DWORD index, const char* whatIsWrong) {
    if (index >= table.size()) refuseFile(whatIsWrong, E_INVALIDARG);
    return *table[index];
}

class ModuleReader {
public:
    ModuleReader(CKvModule& module, const container::File& file)
        : module_(module), file_(file, module.memory()), globalScope_(required(module.scopes.global())) {}

    void read() {
        makeRoom();
        readAddresses();
        TypeReader types(module_.types, file_);
        readReadOnlyData();
        readFunctions();
        readSyscalls();
        readObjects(types);
        linkCalls();
        readScopes();
        makeRoomInScopes();
        readVariables(types);
        readFiles(MOFA_SECTION_RES_FILE_DIR, EKvResFile_Res);
        readFiles(MOFA_SECTION_LIB_FILE_DIR, EKvResFile_Lib);
        readNames(MOFA_SECTION_INC_NAME_DIR, module_.files.includeNames);
        readNames(MOFA_SECTION_LIB_NAME_DIR, module_.files.libraryNames);
        readLines();
        module_.decls.privateNames.read(module_);
        module_.memory().freeRetired();
    }

private:
    // A file tells neither where an item was declared nor in which language.
    void declare(SrcItem& item, CKvScope& scope) {
        module_.decls.create(EKvDecl_Definition, EKvLang_Basic, item, &scope);
    }

    void makeRoom();
    void readAddresses();
    void readReadOnlyData();
    CKvTypeRoot& anyFunctionType(EKvCallConv convention);
    CKvFunction& createFunction(DWORD symbol, CKvTypeRoot& type);
    void readFunctions();
    void readSyscalls();
    void readObjects(TypeReader& types);
    CKvProperty& createProperty(const MOFA_PROPERTY_ENTRY& entry, CKvTypeRoot& valueType);
    CKvFunction* createAccessor(TextView name, CKvTypeRoot* type, DWORD syscall);
    void linkCalls();
    void readScopes();
    Place place(const MOFA_SRC_POS& position);
    void makeRoomInScopes();
    void readVariables(TypeReader& types);
    void readFiles(MOFA_SECTIONS section, EKvResFile kind);
    void readNames(MOFA_SECTIONS section, KeptFileNames& names);
    void readLines();

    struct Call {
        CKvFunction* caller;
        DWORD callee;
    };

    CKvModule& module_;
    SectionReader file_;
    CKvScope& globalScope_;
    // By their numbers in the file.
    std::span<CKvAddress*> addresses_;
    std::vector<CKvFunction*> functions_;
    std::span<CKvScope*> scopes_;
    std::vector<Call> calls_;
};

// The sizes of the sections tell how many records there are at most.
void ModuleReader::makeRoom() {
    constexpr size_t memoryForEachByte = 9; // of the tables, in usual programs
    size_t tables = 0;
    for (MOFA_SECTIONS section :
         {MOFA_SECTION_ADDRESSES, MOFA_SECTION_SCOPES, MOFA_SECTION_VARIABLES, MOFA_SECTION_LINE_INFO})
        tables += file_.bytes(section).size();
    module_.memory().reserve(tables * memoryForEachByte);

    const size_t functions = file_.bytes(MOFA_SECTION_FUNCTIONS).size() / sizeof(MOFA_FUNCTION_ENTRY) +
                             file_.bytes(MOFA_SECTION_SYSCALLS).size() / sizeof(MOFA_SYSCALL_ENTRY);
    const size_t objects = file_.bytes(MOFA_SECTION_OBJECTS).size() / sizeof(MOFA_OBJECT_ENTRY);
    const size_t variables = file_.bytes(MOFA_SECTION_VARIABLES).size() / sizeof(MOFA_VARIABLE_ENTRY);
    const size_t addresses = file_.bytes(MOFA_SECTION_ADDRESSES).size() / sizeof(MOFA_ADDRESS_ENTRY);
    const size_t scopes = file_.bytes(MOFA_SECTION_SCOPES).size() / sizeof(MOFA_SCOPE_ENTRY);
    functions_.reserve(functions);
    module_.addresses.list.makeRoom(addresses);
    module_.scopes.list.makeRoom(scopes);
    module_.lines.makeRoom(file_.bytes(MOFA_SECTION_LINE_INFO).size() / sizeof(MOFA_LINE_INFO_ENTRY));
    module_.functions.makeRoom(functions);
    globalScope_.makeRoomForDecls(functions + objects);
    module_.variables.list.makeRoom(variables);
    module_.decls.list.makeRoom(functions + objects + variables);
}

// An address comes back with its value and its uses, but without its flags and its parent.
void ModuleReader::readAddresses() {
    const size_t first = module_.addresses.list.size();
    size_t codeCount = 0;
    file_.forEach<MOFA_ADDRESS_ENTRY>(MOFA_SECTION_ADDRESSES, "an address", [&](const auto& entry, ByteReader& reader) {
        const bool isCode = entry.m_Flags & MOFA_ADDR_CODE;
        CKvAddress& address =
            module_.addresses.create(isCode ? EKvAddress_Code : EKvAddress_Data, file_.name(entry.m_dwTag));
        address.flags = 0;
        address.value = entry.m_dwAddress;
        ReadFixups(module_.memory(), address.fixups, reader, entry.m_nRefCount);
        codeCount += isCode;
    });
    addresses_ = std::span(module_.addresses.list).subspan(first);
    NumberIndex<CKvAddress>& byValue = module_.addresses.codeByValue;
    byValue.makeRoom(module_.memory(), codeCount);
    for (CKvAddress* address : addresses_)
        if (address->kind == EKvAddress_Code) byValue.add(module_.memory(), address->value, address);
}

void ModuleReader::readReadOnlyData() {
    const std::span<const BYTE> all = file_.bytes(MOFA_SECTION_RDATA);
    auto read = [&](const MOFA_RDATA_DIR_ENTRY& entry, ByteReader& reader) {
        if (!rangeInside(entry.m_dwData, entry.m_dwSize, all.size()))
            refuseFile("read-only data lies outside its section", E_INVALIDARG);
        CKvRData& data = module_.constants.createRData();
        data.value.assign(nullptr, all.subspan(entry.m_dwData, entry.m_dwSize));
        data.address.value = entry.m_dwData; // by which arrays name their records
        ReadFixups(module_.memory(), data.address.fixups, reader, entry.m_nRefCount);
    };
    file_.forEach<MOFA_RDATA_DIR_ENTRY>(MOFA_SECTION_RDATA_DIR, "an entry of read-only data", read);
}

// A file has no signatures of functions.
CKvTypeRoot& ModuleReader::anyFunctionType(EKvCallConv convention) {
    return module_.types.functionType(convention, module_.types.simple(EKvType_Int16));
}

CKvFunction& ModuleReader::createFunction(DWORD symbol, CKvTypeRoot& type) {
    CKvFunction& function = module_.make<CKvFunction>(file_.name(symbol), &type);
    module_.functions.enter(function);
    declare(function, globalScope_);
    functions_.push_back(&function);
    return function;
}

void ModuleReader::readFunctions() {
    CKvTypeRoot& type = anyFunctionType(EKvCallConv_Pcall);
    file_.forEach<MOFA_FUNCTION_ENTRY>(
        MOFA_SECTION_FUNCTIONS, "a function", [&](const auto& entry, ByteReader& reader) {
            if (entry.m_dwAddress == MOFA_NONE) refuseFile("a function has no address");
            CKvAddress& address = element(addresses_, entry.m_dwAddress, "a function has an address that is not there");
            CKvFunction& function = createFunction(entry.m_dwName, type);
            function.address = &address;
            function.isStatic = entry.m_Flags & MOFA_FUN_STATIC;
            if (entry.m_Flags & MOFA_FUN_EVENT) function.event = LONG(entry.m_nEventIdx);
            if (entry.m_Flags & MOFA_FUN_DOEVENTS) function.flags |= EKvFuncFlags_HasDoEvents;
            if (entry.m_Flags & MOFA_FUN_HTML) function.flags |= EKvFuncFlags_Html;
            if (!address.fixups.empty()) function.setUsage(EKvSrcItemUsage_Internal);
            module_.functions.byAddress.add(module_.memory(), address.value, &function);
            for (DWORD callee : readList<DWORD>(reader, entry.m_nCalleeCount))
                calls_.push_back({&function, callee});
        });
}

// They have their full names, "sock.send", and no parent.
void ModuleReader::readSyscalls() {
    CKvTypeRoot& type = anyFunctionType(EKvCallConv_Syscall);
    file_.forEach<MOFA_SYSCALL_ENTRY>(MOFA_SECTION_SYSCALLS, "a system call", [&](const auto& entry, ByteReader&) {
        CKvFunction& function = createFunction(entry.m_dwName, type);
        function.syscall = entry.m_nSyscallIdx;
        module_.functions.bySyscall.add(module_.memory(), entry.m_nSyscallIdx, &function);
    });
}

void ModuleReader::readObjects(TypeReader& types) {
    file_.forEach<MOFA_OBJECT_ENTRY>(MOFA_SECTION_OBJECTS, "an object", [&](const auto& entry, ByteReader& reader) {
        CKvObject& object = module_.functions.createObject(file_.name(entry.m_dwName));
        for (const auto& property : readList<MOFA_PROPERTY_ENTRY>(reader, entry.m_nPropertyCount))
            object.addMember(createProperty(property, types.ReadDataType(property.m_DataType)));
        declare(object, globalScope_);
    });
}

// It is listed with its accessors, but found only through its object.
CKvProperty& ModuleReader::createProperty(const MOFA_PROPERTY_ENTRY& entry, CKvTypeRoot& valueType) {
    const bool isReadOnly = entry.m_nSyscallSet == MOFA_NONE;
    const bool isWriteOnly = entry.m_nSyscallGet == MOFA_NONE && !isReadOnly;
    CKvPropertyType* type = &module_.types.simplePropertyType(valueType, isReadOnly);
    if (isWriteOnly) type = &module_.types.propertyType(nullptr, type->setter());

    CKvFunction* getter = createAccessor(u"get", type->getter(), entry.m_nSyscallGet);
    CKvFunction* setter = createAccessor(u"set", type->setter(), entry.m_nSyscallSet);
    CKvProperty& property = module_.make<CKvProperty>(file_.name(entry.m_dwName), type, getter, setter);
    module_.functions.properties.add(&property);
    return property;
}

CKvFunction* ModuleReader::createAccessor(TextView name, CKvTypeRoot* type, DWORD syscall) {
    if (syscall == MOFA_NONE) return nullptr;
    CKvFunction& accessor = module_.make<CKvFunction>(module_.text(name), type);
    accessor.syscall = LONG(syscall);
    module_.functions.list.add(&accessor);
    functions_.push_back(&accessor);
    return &accessor;
}

void ModuleReader::linkCalls() {
    for (auto [caller, index] : calls_) {
        if (index >= functions_.size()) refuseFile("a function calls one that is not there");
        caller->callees.add(functions_[index]);
        functions_[index]->callers.add(caller);
    }
}

// Scopes are stored depth first. Each lies in the nearest one before it that ends no earlier; one that lies in none
// begins where its function does.
void ModuleReader::readScopes() {
    const size_t first = module_.scopes.list.size();
    CKvScope* previous = &globalScope_;
    file_.forEach<MOFA_SCOPE_ENTRY>(MOFA_SECTION_SCOPES, "a scope", [&](const auto& entry, ByteReader&) {
        CKvScope* parent = previous;
        while (parent != &globalScope_ && parent->end.address < entry.m_End.m_Address)
            parent = parent->parent;
        CKvScope& scope = module_.scopes.addChild(*parent, place(entry.m_Begin.m_SrcPos), place(entry.m_End.m_SrcPos));
        scope.begin.address = entry.m_Begin.m_Address;
        scope.end.address = entry.m_End.m_Address;
        if (parent == &globalScope_) {
            CKvFunction* function = module_.functions.byAddress.find(scope.begin.address);
            if (!function) refuseFile("invalid scope structure (no enclosing function)");
            function->setScope(&scope);
        }
        previous = &scope;
    });
    scopes_ = std::span(module_.scopes.list).subspan(first);
}

Place ModuleReader::place(const MOFA_SRC_POS& position) {
    return {file_.name(position.m_FileName), LONG(position.m_Line - 1), LONG(position.m_Col - 1)};
}

EKvVariable kindOf(const MOFA_VARIABLE_ENTRY& entry) {
    if (entry.m_Flags & MOFA_VAR_ARGUMENT) return EKvVariable_Arg;
    if (entry.m_Flags & MOFA_VAR_TEMP) return EKvVariable_Temp;
    return entry.m_dwOwnerScope == MOFA_NONE ? EKvVariable_Global : EKvVariable_Local;
}

// Its construction is no use of a variable.
bool isUsed(const CKvVariable& variable) {
    return variable.address && variable.address->fixups.size() > (variable.type->hasConstructor() ? 1 : 0);
}

// Lists that grow by doubling would leave as much behind as they hold.
void ModuleReader::makeRoomInScopes() {
    std::vector<uint32_t> counts(scopes_.size());
    file_.forEach<MOFA_VARIABLE_ENTRY>(MOFA_SECTION_VARIABLES, "a variable", [&](const auto& entry, ByteReader&) {
        if (entry.m_dwOwnerScope < counts.size()) ++counts[entry.m_dwOwnerScope];
    });
    for (size_t index = 0; index < counts.size(); ++index)
        if (counts[index]) scopes_[index]->makeRoomForVariables(counts[index]);
}

void ModuleReader::readVariables(TypeReader& types) {
    file_.forEach<MOFA_VARIABLE_ENTRY>(MOFA_SECTION_VARIABLES, "a variable", [&](const auto& entry, ByteReader&) {
        const bool isGlobal = entry.m_dwOwnerScope == MOFA_NONE;
        CKvScope& scope = isGlobal ? globalScope_
                                   : element(scopes_, entry.m_dwOwnerScope, "a variable has a scope that is not there");
        CKvTypeRoot* type = &types.ReadDataType(entry.m_DataType);
        if (entry.m_Flags & MOFA_VAR_BYREF) type = &type->modify(EKvModifyType_Reference);

        CKvVariable& variable = module_.make<CKvVariable>(kindOf(entry), file_.name(entry.m_dwName), type, &scope);
        variable.isStatic = entry.m_Flags & MOFA_VAR_STATIC;
        if (entry.m_dwAddress != MOFA_NONE)
            variable.address = &element(addresses_, entry.m_dwAddress, "a variable has an address that is not there");
        if (isUsed(variable)) variable.setUsage(EKvSrcItemUsage_Internal);
        if (!isGlobal) scope.variables.add(&variable);
        module_.variables.list.add(&variable);
        declare(variable, scope);
    });
}

void ModuleReader::readFiles(MOFA_SECTIONS section, EKvResFile kind) {
    const std::span<const BYTE> all = file_.bytes(MOFA_SECTION_FILE_DATA);
    file_.forEach<MOFA_FILE_DIR_ENTRY>(section, "an entry of a file", [&](const auto& entry, ByteReader&) {
        if (!rangeInside(entry.m_dwFileOffset, entry.m_dwFileSize, all.size()))
            refuseFile("the data of a file lies outside its section", E_INVALIDARG);
        CKvResFile& file = module_.files.create(kind, file_.name(entry.m_dwFileName));
        com::check(file.data.Write(all.data() + entry.m_dwFileOffset, entry.m_dwFileSize));
    });
}

void ModuleReader::readNames(MOFA_SECTIONS section, KeptFileNames& names) {
    file_.forEach<DWORD>(section, "a file name", [&](DWORD symbol, ByteReader&) { names.add(file_.name(symbol)); });
}

void ModuleReader::readLines() {
    auto readGroup = [&](const MOFA_SRC_FILE_ENTRY& group, ByteReader& reader) {
        const TextView path = file_.name(group.m_dwFileName);
        ByteReader lines(reader.readBytes(uint64_t(group.m_nLineCount) * sizeof(MOFA_LINE_INFO_ENTRY)));
        for (bool isFirst = true; lines.left(); isFirst = false) {
            const auto line = lines.read<MOFA_LINE_INFO_ENTRY>();
            module_.lines.create({path, LONG(line.m_dwLine - 1)}, line.m_dwAddress, isFirst);
        }
    };
    file_.forEach<MOFA_SRC_FILE_ENTRY>(MOFA_SECTION_LINE_INFO, "a group of lines", readGroup);
}

}

HRESULT CKvModule::Load(IKvObjFile* file) {
    return com::guard([&] {
        CKvObjFile& source = required(own(file));
        com::check(allocInfo.Copy(&source.header.allocInfo));
        codeAddressSize = source.content.flags & MOFA_FLAG_CODE24 ? 3 : 2;
        dataAddressSize = source.content.flags & MOFA_FLAG_DATA32 ? 4 : 2;
        ModuleReader(*this, source.content).read();
    });
}

}
