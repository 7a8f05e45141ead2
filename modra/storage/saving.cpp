// From a module to the tables of an object file. A record names others by their place in their table, so each table is
// numbered before the first one that refers to it is written.

#include "common/orx/sl/horspool_find.h"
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

#include <unordered_set>

namespace modra {

namespace {

// The parts that one table holds. Exporting may list a part twice; it is written once.
template <class T> class Table {
public:
    template <class Parts, class Test> void choose(const Parts& candidates, Test isNeeded) {
        parts_.reserve(candidates.size());
        for (T* part : candidates) {
            if (indexOf(part) != KV_NONE) continue;
            part->saveIndex = isNeeded(*part) ? uint32_t(parts_.size()) : KV_NONE;
            if (part->saveIndex != KV_NONE) parts_.push_back(part);
        }
    }
    // A part of another module may bear the number that it had in another file.
    uint32_t indexOf(const T* part) const {
        return part && part->saveIndex < parts_.size() && parts_[part->saveIndex] == part ? part->saveIndex : KV_NONE;
    }
    size_t size() const { return parts_.size(); }
    auto begin() const { return parts_.begin(); }
    auto end() const { return parts_.end(); }

private:
    std::vector<T*> parts_;
};

constexpr BYTE flagIf(bool condition, BYTE flag) { return condition ? flag : 0; }

class ModuleWriter {
public:
    ModuleWriter(CKvModule& module, container::File& file) : module_(module), file_(file) {}

    void write() {
        writeAddresses();
        TypeWriter types(module_.types, file_);
        writeScopes();
        writeReadOnlyData();
        writeVariables(types);
        writeFunctions();
        writeSyscalls();
        writeObjects(types);
        writeFiles();
        writeLines();
    }

private:
    void writeAddresses();
    void writeScopes();
    MOFA_SRC_ANCHOR anchor(const CKvSrcAnchor& anchor);
    void writeReadOnlyData();
    DWORD placeReadOnly(std::span<const BYTE> bytes);
    void writeVariables(TypeWriter& types);
    void writeFunctions();
    void writeSyscalls();
    void writeObjects(TypeWriter& types);
    MOFA_PROPERTY_ENTRY property(const CKvProperty& property, TypeWriter& types);
    void writeFiles();
    void writeLines();

