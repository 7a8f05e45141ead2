// A declaration from its first word to the items that it enters in the module.

#include "cevo/compiler.h"

namespace cevo {

using namespace kc;

static EStorage storageOf(int token) {
    switch (token) {
    case keywordTypedef: return storageTypedef;
    case keywordExtern: return storageExtern;
    case keywordStatic: return storageStatic;
    default: return storageNone;
    }
}

void CCompiler::ParseTranslationUnit() {
    while (true) {
        switch (Peek()) {
        case tokenEnd: return;
        case '}': Raise(errorSyntax, "}");
        case ';': NextToken(); break;
        case keywordProperty: ParseProperty(); break;
        case keywordObject: ParseObjectDecl(); break;
        default: ParseDeclaration(false);
        }
    }
}

// static int a = 1, *p, f(int);   struct S { ... };   int f(int a) { ... }
// Gives false when it is optional and something else follows.
bool CCompiler::ParseDeclaration(bool isOptional) {
    const TDeclSpec spec = ParseDeclSpecifiers(isOptional);
    if (!spec.type) return false;
    if (Accept(';')) return true;
    do {
        const bool hadBody = Declare(spec.storage, ParseDeclarator(spec));
        if (hadBody) return true;
    } while (Accept(','));
    Take(';');
    return true;
}

TDeclSpec CCompiler::ParseDeclSpecifiers(bool isOptional) {
    TDeclSpec spec;
    uint32_t modifiersBehindType = 0;
    for (;; isOptional = false) {
        if (spec.type && LacksSemicolon()) Expect(';');
        if (const EStorage storage = storageOf(Peek())) {
            if (std::exchange(spec.storage, storage)) Raise(errorStorageClassTwice);
            NextToken();
        } else if (Peek() == keywordBasic) {
            AddBasicModifier(spec.type ? modifiersBehindType : spec.modifiers);
        } else if (Type type = ParseTypeSpecifier(spec)) {
            if (std::exchange(spec.type, std::move(type))) Raise(errorTypeSpecifierTwice);
        } else {
            break;
        }
    }
    if (!spec.type && !isOptional) Raise(errorNoType);
    spec.modifiers |= modifiersBehindType;
    return spec;
}

// struct S { int a; }   and then another declaration
bool CCompiler::LacksSemicolon() {
    const size_t type = storageOf(Peek()) ? 1 : 0;
    return GetCurrentToken().code == '}' && IsTypeNameAhead(type) &&
           (Peek(type) != tokenIdentifier || Peek(type + 1) == tokenIdentifier);
}

// Null when none follows. Behind a type, the name of another one is what is being declared.
Type CCompiler::ParseTypeSpecifier(const TDeclSpec& spec) {
    switch (Peek()) {
    case keywordStruct:
    case keywordUnion: return ParseStructSpecifier(spec.modifiers);
    case keywordEnum: return ParseEnumSpecifier();
    case tokenIdentifier: {
        Type type = spec.type ? nullptr : FindType(GetToken());
        if (type) NextToken();
        return type;
    }
    default: return Peek() >= keywordVoid && Peek() <= keywordString ? ParseBuiltinType() : nullptr;
    }
}

// Only "signed" and "unsigned" take a second word.
Type CCompiler::ParseBuiltinType() {
    if (Accept(keywordVoid)) return SimpleType(EKvType_Void);
    if (Accept(keywordBool)) return SimpleType(EKvType_Bool);
    if (Accept(keywordFloat)) return SimpleType(EKvType_Float);
    if (Accept(keywordString)) return ParseStringCapacity();

    const bool isUnsigned = Accept(keywordUnsigned);
    if (!isUnsigned) Accept(keywordSigned);
    if (Accept(keywordChar)) return SimpleType(isUnsigned ? EKvType_UInt8 : EKvType_Int8);
    if (Accept(keywordLong)) return SimpleType(isUnsigned ? EKvType_UInt32 : EKvType_Int32);
    if (!Accept(keywordShort)) Accept(keywordInt);
    return SimpleType(isUnsigned ? EKvType_UInt16 : EKvType_Int16);
}

// string<16>, behind the keyword
Type CCompiler::ParseStringCapacity() {
    if (!Accept('<')) return StringType(longestString);
    const bool wasInBrackets = std::exchange(isInAngleBrackets_, true);
    const int64_t capacity = ParseIntConstExpression();
    isInAngleBrackets_ = wasInBrackets;
    if (capacity < 0 || capacity > longestString) Raise(errorStringTooLong);
    Take('>');
    return StringType(uint32_t(capacity));
}

// Enters the name, and reads the initialiser or the body that follows. Gives true after a body.
bool CCompiler::Declare(EStorage storage, const TDeclarator& declarator) {
    if (!declarator.name) Raise(errorInvalidDeclaration);
    const EKvSrcItem kind = storage == storageTypedef                      ? EKvSrcItem_Type
                            : kindOf(*declarator.type) == EKvType_Function ? EKvSrcItem_Function
                                                                           : EKvSrcItem_Variable;
    const bool mayMeanFilesOwn =
        !IsGlobalScope() && !declarator.object &&
        (kind == EKvSrcItem_Variable ? storage == storageExtern : kind == EKvSrcItem_Function && Peek() != '{');
    Item item = FindRedeclared(declarator, IsGlobalScope());
    if (!item && mayMeanFilesOwn) item = FindFilesOwn(kind, declarator);
    if (item) {
        CheckRedeclaration(*item, kind, storage, declarator);
        if (kind == EKvSrcItem_Type) return false;
        item = OwnItem(item);
    } else {
        item = CreateItem(kind, storage, declarator);
        if (declarator.object) return check(declarator.object->AddMember(item.get())), false;
    }

    const bool defines = storage != storageExtern && (kind != EKvSrcItem_Function || Peek() == '{');
    AddDeclaration(defines ? EKvDecl_Definition : EKvDecl_Declaration, *item, declarator.pos);
    if (!defines || kind == EKvSrcItem_Type) return false;
    if (kind == EKvSrcItem_Variable)
        DefineVariable(item.as<IKvVariable>(), declarator, storage == storageStatic);
    else
        ParseFunctionBody(item.as<IKvFunction>(), declarator, storage == storageStatic);
    return kind == EKvSrcItem_Function;
}

Item CCompiler::FindRedeclared(const TDeclarator& declarator, bool traverseUp) {
    if (declarator.object) return com::get(*declarator.object, &IKvObject::FindMember, declarator.name);
    return FindItem(declarator.name, traverseUp);
}

// static int v; static int g(); void f() { extern int v; int g(); ... }
// What a block declares is the file's own variable or function, if there is one, and else another file's.
Item CCompiler::FindFilesOwn(EKvSrcItem kind, const TDeclarator& declarator) {
    const Ref<IKvDecl> decl = call(*scopes_.front().scope, &IKvScope::FindDecl, declarator.name, VARIANT_FALSE);
    const Item item = decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;
    if (!item || kindOf(*item) != kind) return nullptr;
    if (kind == EKvSrcItem_Variable)
        return com::get(*item.as<IKvVariable>(), &IKvVariable::get_IsStatic) ? item : nullptr;

    // Whether it is static shows only at its body. Another file's gets new default values here.
    const bool isStatic = com::get(*item.as<IKvFunction>(), &IKvFunction::get_IsStatic);
    return isStatic || (declarator.GetParameterList().defaults.empty() && isSame(*typeOf(*item), *declarator.type))
               ? item
               : nullptr;
}

void CCompiler::CheckRedeclaration(IKvSrcItem& item, EKvSrcItem kind, EStorage storage, const TDeclarator& declarator) {
    bool agrees = kindOf(item) == kind && typeOf(item) && isSame(*typeOf(item), *declarator.type);
    if (agrees && kind == EKvSrcItem_Function) {
        auto& function = static_cast<IKvFunction&>(item);
        agrees = (declarator.syscall == -1 || declarator.syscall == com::get(function, &IKvFunction::get_Syscall)) &&
                 (declarator.event == -1 || declarator.event == com::get(function, &IKvFunction::get_Event));
    } else if (agrees && kind == EKvSrcItem_Variable && !IsGlobalScope()) { // a block can't define a global
        const EKvVariable place = com::get(static_cast<IKvVariable&>(item), &IKvVariable::get_VariableKind);
        agrees = (place == EKvVariable_Global) == (storage == storageExtern);
    }
    if (!agrees) Raise(errorRedefinition, declarator.name.utf8());
}

// What a BASIC header has declared is made again in this module, which may then define it.
Item CCompiler::OwnItem(const Item& item) {
    if (com::get(*item, &IKvSrcItem::get_Module) == module_) return item;
    const Bstr name = nameOf(*item);
    if (const Variable variable = item.as<IKvVariable>())
        return call(*variables_, &IKvVariableMgr::CreateVariable, com::get(*variable, &IKvVariable::get_VariableKind),
                    name.get(), typeOf(*item).get(), &CurrentScope());

    const Function declared = item.as<IKvFunction>();
    const Function copy =
        call(*functions_, &IKvFunctionMgr::CreateFunction, name.get(), typeOf(*item).as<IKvFunctionType>().get());
    check(copy->put_Tdl(Bstr(com::get(*declared, &IKvFunction::get_Tdl))));
    check(copy->put_Syscall(com::get(*declared, &IKvFunction::get_Syscall)));
    check(copy->put_Event(com::get(*declared, &IKvFunction::get_Event)));
    return copy;
}

Item CCompiler::CreateItem(EKvSrcItem kind, EStorage storage, const TDeclarator& declarator) {
    if (kind == EKvSrcItem_Type)
        return call(*types_, &IKvTypeMgr::CreateTypeItem, declarator.name.get(), declarator.type.get());
    if (kind == EKvSrcItem_Function) return CreateFunction(declarator);

    RequireComplete(*declarator.type);
    const EKvVariable place = storage == storageExtern || IsGlobalScope() ? EKvVariable_Global : EKvVariable_Local;
    return call(*variables_, &IKvVariableMgr::CreateVariable, place, declarator.name.get(), declarator.type.get(),
                &CurrentScope());
}

Function CCompiler::CreateFunction(const TDeclarator& declarator) {
    const auto type = declarator.type.as<IKvFunctionType>();
    RequireComplete(*resultOf(*type));
    const Function function = call(*functions_, &IKvFunctionMgr::CreateFunction, declarator.name.get(), type.get());
    for (const Constant& value : declarator.GetParameterList().defaults)
        check(com::get(*function, &IKvFunction::get_ArgumentDefaultValueList)->Add(value.get()));
    check(function->put_Event(declarator.event));
    if (!isSyscall(*type)) return function;

    if (declarator.syscall == -1) Raise(errorNoSyscallNumber);
    check(function->put_Syscall(declarator.syscall));
    check(function->put_Tdl(declarator.library));
    RaisePlatformSize(com::get(*function, &IKvFunction::get_StackFrameSize));
    return function;
}

void CCompiler::RequireComplete(IKvType& type) {
    if (isIncomplete(type)) Raise(errorIncompleteType, TypeText(type));
}

}
