// Declarators: a name, and what its pointers, dimensions and parameters make of the specifiers' type.

#include "celko/parser/parser.h"

#include <algorithm>

namespace kc {

bool CParser::ParseTypedDeclarator(const TDeclSpec& specifiers, CDeclarator& declarator, bool isAbstract) {
    return ParseDeclarator(declarator, isAbstract) && declarator.BuildType(specifiers, *typeMgr);
}

// *name[3], (*name)(int). The name may be missing.
bool CParser::ParseDeclarator(CDeclarator& declarator, bool isAbstract) {
    if (!ParsePointerPart(declarator)) return false;
    if (Peek() != '(' || isAbstract || Peek(1) == ')')
        return ParseDeclaredName(declarator) && ParseSuffixes(declarator);

    Take();
    CDeclarator nested;
    if (!declarators_.Enter([&] { return ParseDeclarator(nested, false); }) || !Expect(')') ||
        !ParseSuffixes(declarator))
        return false;
    declarator.MergeNested(std::move(nested));
    return true;
}

// * __basic &
bool CParser::ParsePointerPart(CDeclarator& declarator) {
    while (ParseQualifiers(declarator)) {
        if (Peek() != '*' && Peek() != '&') return true;
        declarator.modifiers.push_back({Peek() == '*' ? EKvType_Pointer : EKvType_Reference});
        Take();
    }
    return false;
}

bool CParser::ParseQualifiers(CDeclarator& declarator) {
    for (;;) {
        if (Accept(keywordBasic)) {
            declarator.isBasic = true;
        } else if (Accept(keywordPcall)) {
            declarator.convention = EKvCallConv_Pcall;
        } else if (Accept(keywordSyscall)) {
            declarator.convention = EKvCallConv_Syscall;
            if (!ParseQualifierNumber(declarator.syscall)) return false;
        } else if (Accept(keywordEvent)) {
            declarator.event = 1; // any number says that it is one
            if (!ParseQualifierNumber(declarator.event)) return false;
        } else {
            return true;
        }
    }
}

// (BASE + 2, "library" +), or nothing
bool CParser::ParseQualifierNumber(std::optional<LONG>& number) {
    if (!Accept('(')) return true;
    if (const std::optional<int64_t> given = ParseConstantInteger()) number = LONG(*given);
    return SkipToClosingParen() && Accept(')');
}

// name, object::name, or nothing
bool CParser::ParseDeclaredName(CDeclarator& declarator) {
    if (Peek() != tokenIdentifier) return true;
    declarator.name = GetToken();
    Take();
    if (!Accept(tokenScope)) return true;

    declarator.object = DeclareObject(declarator.name, EKvDecl_Declaration);
    declarator.name = GetToken();
    return Expect(tokenIdentifier);
}

// [2][3] is two of three: the last suffix is applied first.
bool CParser::ParseSuffixes(CDeclarator& declarator) {
    std::vector<TModifier>& modifiers = declarator.modifiers;
    const ptrdiff_t pointerCount = std::ssize(modifiers);
    for (;;) {
        if (Accept('[')) {
            const bool followsDimension = !modifiers.empty() && modifiers.back().kind == EKvType_Array;
            if (!ParseArraySuffix(modifiers.emplace_back(TModifier{EKvType_Array}), !followsDimension)) return false;
        } else if (Accept('(')) {
            TModifier& function = modifiers.emplace_back(TModifier{EKvType_Function});
            if (!declarators_.Enter([&] { return ParseParameterList(function.parameters); })) return false;
        } else {
            std::reverse(modifiers.begin() + pointerCount, modifiers.end());
            return true;
        }
    }
}

// 2 * 3]
bool CParser::ParseArraySuffix(TModifier& array, bool mayBeOpen) {
    if (mayBeOpen && Accept(']')) return true;
    hasErrorZero_ = false;
    const std::optional<int64_t> count = ParseConstantInteger();
    if (!count || (*count <= 0 && !hasErrorZero_)) return false;
    array.elementCount = ULONG_PTR(std::max<int64_t>(*count, 0));
    return Expect(']');
}

// int a, char b[] = 0)
bool CParser::ParseParameterList(std::vector<TParameter>& parameters) {
    if (Accept(')')) return true;
    for (bool hasMore = true; hasMore;) {
        TDeclSpec specifiers;
        CDeclarator declarator;
        if (!ParseTypeSpecifiers(specifiers) || !ParseTypedDeclarator(specifiers, declarator)) return false;
        TType& type = declarator.type;
        if (KindOf(type) == EKvType_Void) break;
        UseNamedType(specifiers.type);
        if (KindOf(type) == EKvType_Array)
            type = com::call(*typeMgr, &IKvTypeMgr::GetPointerType, EKvType_Pointer, ElementTypeOf(type).get());

        if (Accept('=')) {
            ParseConstantInteger();
            SkipTo({',', ')', '{'});
        }
        const auto isNamesake = [&](const TParameter& other) { return other.name.text == declarator.name.text; };
        if (declarator.HasName() && std::ranges::any_of(parameters, isNamesake))
            OnError(declarator.name, "'%S' is already defined", declarator.name.text.GetView());
        hasMore = Accept(',');
        GetToken(); // with the comments before it
        parameters.push_back({std::move(declarator.name), std::move(type), comments_.FirstIn(GetConsumedCount())});
    }
    return Expect(')');
}

// unsigned char*, as in a cast
TType CParser::ParseTypeName() {
    TDeclSpec specifiers;
    CDeclarator declarator;
    if (!ParseTypeSpecifiers(specifiers) || !ParseTypedDeclarator(specifiers, declarator, true)) return nullptr;
    UseNamedType(specifiers.type);
    return declarator.type;
}

}
