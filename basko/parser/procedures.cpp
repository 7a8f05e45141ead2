#include "basko/parser/parser.h"

namespace kb {

// Function area(w As Word, h As Word) As Long ... End Function
bool CParser::ParseSubOrFunction() {
    THeader header;
    if (!ParseFunctionHeader(EKvDecl_Definition, header) || !header.function) return false;

    currentFunction_ = header.function;
    BeginScope(header.position);
    com::check(header.function->put_Scope(currentScope.get()));
    DeclareVariables(EKvVariable_Arg, EKvDecl_Definition, header.arguments);
    ParseStatements();
    if (FindEndOfSubOrFunction()) WithdrawSnippet(header.position);
    EndScope();
    currentFunction_ = nullptr;
    callees_ = decltype(callees_)(); // clear() would keep the room of the largest set, and wipe it for each body
    return true;
}

bool CParser::ParseFunctionDeclaration() {
    THeader header;
    return ParseFunctionHeader(EKvDecl_Declaration, header);
}

// Sub, Function, Syscall or Event: [ "(" number ")" ] name [ arguments ] [ "As" type ]
bool CParser::ParseFunctionHeader(EKvDecl kind, THeader& header) {
    ParseKeywordAndNumber(header);
    const std::optional<TDeclText> name = ParseDeclName();
    if (!ParseArgumentList(header, !scanner_->IsDefined("__optparenthes"))) return false;
    ParseFunctionType(header);
    if (!name) return true;
    OfferHeaderSnippet(kind, header);
    DeclareFunction(kind, header, *name);
    return true;
}

// Sub, Event(3), Syscall(base + 9), Syscall(20, "lcd.kpl") for a library that callers need, or Syscall(20, "lcd.kpl"+)
// for one that every program needs
void CParser::ParseKeywordAndNumber(THeader& header) {
    header.position = Peek().pos;
    header.keyword = Consume().code;
    hasNoTdl_ = hasNoTdl_ || scanner_->IsDefined("__notdl");
    if (IsSubOrFunction(header.keyword) || !Accept('(')) return;

    const bool isSyscall = header.keyword == keywordSyscall;
    (isSyscall ? header.syscall : header.event) = LONG(ParseConstantInteger().value_or(-1));
    Accept(',');
    if (Accept(tokenLiteral) && isSyscall && !hasNoTdl_) header.tdl = scanner_->GetCurrentToken().text.GetView();
    Accept(',');
    if (Accept('+')) AddLibrary(header.tdl);
    Accept(')');
}

// (a, b As Byte, c As String). Without parentheses, a name that no As follows begins the body.
bool CParser::ParseArgumentList(THeader& header, bool mayLackParentheses) {
    header.hasParentheses = Accept('(');
    if (header.hasParentheses) {
        if (Accept(')')) return true;
    } else {
        const int code = NextCode();
        const bool hasPassing = code == keywordByRef || code == keywordByVal || code == keywordByPtr;
        if (!mayLackParentheses || !(hasPassing || (code == tokenIdentifier && Peek(1).code == keywordAs))) return true;
    }
    while (true) {
        if (!ParseDeclaratorList(header.arguments)) return false;
        // Behind the last one without a parenthesis stands the comment of the procedure.
        const bool isLast = NextCode() != ',';
        if (isLast && !header.hasParentheses) return true;
        std::string& comment = header.arguments.back().comment;
        comment = ParseTrailingComment();
        if (isLast) return Accept(')');
        Consume();
        if (std::string behindComma = ParseTrailingComment(); !behindComma.empty()) comment = std::move(behindComma);
    }
}

// As Long
void CParser::ParseFunctionType(THeader& header) {
    Ref<IKvType> result = SimpleType(EKvType_Void);
    if (Accept(keywordAs)) {
        OfferTypeList();
        result = ParseTypeReference();
        if (KindOf(result) == EKvType_Void) result = SimpleType(EKvType_Int16);
    }
    const Ref<IKvFunctionType> draft = com::get(*typeMgr, &IKvTypeMgr::CreateFunctionType);
    com::check(draft->put_Convention(header.keyword == keywordSyscall ? EKvCallConv_Syscall : EKvCallConv_Pcall));
    for (const TDeclContext& argument : header.arguments)
        com::check(draft->AddArgumentType(argument.type.get()));
    com::check(draft->put_ReturnType(result.get()));
    header.type = com::call(*typeMgr, &IKvTypeMgr::RegisterType, draft.get()).as<IKvFunctionType>();
}

// One that this module has declared before stays the same function. A handler has the number and the comment of its
// event, in whichever module that is.
void CParser::DeclareFunction(EKvDecl kind, THeader& header, const TDeclText& name) {
    const Ref<IKvDecl> earlierDecl = FindEarlierDecl(name);
    const auto earlier = earlierDecl ? com::get(*earlierDecl, &IKvDecl::get_SrcItem).as<IKvFunction>() : nullptr;
    std::string comment = ParseTrailingComment();
    if (const LONG event = earlier ? com::get(*earlier, &IKvFunction::get_Event) : -1; event != -1) {
        header.event = event;
        if (std::string ofEvent = com::get(*earlierDecl, &IKvDecl::get_Comment); !ofEvent.empty()) comment = ofEvent;
    }

    const bool isKnown = earlier && com::get(*earlier, &IKvSrcItem::get_Module) == module;
    header.function =
        isKnown ? earlier : com::call(*functionMgr, &IKvFunctionMgr::CreateFunction, name.name, header.type.get());
    IKvFunction& function = *header.function;
    com::check(function.put_Event(header.event));
    if (header.keyword == keywordSyscall) {
        com::check(function.put_Syscall(header.syscall));
        com::check(function.put_Tdl(Bstr(header.tdl)));
        ReservePlatformSize(*header.type);
    }
    if (name.owner && !isKnown) com::check(name.owner->AddMember(&function));

    IKvScope* const scope = name.owner ? nullptr : globalScope.get();
    const auto decl = CreateDecl(kind, function, scope, name, comment).as<IKvFunctionDecl>();
    for (const TDeclContext& argument : header.arguments)
        com::check(
            decl->AddArgumentDecl(argument.text.name, argument.type.get(), nullptr, Bstr(argument.comment), nullptr));
}

Ref<IKvDecl> CParser::FindEarlierDecl(const TDeclText& name) {
    if (!name.owner) return FindDecl(*globalScope, name.name);
    const Ref<IKvSrcItem> member = com::call(*name.owner, &IKvObject::FindMemberNoCase, name.name);
    return member ? com::get(*member, &IKvSrcItem::get_PrimaryDecl) : nullptr;
}

// The arguments of all system calls share the memory from address 0 on.
void CParser::ReservePlatformSize(IKvFunctionType& syscall) {
    const ULONG_PTR size = com::get(syscall, &IKvFunctionType::get_StackFrameSize);
    if (size > com::get(*allocInfo, &IKvAllocInfo::get_PlatformSize)) com::check(allocInfo->put_PlatformSize(size));
}

// Property lcd.contrast  Get = Syscall(30) As Byte  Set = Syscall(31) (value As Byte)  End Property
bool CParser::ParseProperty() {
    Consume();
    const std::optional<TDeclText> name = ParseDeclName();
    if (!name) return false;
    const std::string comment = ParseTrailingComment();

    Ref<IKvFunction> getter, setter;
    for (int count = 0; count < 2 && (Accept(keywordGet) || Accept(keywordSet)); ++count) {
        const bool isGetter = last_.code == keywordGet;
        if (!Accept(tokenEqual)) break;
        Ref<IKvFunction>& accessor = isGetter ? getter : setter;
        accessor = ParseAccessor(isGetter ? u"get" : u"set");
        if (!accessor) return false;
    }
    const auto property =
        com::call(*functionMgr, &IKvFunctionMgr::CreateProperty, name->name, getter.get(), setter.get());
    CreateDecl(EKvDecl_Definition, *property, name->owner ? nullptr : currentScope.get(), *name, comment);
    if (name->owner) com::check(name->owner->AddMember(property.get()));
    SkipToEnd(keywordProperty);
    return true;
}

// Syscall(31) value As Byte: it has no name, so one that stands there is its argument's.
Ref<IKvFunction> CParser::ParseAccessor(const char16_t* name) {
    if (NextCode() != keywordSyscall && !(IsSubOrFunction(NextCode()) && IsOnThisLine())) return nullptr;
    THeader header;
    ParseKeywordAndNumber(header);
    const bool isRead =
        NextCode() == tokenIdentifier ? ParseDeclaratorList(header.arguments) : ParseArgumentList(header, true);
    if (!isRead) return nullptr;
    ParseFunctionType(header);

    const auto accessor = com::call(*functionMgr, &IKvFunctionMgr::CreateFunction, Bstr(name), header.type.get());
    com::check(accessor->put_Tdl(Bstr(header.tdl)));
    com::check(accessor->put_Syscall(header.syscall));
    return accessor;
}

void CParser::RecordCallee(IKvFunction& callee, IKvFunctionType& type) {
    if (!currentFunction_ || com::get(type, &IKvFunctionType::get_Convention) == EKvCallConv_Syscall) return;
    if (callees_.insert(&callee).second) com::check(currentFunction_->AddCallee(&callee));
}

}
