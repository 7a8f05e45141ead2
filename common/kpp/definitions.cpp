// "#define" and "#undef". Their words come from the scanner, so that no macro is expanded in them.

#include "common/kpp/preprocessor.h"

namespace kpp {

// #define MAX(a, b) ((a) > (b) ? (a) : (b))
bool CPreProcessor::DefineDirective() {
    macros.NextToken();
    const TToken* name = TakeOperand(macros.scanner, tokenIdentifier);
    if (!name) return false;
    CMacro& macro = macros.CreateMacro(name->text);
    macro.definedIn = name->pos.file;

    const char* const behindName = name->end();
    CDirectiveLine line(macros.scanner, *name);
    macro.isFunctionLike = macrosHaveParameters && line.GetToken().code == '(' && line.GetToken().start() == behindName;
    TParameterTable parameters;
    if (macro.isFunctionLike && !ReadParameters(macro, line, parameters)) return false;
    return ReadBody(macro, line, parameters);
}

// (a, b)
bool CPreProcessor::ReadParameters(CMacro& macro, CDirectiveLine& line, TParameterTable& parameters) {
    if (line.GetToken(1).code == ')') {
        line.NextToken();
    } else {
        do {
            line.NextToken();
            const TToken* name = TakeOperand(line, tokenIdentifier);
            if (!name) return false;
            if (parameters.Find(name->text)) return Fail(*name, errorParameterTwice, "%s", name->text.GetView());
            parameters.Set(name->text, int(macro.parameters.size()));
            macro.parameters.push_back(name->text);
        } while (line.GetToken().code == ',');
    }
    return TakeOperand(line, ')');
}

bool CPreProcessor::ReadBody(CMacro& macro, CDirectiveLine& line, const TParameterTable& parameters) {
    for (; line.GetToken().code != tokenEnd; line.NextToken())
        if (!AddMacroBodyToken(macro, line.GetToken(), parameters)) return false;
    const TToken& last = line.GetCurrentToken();
    if (last.code == tokenStringize) return Fail(last, errorStringize);
    if (last.code == tokenConcatenate) return Fail(last, errorConcatenate);
    return true;
}

bool CPreProcessor::AddMacroBodyToken(CMacro& macro, const TToken& token, const TParameterTable& parameters) {
    if (token.code == tokenFailure) return Fail(token);
    const auto* parameter = token.code == tokenIdentifier ? parameters.Find(token.text) : nullptr;
    const int previous = macro.body.IsEmpty() ? tokenEnd : macro.body.GetTail()->value.code;
    if (previous == tokenStringize && !parameter) return Fail(token, errorStringize);
    if (token.code == tokenConcatenate && (previous == tokenEnd || previous == tokenConcatenate))
        return Fail(token, errorConcatenate);

    TToken& stored = AppendCopy(macro.body, token);
    if (parameter) {
        stored.code = tokenArgument;
        stored.integer = parameter->value;
    }
    return true;
}

bool CPreProcessor::UndefDirective() {
    macros.NextToken();
    const TToken* name = TakeOperand(macros.scanner, tokenIdentifier);
    if (!name) return false;
    macros.RemoveMacro(name->text);
    macros.NoteOpenName(name->text);
    return true;
}

}
