#include "bevo/compiler.h"
#include "interfaces/mofa.h"

void CBasicCompiler::OpenGlobalScope() {}
void CBasicCompiler::CloseGlobalScope() {}

void CBasicCompiler::ParseGlobalScope() {
    for (Token token = PeekToken(); token.kind != tokenEnd; token = PeekToken()) {
        if (phase == Phase::condition || phase == Phase::source)
            RaiseErrorAt(token, 1023, "Unexpected at global scope");
        lastToken = {};
        if (token.kind == keywordInclude || token.kind == keywordIncludePp) {
            position = token.position;
            ParseInclude();
        } else {
            NextToken();
        }
    }
}

void CBasicCompiler::ParsePage(std::string_view) { ParseGlobalScope(); }
void CBasicCompiler::WriteObjectTables() {}
uint32_t CBasicCompiler::CodeSize() { return 0; }
