// What stands around a declared name: pointers, modifiers, array sizes and parameters.

#include "cevo/compiler.h"

#include <algorithm>

namespace cevo {

using namespace kc;

TDeclarator CCompiler::ParseDeclarator(const TDeclSpec& spec, bool allowsParentheses) {
    TDeclarator declarator;
    ParseDeclarator(declarator, allowsParentheses);
    MakeType(declarator, spec);
    return declarator;
}

// The steps are written around the name in another order than they apply. For `int *(*p)[2][3]` they are: pointer, then
// the suffixes from the right, array of 3 and array of 2, and last what stands in the parentheses.
void CCompiler::ParseDeclarator(TDeclarator& declarator, bool allowsParentheses) {
    const Nesting level(*this);
    ParsePointerPart(declarator);
    const auto innerStart = ptrdiff_t(declarator.derivations.size());
    if (allowsParentheses && Peek() == '(' && Peek(1) != ')') {
        NextToken();
        ParseDeclarator(declarator, true);
        Take(')');
    } else if (Peek() == tokenIdentifier) {
        ParseDeclaredName(declarator);
    }

    for (bool followsBracket = false; Peek() == '[' || Peek() == '(';) {
        TDerivation suffix = Peek() == '[' ? ParseArraySuffix(!followsBracket) : ParseParameterList();
        followsBracket = suffix.kind == EKvType_Array;
        declarator.derivations.insert(declarator.derivations.begin() + innerStart, std::move(suffix));
        Nesting::Check(declarator.derivations.size());
    }
}

// __basic * __pcall &
void CCompiler::ParsePointerPart(TDeclarator& declarator) {
    for (ParseDeclModifiers(declarator); Peek() == '*' || Peek() == '&'; ParseDeclModifiers(declarator)) {
        declarator.derivations.push_back({Peek() == '*' ? EKvType_Pointer : EKvType_Reference});
        Nesting::Check(declarator.derivations.size());
        NextToken();
    }
}

void CCompiler::ParseDeclModifiers(TDeclarator& declarator) {
    while (true) {
        switch (Peek()) {
        case keywordBasic: AddBasicModifier(declarator.modifiers); break;
        case keywordEvent:
        case keywordPcall:
        case keywordSyscall: ParseCallConvModifier(declarator); break;
        default: return;
        }
    }
}

void CCompiler::AddBasicModifier(uint32_t& modifiers) {
    if (modifiers & modifierBasic) Raise(errorQualifierTwice, GetTokenName(keywordBasic));
    modifiers |= modifierBasic;
    NextToken();
}

// __event(20)   __pcall   __syscall(12)
void CCompiler::ParseCallConvModifier(TDeclarator& declarator) {
    if (Accept(keywordEvent)) {
        declarator.modifiers |= modifierEvent;
        if (!Accept('(')) return;
        declarator.event = ParseIndex();
        Take(')');
        return;
    }
    if (declarator.modifiers & (modifierPcall | modifierSyscall)) Raise(errorConventionTwice);
    const bool isSyscall = Peek() == keywordSyscall;
    declarator.modifiers |= isSyscall ? modifierSyscall : modifierPcall;
    NextToken();
    if (isSyscall && Accept('(')) ParseSyscallArguments(declarator);
}

// 12, "library" +): the library is linked where the call is used, and with the "+" in any case.
void CCompiler::ParseSyscallArguments(TDeclarator& declarator) {
    declarator.syscall = ParseIndex();
    if (Accept(',')) {
        declarator.library = Take(tokenLiteral).text.GetView();
        if (Accept('+')) check(com::get(*files_, &IKvFileMgr::get_LibFileNameList)->Add(declarator.library));
    }
    Take(')');
}

LONG CCompiler::ParseIndex() {
    const int64_t index = ParseIntConstExpression();
    if (!std::in_range<uint16_t>(index)) RaiseTooBig();
    return LONG(index);
}

// name   object::name
void CCompiler::ParseDeclaredName(TDeclarator& declarator) {
    const TToken& name = Take(tokenIdentifier);
    declarator.name = name.text.GetView();
    declarator.pos = name.pos;
    if (!Accept(tokenScope)) return;
    declarator.object = FindOrCreateObject(declarator.name);
    declarator.name = Take(tokenIdentifier).text.GetView();
}

// [3], or [] as the first of its row
TDerivation CCompiler::ParseArraySuffix(bool isFirst) {
    NextToken();
    int64_t count = 0;
    if (Peek() != ']') {
        count = ParseIntConstExpression();
        if (count <= 0) Raise(count ? errorNegativeSubscript : errorEmptyArray);
    } else if (!isFirst) {
        Raise(errorMissingSubscript);
    }
    Take(']');
    return {EKvType_Array, uint32_t(count)};
}

// ()   (void)   (int a, char b[], long c = 5)
TDerivation CCompiler::ParseParameterList() {
    NextToken();
    TDerivation list{EKvType_Function};
    if (Peek() != ')')
        while (ParseParameter(list) && Accept(',')) {
        }
    Take(')');
    return list;
}

// False for "void", which ends the list.
bool CCompiler::ParseParameter(TDerivation& list) {
    if (Peek() == tokenEllipsis) Raise(errorNotSupported, "var-arg list");
    TDeclarator parameter = ParseDeclarator(ParseDeclSpecifiers());
    RequireComplete(*parameter.type);
    switch (kindOf(*parameter.type)) {
    case EKvType_Void: return false;
    case EKvType_Function: Raise(errorFunctionPointer);
    case EKvType_Array: parameter.type = PointerType(EKvType_Pointer, *elementOf(*parameter.type)); break;
    default:
        if (lacksSize(*parameter.type)) Raise(errorUnknownSize, parameter.name.utf8()); // BASIC's are passed whole
    }
    const auto isNamesake = [&](const TParameter& other) { return other.name.view() == parameter.name.view(); };
    if (parameter.name && std::ranges::any_of(list.parameters, isNamesake))
        RaiseAt(parameter.pos, errorAlreadyDefined, parameter.name.utf8());
    list.parameters.push_back({std::move(parameter.name), parameter.type, parameter.pos});

    if (Accept('=')) {
        list.defaults.push_back(ParseConstExpression());
        WarnOfCut(*list.parameters.back().type, TextSizeOf(ValueOf(list.defaults.back())));
    } else if (!list.defaults.empty()) {
        Raise(errorMissingDefault, list.parameters.size());
    }
    return true;
}

// In a cast or behind sizeof.
Type CCompiler::ParseTypeName() { return ParseDeclarator(ParseDeclSpecifiers(), false).type; }

bool CCompiler::IsTypeNameAhead(size_t ahead) {
    const TToken& token = GetToken(ahead);
    return token.code == tokenIdentifier ? bool(FindType(token)) : BeginsType(token.code);
}

}
