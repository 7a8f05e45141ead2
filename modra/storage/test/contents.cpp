#include "modra/storage/test/contents.h"

#include "common/model/buffer.h"
#include "common/model/lists.h"
#include "system/bytes.h"
#include "system/text.h"

using Lines = std::vector<std::string>;

// Both sides fill in the same forms.
constexpr auto functionForm = "function %s @%d frame %d+%d event %d%s%s%s calls(%s)";
constexpr auto scopeForm = "scope of %s, level %d: %s(%d,%d) @%d to %s(%d,%d) @%d";
constexpr auto variableForm = "%s%s %s @%d in %d: %s";
constexpr auto propertyForm = "property %s.%s get %d set %d: %s";

static std::string typeText(const Ref<IKvType>& type) {
    static const char* const simple[] = {"void", "bool", "i1", "u1", "i2", "u2", "i4", "u4", "f4"};
    const EKvType kind = GET(type, Type);
    const ULONG_PTR size = GET(type, Size);
    if (kind < EKvType__CountSimple) return simple[kind];
    if (auto string = type.as<IKvStringType>()) return text::format("string(%d)", GET(string, MaxLength));
    if (auto field = type.as<IKvBitFieldType>())
        return text::format("bits %d+%d", GET(field, BitOffset), GET(field, BitCount));
    if (auto array = type.as<IKvArrayType>())
        return text::format("%s[%d]/%d", typeText(GET(array, BaseType)), GET(array, ElementCount), size);
    if (auto pointer = type.as<IKvPointerType>()) {
        const Ref<IKvType> base = GET(pointer, BaseType);
        return kind == EKvType_Reference ? "&" + typeText(base) : text::format("*/%d", GET(base, Size));
    }
    std::string members;
    if (auto enumeration = type.as<IKvEnumType>())
        for (const auto& member : itemsOf(GET(enumeration, MemberList)))
            members += text::format(" %s=%d", GET(member, Name), GET(member, Value));
    if (auto structure = type.as<IKvStructType>())
        for (const auto& member : itemsOf(GET(structure, MemberList)))
            members += text::format(" %s@%d:%s", GET(member, Name), GET(member, Offset), typeText(GET(member, Type)));
    return text::format("%s{%s }/%d", GET(type.as<IKvNamedType>(), Name), members, size);
}

static std::string typeText(const Ref<IMofaDataType>& type) {
    static const char* const simple[] = {"?", "bool", "u1", "i1", "u2", "i2", "u4", "i4", "f4"};
    const MOFA_DATA_TYPES kind = GET(type, Type);
    const LONG size = GET(type, Size);
    if (kind <= MOFA_TYPE_REAL) return simple[kind];
    if (kind == MOFA_TYPE_VOID) return "void";
    const Ref<IMofaTypeDesc> description = GET(type, TypeDesc);
    if (auto string = description.as<IMofaStringTypeDesc>()) return text::format("string(%d)", GET(string, MaxLength));
    if (auto field = description.as<IMofaBitFieldTypeDesc>())
        return text::format("bits %d+%d", GET(field, BitOffset), GET(field, BitCount));
    if (auto array = description.as<IMofaArrayTypeDesc>())
        return text::format("%s[%d]/%d", typeText(GET(array, DataType)), GET(array, ElementCount), size);
    if (auto pointer = description.as<IMofaPointerTypeDesc>()) {
        const Ref<IMofaDataType> base = GET(pointer, BaseType);
        return kind == MOFA_TYPE_REFERENCE ? "&" + typeText(base) : text::format("*/%d", GET(base, Size));
    }
    std::string members;
    if (auto enumeration = description.as<IMofaEnumTypeDesc>())
        for (LONG i = 0; i < GET(enumeration, MemberCount); ++i) {
            const auto member = GET(enumeration, Member, i);
            members += text::format(" %s=%d", GET(member, Name), GET(member, Value));
        }
    if (auto structure = description.as<IMofaStructTypeDesc>())
        for (LONG i = 0; i < GET(structure, MemberCount); ++i) {
            const auto member = GET(structure, Member, i);
            members +=
                text::format(" %s@%d:%s", GET(member, Name), GET(member, Offset), typeText(GET(member, DataType)));
        }
    return text::format("%s{%s }/%d", GET(description, Name), members, size);
}

static std::string functionText(const Ref<IKvFunction>& function) {
    std::string callees;
    for (const auto& callee : itemsOf(GET(function, CalleeList)))
        callees += GET(callee, Name) + ";";
    const Ref<IKvAddress> address = GET(function, Address);
    const LONG flags = GET(function, Flags);
    return text::format(functionForm, GET(function, Name), GET(address, Address), GET(function, StackFrameBase),
                        GET(function, StackFrameSize), GET(function, Event), flags & EKvFuncFlags_Html ? " html" : "",
                        flags & EKvFuncFlags_HasDoEvents ? " doevents" : "", GET(function, IsStatic) ? " static" : "",
                        callees);
}

