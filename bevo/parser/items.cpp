#include "bevo/compiler.h"

void CBasicCompiler::ParseGlobalScope() {
    for (bool isPublic = false;;) {
        lastToken = {};
        const Token token = PeekToken();
        position = token.position;
        itemSource = position.source;
        if (token.kind == tokenEnd) return;
        RecordLine();
        if (token.kind == keywordPublic) {
            NextToken();
            isPublic = true;
            continue;
        }
        ParseItem(token, isPublic);
        isPublic = false;
    }
}

void CBasicCompiler::ParseItem(const Token& first, bool isPublic) {
    switch (first.kind) {
    case keywordEnum: return ParseEnum();
    case keywordType: return ParseStruct();
    case keywordConst: return ParseConst();
    case keywordDim: return ParseDim(isPublic);
    case keywordInclude:
    case keywordIncludePp: return ParseInclude();
    case keywordDeclare: return ParseDeclare();
    case keywordFunction:
    case keywordSub: return ParseDefinition(isPublic);
    case keywordObject:
        NextToken();
        ExpectName();
        return;
    case keywordSyscall: return ParseSyscall();
    case keywordEvent: ParseHeading(); return;
    case keywordProperty: return ParseProperty();
    case keywordLibrary: return ParseLibrary();
    case tokenName:
        if (PeekToken(1).kind == ':') return ParseLabelDefinition();
    }
    RaiseErrorAt(first, 1023, "Unexpected at global scope");
}

// Declare x As Byte, Declare Function f() As Byte
void CBasicCompiler::ParseDeclare() {
    const int next = PeekToken(1).kind;
    if (next == tokenName) return ParseDim(false);
    if (next != keywordFunction && next != keywordSub) RaiseError(1006, "invalid declare syntax");
    NextToken();
    ParseHeading();
}