    CKvModule& module_;
    SectionWriter file_;
    Table<CKvAddress> addresses_;
    Table<CKvScope> scopes_;
};

void ModuleWriter::writeAddresses() {
    addresses_.choose(module_.addresses.list, [](const CKvAddress& address) { return address.isNeeded(); });
    size_t size = 0; // the largest section is spared its growing
    for (const CKvAddress* address : addresses_)
        size += sizeof(MOFA_ADDRESS_ENTRY) + address->fixups.size() * sizeof(MOFA_REFERENCE_ENTRY);
    file_.bytes(MOFA_SECTION_ADDRESSES).reserve(size);
    for (const CKvAddress* address : addresses_) {
        file_.append(MOFA_SECTION_ADDRESSES, MOFA_ADDRESS_ENTRY{.m_Flags = BYTE(address->flags),
                                                                .m_dwTag = file_.symbol(address->tag),
                                                                .m_dwAddress = address->value,
                                                                .m_dwBaseAddress = addresses_.indexOf(address->parent),
                                                                .m_nRefCount = address->fixups.size()});
        WriteFixups(address->fixups, file_.bytes(MOFA_SECTION_ADDRESSES));
    }
}

// The global scope has no record, so scope n of the file is element n + 1 of a loaded module's list.
void ModuleWriter::writeScopes() {
    scopes_.choose(module_.scopes.list, [](const CKvScope& scope) {
        return scope.parent && (scope.function || !scope.decls.empty() || !scope.variables.empty());
    });
    file_.makeRoom<MOFA_SCOPE_ENTRY>(MOFA_SECTION_SCOPES, scopes_.size());
    for (const CKvScope* scope : scopes_)
        file_.append(MOFA_SECTION_SCOPES, MOFA_SCOPE_ENTRY{anchor(scope->begin), anchor(scope->end)});
}

MOFA_SRC_ANCHOR ModuleWriter::anchor(const CKvSrcAnchor& anchor) {
    const Position& at = anchor.position;
    return {{file_.symbol(at.path()), DWORD(at.line()) + 1, DWORD(at.col()) + 1}, anchor.address};
}

void ModuleWriter::writeReadOnlyData() {
    for (const CKvRData* data : module_.constants.rdata) {
        if (!data->value.type()) ThrowError(E_POINTER, "read-only data without a type cannot be saved");
        const std::span<const BYTE> bytes = data->value.bytes();
        file_.append(MOFA_SECTION_RDATA_DIR, MOFA_RDATA_DIR_ENTRY{.m_dwData = placeReadOnly(bytes),
                                                                  .m_dwSize = DWORD(bytes.size()),
                                                                  .m_nRefCount = data->address.fixups.size()});
        WriteFixups(data->address.fixups, file_.bytes(MOFA_SECTION_RDATA_DIR));
    }
}

// Bytes that stand anywhere among those before are not stored again.
DWORD ModuleWriter::placeReadOnly(std::span<const BYTE> bytes) {
    std::vector<BYTE>& section = file_.bytes(MOFA_SECTION_RDATA);
    const ptrdiff_t found = orx::sl::HorspoolFind(bytes.data(), bytes.size()).Find(section.data(), section.size());
    if (found >= 0) return DWORD(found);
    appendBytes(section, bytes);
    return DWORD(section.size() - bytes.size());
}

void ModuleWriter::writeVariables(TypeWriter& types) {
    Table<CKvVariable> variables;
    variables.choose(module_.variables.list, [&](const CKvVariable& variable) {
        return variable.isNeeded() && addresses_.indexOf(variable.address) != KV_NONE;
    });
    file_.makeRoom<MOFA_VARIABLE_ENTRY>(MOFA_SECTION_VARIABLES, variables.size());
    for (const CKvVariable* variable : variables) {
        const BYTE flags = flagIf(variable->variableKind == EKvVariable_Arg, MOFA_VAR_ARGUMENT) |
                           flagIf(variable->variableKind == EKvVariable_Temp, MOFA_VAR_TEMP) |
                           flagIf(variable->isStatic, MOFA_VAR_STATIC);
        file_.append(MOFA_SECTION_VARIABLES,
                     MOFA_VARIABLE_ENTRY{.m_Flags = flags,
                                         .m_dwName = file_.symbol(variable->name),
                                         .m_dwAddress = addresses_.indexOf(variable->address),
                                         .m_dwOwnerScope = scopes_.indexOf(variable->scope),
                                         .m_DataType = types.WriteDataType(required(variable->type))});
    }
}

void ModuleWriter::writeFunctions() {
    Table<CKvFunction> functions;
    functions.choose(module_.functions.list, [&](const CKvFunction& function) {
        return function.syscall == -1 && addresses_.indexOf(function.address) != KV_NONE;
    });
    for (const CKvFunction* function : functions) {
        std::vector<DWORD> callees;
        for (const CKvFunction* callee : function->callees)
            if (functions.indexOf(callee) != KV_NONE) callees.push_back(callee->saveIndex);
        const BYTE flags = flagIf(function->event != -1, MOFA_FUN_EVENT) |
                           flagIf(function->flags & EKvFuncFlags_HasDoEvents, MOFA_FUN_DOEVENTS) |
                           flagIf(function->flags & EKvFuncFlags_Html, MOFA_FUN_HTML) |
                           flagIf(function->isStatic, MOFA_FUN_STATIC);
        file_.append(MOFA_SECTION_FUNCTIONS, MOFA_FUNCTION_ENTRY{.m_Flags = flags,
                                                                 .m_dwName = file_.symbol(function->name),
                                                                 .m_dwAddress = addresses_.indexOf(function->address),
                                                                 .m_nEventIdx = WORD(function->event),
                                                                 .m_nCalleeCount = DWORD(callees.size())});
        for (DWORD callee : callees)
            file_.append(MOFA_SECTION_FUNCTIONS, callee);
    }
}

void ModuleWriter::writeSyscalls() {
    std::unordered_set<const CKvFunction*> written;
    for (const CKvFunction* function : module_.functions.list) {
        if (function->syscall == -1 || !written.insert(function).second) continue;
        file_.append(MOFA_SECTION_SYSCALLS, MOFA_SYSCALL_ENTRY{.m_dwName = file_.symbol(function->fullName()),
                                                               .m_nSyscallIdx = WORD(function->syscall)});
    }
}

// Of an object's members only the properties are stored; its methods are among the system calls.
void ModuleWriter::writeObjects(TypeWriter& types) {
    std::unordered_set<const CKvObject*> written;
    for (const CKvObject* object : module_.functions.objects) {
        if (!written.insert(object).second) continue;
        const auto count = std::ranges::count(object->members, EKvSrcItem_Property, &SrcItem::kind);
        file_.append(MOFA_SECTION_OBJECTS,
                     MOFA_OBJECT_ENTRY{.m_dwName = file_.symbol(object->name), .m_nPropertyCount = DWORD(count)});
        for (SrcItem* member : object->members)
            if (const auto* found = member->as<CKvProperty>())
                file_.append(MOFA_SECTION_OBJECTS, property(*found, types));
    }
}

MOFA_PROPERTY_ENTRY ModuleWriter::property(const CKvProperty& property, TypeWriter& types) {
    CKvTypeRoot& valueType = required(property.type).modify(EKvModifyType_GetProperty);
    return {.m_dwName = file_.symbol(property.name),
            .m_nSyscallGet = property.getter ? DWORD(property.getter->syscall) : MOFA_NONE,
            .m_nSyscallSet = property.setter ? DWORD(property.setter->syscall) : MOFA_NONE,
            .m_DataType = types.WriteDataType(valueType)};
}

void ModuleWriter::writeFiles() {
    const CKvFileMgr& files = module_.files;
    if (!files.resources.empty() || !files.libraries.empty())
        ThrowError(E_NOTIMPL, "a module with resource or library files cannot be saved");
    for (TextView name : files.includeNames.names())
        file_.append(MOFA_SECTION_INC_NAME_DIR, file_.symbol(name));
    for (TextView name : files.libraryNames.names())
        file_.append(MOFA_SECTION_LIB_NAME_DIR, file_.symbol(name));
}

// One group for each run of lines from the same file.
void ModuleWriter::writeLines() {
    const auto& lines = module_.lines.list();
    for (CKvLineInfo** line = lines.begin(); line != lines.end();) {
        const TextView path = (*line)->position.path();
        CKvLineInfo** end = std::find_if(line, lines.end(),
                                         [&](const CKvLineInfo* each) { return each->position.path().view() != path; });
        file_.append(MOFA_SECTION_LINE_INFO,
                     MOFA_SRC_FILE_ENTRY{.m_dwFileName = file_.symbol(path), .m_nLineCount = DWORD(end - line)});
        for (; line != end; ++line)
            file_.append(MOFA_SECTION_LINE_INFO, MOFA_LINE_INFO_ENTRY{.m_dwLine = DWORD((*line)->position.line()) + 1,
                                                                      .m_dwAddress = (*line)->address()});
    }
}

}

HRESULT CKvModule::Save(IKvObjFile* file) {
    return com::guard([&] {
        CKvObjFile& target = required(own(file));
        for (CKvModule* imported : imports.list)
            imported->exportTo(*this);
        ModuleWriter(*this, target.content).write();
        return target.header.allocInfo.Copy(&allocInfo);
    });
}

}