static std::string functionText(const Ref<IMofaFunction>& function) {
    std::string callees;
    for (LONG i = 0; i < GET(function, CalleeCount); ++i) {
        const auto callee = GET(function, Callee, i);
        callees += GET(callee, Name) + ";";
    }
    const Ref<IMofaAddress> address = GET(function, Address);
    return text::format(functionForm, GET(function, Name), GET(address, Address), GET(function, StackFrameBase),
                        GET(function, StackFrameSize), GET(function, IsEvent) ? GET(function, EventIdx) : -1,
                        GET(function, IsHtml) ? " html" : "", GET(function, HasDoEvents) ? " doevents" : "",
                        GET(function, Flags) & MOFA_FUN_STATIC ? " static" : "", callees);
}

static std::string scopeText(const Ref<IKvScope>& scope) {
    const Ref<IKvFunction> function = GET(scope, Function);
    const Ref<IKvSrcAnchor> begin = GET(scope, Begin), end = GET(scope, End);
    const Ref<IKvSrcPos> from = GET(begin, SrcPos), to = GET(end, SrcPos);
    return text::format(scopeForm, GET(function, Name), GET(scope, Level), GET(from, FilePath), GET(from, Line),
                        GET(from, Col), GET(begin, Address), GET(to, FilePath), GET(to, Line), GET(to, Col),
                        GET(end, Address));
}

static std::string scopeText(const Ref<IMofaScope>& scope) {
    const Ref<IMofaFunction> function = GET(scope, OwnerFunction);
    const Ref<IMofaSrcPos> from = GET(scope, BeginSrcPos), to = GET(scope, EndSrcPos);
    int level = 0;
    for (Ref<IMofaScope> outer = scope; outer; outer = GET(outer, ParentScope))
        ++level;
    return text::format(scopeForm, GET(function, Name), level, GET(from, FileName), GET(from, Line) - 1,
                        GET(from, Col) - 1, GET(scope, StartAddress), GET(to, FileName), GET(to, Line) - 1,
                        GET(to, Col) - 1, GET(scope, EndAddress));
}

static std::string variableText(const Ref<IKvVariable>& variable, const std::vector<Ref<IKvScope>>& scopes) {
    static const char* const kinds[] = {"global", "local", "argument", "result", "temporary"};
    const Ref<IKvAddress> address = GET(variable, Address);
    return text::format(variableForm, GET(variable, IsStatic) ? "static " : "", kinds[GET(variable, VariableKind)],
                        GET(variable, Name), address ? GET(address, Address) : KV_NONE,
                        std::ranges::find(scopes, GET(variable, Scope)) - scopes.begin(),
                        typeText(GET(variable, Type)));
}

static std::string variableText(const Ref<IMofaVariable>& variable) {
    const Ref<IMofaAddress> address = GET(variable, Address);
    const Ref<IMofaScope> scope = GET(variable, OwnerScope);
    const LONG flags = GET(variable, Flags);
    const char* kind = flags & MOFA_VAR_ARGUMENT ? "argument"
                       : flags & MOFA_VAR_TEMP   ? "temporary"
                       : scope                   ? "local"
                                                 : "global";
    return text::format(variableForm, flags & MOFA_VAR_STATIC ? "static " : "", kind, GET(variable, Name),
                        GET(address, Address), scope ? GET(scope, Idx) + 1 : 0,
                        (flags & MOFA_VAR_BYREF ? "&" : "") + typeText(GET(variable, DataType)));
}

static std::string propertyText(const Ref<IKvObject>& object, const Ref<IKvProperty>& property) {
    const Ref<IKvFunction> getter = GET(property, Getter), setter = GET(property, Setter);
    const Ref<IKvPropertyType> type = GET(property, Type).as<IKvPropertyType>();
    return text::format(propertyForm, GET(object, Name), GET(property, Name), getter ? GET(getter, Syscall) : -1,
                        setter ? GET(setter, Syscall) : -1, typeText(GET(type, ValueType)));
}

static std::string resourceText(const std::string& name, std::span<const BYTE> bytes) {
    return text::format("resource %s, %d bytes, %x", name, bytes.size(), std::hash<std::string_view>()(textOf(bytes)));
}

