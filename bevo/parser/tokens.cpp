#include "bevo/compiler.h"
#include "bevo/source/keywords.h"

const Token& CBasicCompiler::NextToken() {
    const Token& token = preprocessor.GetToken();
    // What ends with an included file is complete, unless the current item or statement began there.
    const SourceText* last = lastToken.position.source;
    const bool leavesFile = last && last != token.position.source;
    if (leavesFile && (last == itemSource || last == position.source))
        printWarning(lastToken.position, 1006, "global declaration is not complete before <eof>");
    lastToken = token;
    return token;
}

const Token& CBasicCompiler::ExpectToken(int kind) {
    const Token& token = NextToken();
    if (token.kind != kind) RaiseErrorAt(token, 1006, "'%s' expected", CKavorBasicTokenInfo::GetTokenName(kind));
    return token;
}

const Token& CBasicCompiler::ExpectName() {
    const Token& token = NextToken();
    if (token.kind != tokenName) RaiseErrorAt(token, 1006, "identifier expected");
    return token;
}

bool CBasicCompiler::AcceptToken(int kind) {
    if (PeekToken().kind != kind) return false;
    NextToken();
    return true;
}
