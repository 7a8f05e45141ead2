// Declarations: their specifiers, and the types, variables and functions that they make.

#include "celko/parser/parser.h"

namespace kc {

bool CParser::ParseExternalDeclaration() {
    TDeclSpec specifiers;
    return ParseTypeSpecifiers(specifiers) && ParseInitDeclarators(specifiers);
}

// a, *b = 0;   f() { ... }   or just ";"
bool CParser::ParseInitDeclarators(const TDeclSpec& specifiers) {
    if (Accept(';')) return true;
    bool isFunctionDefinition = false;
    do {
        CDeclarator declarator;
        if (!ParseTypedDeclarator(specifiers, declarator) ||
            !Declare(specifiers.storage, declarator, isFunctionDefinition))
            return false;
    } while (!isFunctionDefinition && Accept(','));
    UseNamedType(specifiers.type);
    return isFunctionDefinition || Expect(';');
}

// static unsigned long. There may be no type among them.
bool CParser::ParseDeclSpecifiers(TDeclSpec& specifiers) {
    for (;;) {
        const TToken& token = GetToken();
        if (BeginsType(token.code)) {
            if (specifiers.type || !(specifiers.type = ParseTypeSpecifier(specifiers.isBasic))) return false;
            continue;
        }
        switch (token.code) {
        case keywordTypedef: specifiers.storage = EStorage::typeDef; break;
        case keywordExtern: specifiers.storage = EStorage::external; break;
        case keywordStatic: specifiers.storage = EStorage::internal; break;
        case keywordBasic: specifiers.isBasic = true; break;
        case tokenIdentifier: {
            if (specifiers.type) return true;
            const Ref<IKvSrcItem> item = FindItem(token);
            if (!item) {
                if (Peek(1) == '(' && nameScope_ != globalScope) return true; // a call
                OnError(token, "'%S' is not a type", token.text.GetView());
                if (!StandsForType(0)) return Take(), false;
                if (!IsTypeStart(1) && !StandsForType(1))
                    specifiers.type = com::call(*typeMgr, &IKvTypeMgr::GetSimpleType, EKvType_Int16);
                break;
            }
            if (KindOf(*item) != EKvSrcItem_Type) return true;
            com::check(module->Use(item.get()));
            OfferQuickInfo(*item, token);
            specifiers.type = IsOwn(*item) ? TypeOf(*item) : FindCompleteType(TypeOf(*item));
            break;
        }
        default: return true;
        }
        Take();
    }
}

// Whether an unknown word is meant as a type or a qualifier, as in `itn a`, `double* a`, `const uint8_t a`. Among
// statements it may be another slip: `esle a = 1`.
bool CParser::StandsForType(size_t ahead) {
    const TToken& word = GetToken(ahead);
    const size_t next = Peek(ahead + 1) == '*' || Peek(ahead + 1) == '&' ? ahead + 2 : ahead + 1;
    const TToken& name = GetToken(next);
    if (word.code != tokenIdentifier || !name.IsOnLineOf(word)) return false;
    return IsTypeStart(next) ||
           (name.code == tokenIdentifier && Peek(next + 1) != '{' && (nameScope_ == globalScope || !FindItem(name)));
}

TType CParser::ParseTypeSpecifier(bool isBasic) {
    switch (Peek()) {
    case keywordStruct:
    case keywordUnion: return ParseStructSpecifier(isBasic);
    case keywordEnum: return ParseEnumSpecifier();
    case keywordString: return ParseStringType();
    default: return ParseSimpleType();
    }
}

// float, unsigned, unsigned char; but no "long int".
TType CParser::ParseSimpleType() {
    const auto kind = [&] {
        if (Accept(keywordVoid)) return EKvType_Void;
        if (Accept(keywordBool)) return EKvType_Bool;
        if (Accept(keywordFloat)) return EKvType_Float;
        const bool isSigned = Accept(keywordSigned) || !Accept(keywordUnsigned);
        if (Accept(keywordChar)) return isSigned ? EKvType_Int8 : EKvType_UInt8;
        if (Accept(keywordLong)) return isSigned ? EKvType_Int32 : EKvType_UInt32;
        if (!Accept(keywordShort)) Accept(keywordInt);
        return isSigned ? EKvType_Int16 : EKvType_UInt16;
    }();
    return com::call(*typeMgr, &IKvTypeMgr::GetSimpleType, kind);
}

// string, string<16>
TType CParser::ParseStringType() {
    constexpr int longest = 255;
    std::optional<int64_t> capacity;
    Take();
    if (Accept('<')) {
        const bool wasInStringLength = std::exchange(isInStringLength_, true);
        capacity = ParseConstantInteger();
        isInStringLength_ = wasInStringLength;
        SkipTo({'>', ';'});
        if (!Accept('>')) return com::call(*typeMgr, &IKvTypeMgr::GetSimpleType, EKvType_Void);
    }
    return com::call(*typeMgr, &IKvTypeMgr::GetStringType, ULONG(capacity.value_or(longest)));
}

bool CParser::IsTypeStart(size_t ahead) {
    const TToken& token = GetToken(ahead);
    return BeginsType(token.code) || (token.code == tokenIdentifier && FindTypeItem(token));
}

bool CParser::Declare(EStorage storage, CDeclarator& declarator, bool& isFunctionDefinition) {
    if (!declarator.HasName()) return false;
    if (storage == EStorage::typeDef) {
        const auto item =
            com::call(*typeMgr, &IKvTypeMgr::CreateTypeItem, NameOf(declarator.name), declarator.type.get());
        Enter(EKvDecl_Definition, *item, declarator);
        return true;
    }
    const bool isFunction = KindOf(declarator.type) == EKvType_Function;
    isFunctionDefinition = isFunction && Peek() == '{';
    if ((storage == EStorage::external || isFunction) && !isFunctionDefinition && RepeatsForeignStatic(declarator))
        return true;
    if (!isFunction) return DeclareVariable(storage, declarator);
    return DeclareFunction(storage, declarator, isFunctionDefinition);
}

// The item that is declared again, as by `extern int a; int a;`, or in a block by `extern int a;`. What contradicts the
// earlier one is a new item.
Ref<IKvSrcItem> CParser::FindEarlierItem(const CDeclarator& declarator, EKvSrcItem kind, EKvDecl declKind) {
    Ref<IKvSrcItem> item = declarator.object
                               ? com::call(*declarator.object, &IKvObject::FindMember, NameOf(declarator.name))
                               : FindItem(declarator.name, false);
    if (!item && !declarator.object && (kind == EKvSrcItem_Function || declKind == EKvDecl_Declaration))
        item = FindFilesItem(declarator.name);
    const bool isSame = item && KindOf(*item) == kind && IsOwn(*item) &&
                        com::call(*declarator.type, &IKvType::Compare, TypeOf(*item).get()) == 0 &&
                        (declKind == EKvDecl_Declaration || !com::get(*item, &IKvSrcItem::get_Definition));
    return isSame ? std::move(item) : nullptr;
}

// In a block, `extern int a;` means the static `a` of the file, whatever module that is in.
bool CParser::RepeatsForeignStatic(const CDeclarator& declarator) {
    if (currentScope == globalScope || declarator.object) return false;
    const Ref<IKvSrcItem> item = FindForeignStatic(declarator.name);
    if (!item || com::call(*declarator.type, &IKvType::Compare, TypeOf(*item).get()) != 0) return false;
    OfferQuickInfo(*item, declarator.name);
    return true;
}

// `o::f` goes into its object. Like the compiler, the scope learns the name only when it is declared a second time. A
// function that is defined in a block is the file's: a "}" is missing above it.
Ref<IKvDecl> CParser::Enter(EKvDecl kind, IKvSrcItem& item, const CDeclarator& declarator, Ref<IKvDecl> original) {
    const Ref<IKvSrcItem> member =
        declarator.object ? com::call(*declarator.object, &IKvObject::FindMember, NameOf(declarator.name)) : nullptr;
    if (declarator.object && member.get() != &item) com::check(declarator.object->AddMember(&item));
    const bool isFunction = kind == EKvDecl_Definition && KindOf(item) == EKvSrcItem_Function;
    IKvScope* scope = declarator.object && !member ? nullptr : isFunction ? globalScope.get() : nameScope_.get();
    return CreateDecl(kind, item, scope, declarator.name, std::move(original));
}

bool CParser::DeclareVariable(EStorage storage, const CDeclarator& declarator) {
    const bool isExternal = storage == EStorage::external;
    const EKvDecl declKind = isExternal ? EKvDecl_Declaration : EKvDecl_Definition;
    const EKvVariable kind = isExternal || currentScope == globalScope ? EKvVariable_Global : EKvVariable_Local;
    Ref<IKvSrcItem> variable = FindEarlierItem(declarator, EKvSrcItem_Variable, declKind);
    if (!variable)
        variable = com::call(*variableMgr, &IKvVariableMgr::CreateVariable, kind, NameOf(declarator.name),
                             declarator.type.get(), currentScope.get());
    if (storage == EStorage::internal) com::check(variable.as<IKvVariable>()->put_IsStatic(VARIANT_TRUE));
    Enter(declKind, *variable, declarator);
    if (!Accept('=')) return true;

    TType type = declarator.type;
    const bool succeeded = ParseInitializer(type);
    if (type != declarator.type) com::check(variable->put_Type(type.get()));
    return succeeded;
}

bool CParser::DeclareFunction(EStorage storage, CDeclarator& declarator, bool isDefinition) {
    const EKvDecl declKind = isDefinition ? EKvDecl_Definition : EKvDecl_Declaration;
    Ref<IKvFunction> function = FindEarlierItem(declarator, EKvSrcItem_Function, declKind).as<IKvFunction>();
    if (!function) function = CreateFunction(declarator);
    if (storage == EStorage::internal) com::check(function->put_IsStatic(VARIANT_TRUE));
    Ref<IKvDecl> event = InheritEvent(*function, declarator);

    const std::vector<TParameter> parameters = declarator.TakeParameters();
    const auto decl = Enter(declKind, *function, declarator, std::move(event)).as<IKvFunctionDecl>();
    for (const TParameter& parameter : parameters)
        com::check(decl->AddArgumentDecl(NameOf(parameter.name), parameter.type.get(), nullptr, Bstr(parameter.comment),
                                         nullptr));

    if (isDefinition) return ParseFunctionBody(*function, parameters);
    if (CKvSnippet* body = OfferSnippet()) body->text = "\n{\n\t@\n}";
    return true;
}

Ref<IKvFunction> CParser::CreateFunction(const CDeclarator& declarator) {
    Ref<IKvFunction> function = com::call(*functionMgr, &IKvFunctionMgr::CreateFunction, NameOf(declarator.name),
                                          declarator.type.as<IKvFunctionType>().get());
    if (declarator.syscall) com::check(function->put_Syscall(*declarator.syscall));
    if (declarator.event) com::check(function->put_Event(*declarator.event));
    return function;
}

// A function that is named as an event, in any case, is its handler. Gives the event's declaration.
Ref<IKvDecl> CParser::InheritEvent(IKvFunction& function, const CDeclarator& declarator) {
    if (declarator.object) return nullptr;
    Ref<IKvDecl> decl = com::call(*globalScope, &IKvScope::FindDeclNoCase, NameOf(declarator.name), VARIANT_TRUE);
    const Ref<IKvFunction> namesake = decl ? com::get(*decl, &IKvDecl::get_SrcItem).as<IKvFunction>() : nullptr;
    const LONG event = namesake ? com::get(*namesake, &IKvFunction::get_Event) : -1;
    if (event == -1) return nullptr;
    com::check(function.put_Event(event));
    return decl;
}

// While a brace is missing, one body may stand in another.
bool CParser::ParseFunctionBody(IKvFunction& function, const std::vector<TParameter>& parameters) {
    Ref<IKvFunction> outerFunction = std::exchange(function_, &function);
    auto outerCallees = std::exchange(callees_, {});
    const bool isClosed = InScope([&] {
        com::check(currentScope->put_Function(&function));
        for (const TParameter& parameter : parameters)
            DeclareParameter(parameter);
        return ParseBlockContents();
    });
    function_ = std::move(outerFunction);
    callees_ = std::move(outerCallees);
    return isClosed && Accept('}');
}

void CParser::DeclareParameter(const TParameter& parameter) {
    if (parameter.name.code != tokenIdentifier) return;
    const auto variable = com::call(*variableMgr, &IKvVariableMgr::CreateVariable, EKvVariable_Arg,
                                    NameOf(parameter.name), parameter.type.get(), currentScope.get());
    const Ref<IKvDecl> decl = CreateBareDecl(EKvDecl_Definition, *variable, currentScope.get(), parameter.name);
    if (!parameter.comment.empty()) com::check(decl->put_Comment(Bstr(parameter.comment)));
}

}