Lines contentsOf(IKvModule* module) {
    Lines lines;
    for (const auto& function : itemsOf(GET(GET(module, FunctionMgr), FunctionList))) {
        if (GET(function, Address))
            lines.push_back(functionText(function));
        else if (!GET(function, Parent))
            lines.push_back(text::format("syscall %d %s", GET(function, Syscall), GET(function, Name)));
    }
    for (const auto& object : itemsOf(GET(GET(module, FunctionMgr), ObjectList))) {
        lines.push_back("object " + GET(object, Name));
        for (const auto& member : itemsOf(GET(object, MemberList)))
            lines.push_back(propertyText(object, member.as<IKvProperty>()));
    }
    const std::vector<Ref<IKvScope>> scopes = itemsOf(GET(GET(module, ScopeMgr), ScopeList));
    for (const auto& scope : std::span(scopes).subspan(1))
        lines.push_back(scopeText(scope));
    for (const auto& variable : itemsOf(GET(GET(module, VariableMgr), VariableList)))
        lines.push_back(variableText(variable, scopes));
    for (const auto& line : itemsOf(GET(GET(module, LineInfoMgr), LineInfoList))) {
        const Ref<IKvSrcPos> at = GET(line, SrcPos);
        lines.push_back(text::format("line %s(%d) @%d", GET(at, FilePath), GET(at, Line), GET(line, Address)));
    }
    const Ref<IKvFileMgr> files = GET(module, FileMgr);
    for (const auto& list : {GET(files, ResFileList), GET(files, LibFileList)})
        for (const auto& file : itemsOf(list))
            lines.push_back(resourceText(GET(file, Name), bytesOf(*GET(file, Data))));
    for (const std::string& name : itemsOf(GET(files, IncFileNameList)))
        lines.push_back("include " + name);
    for (const std::string& name : itemsOf(GET(files, LibFileNameList)))
        lines.push_back("library " + name);
    return lines;
}

static std::string resourceText(const Ref<IUnknown>& object) {
    const Ref<IMofaLinkedFile> file = object.as<IMofaLinkedFile>();
    std::vector<BYTE> bytes(size_t(com::get(*file, &IMofaLinkedFile::GetSize)));
    com::check(file->GetData(bytes.data(), LONG(bytes.size())));
    return resourceText(com::get(*file, &IMofaLinkedFile::GetFileName), bytes);
}

Lines contentsOf(IMofaFile* file) {
    Lines lines;
    for (LONG i = 0; i < GET(file, FunctionCount); ++i)
        lines.push_back(functionText(GET(file, Function, i)));
    for (LONG i = 0; i < GET(file, SyscallCount); ++i) {
        const auto syscall = GET(file, Syscall, i);
        lines.push_back(text::format("syscall %d %s", GET(syscall, SyscallIdx), GET(syscall, Name)));
    }
    for (LONG i = 0; i < GET(file, ObjectCount); ++i) {
        const auto object = GET(file, Object, i);
        lines.push_back("object " + GET(object, Name));
        for (LONG k = 0; k < GET(object, PropertyCount); ++k) {
            const auto property = GET(object, Property, k);
            lines.push_back(text::format(propertyForm, GET(object, Name), GET(property, Name),
                                         GET(property, SyscallGet), GET(property, SyscallSet),
                                         typeText(GET(property, DataType))));
        }
    }
    for (LONG i = 0; i < GET(file, ScopeCount); ++i)
        lines.push_back(scopeText(GET(file, Scope, i)));
    for (LONG i = 0; i < GET(file, VariableCount); ++i)
        lines.push_back(variableText(GET(file, Variable, i)));
    for (LONG i = 0; i < GET(file, LineInfoCount); ++i) {
        const auto line = GET(file, LineInfo, i);
        lines.push_back(text::format("line %s(%d) @%d", GET(line, FileName), GET(line, Line) - 1, GET(line, Address)));
    }
    for (LONG i = 0; i < GET(file, ResourceFileCount); ++i)
        lines.push_back(resourceText(GET(file, ResourceFile, i)));
    for (LONG i = 0; i < GET(file, LibFileCount); ++i)
        lines.push_back(resourceText(GET(file, LibFile, i)));
    for (LONG i = 0; i < GET(file, IncNameCount); ++i)
        lines.push_back("include " + GET(file, IncName, i));
    for (LONG i = 0; i < GET(file, LibNameCount); ++i)
        lines.push_back("library " + GET(file, LibName, i));
    return lines;
}

Ref<IKvObjFile> loadedFile(const std::string& path) {
    auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    com::check(file->Load(Bstr(path)));
    return file;
}

Ref<IKvModule> loadedModule(const Ref<IKvObjFile>& file) {
    auto module = com::create<IKvModule>(CLSID_KvModule);
    com::check(module->Load(file.get()));
    return module;
}

std::string failureText(HRESULT result) {
    com::ErrorObject error;
    if (FAILED(result)) com::takeErrorObject(error);
    return text::format("%08X %s", result, error.description);
}
