#include "bevo/compiler.h"

// A page becomes a file of the device in which "~" and a code address stand before each stretch of text that code leads
// up to. The device runs the code there; it ends by telling where the text goes on.

void CBasicCompiler::ParsePage(std::string_view procedureName) {
    program.functions.push_back(std::make_unique<NORMAL_FUNCTION>(FUNCTION::page, std::string(procedureName)));
    NORMAL_FUNCTION& page = *program.functions.back();
    page.flags = MOFA_FUN_HTML;
    page.address = &emitter.NewCodeAddress({.kind = AddressTag::entry, .name = page.name});

    lastToken = {};
    position = PeekToken().position;
    program.current = &page;
    OpenScope(keywordSub);
    emitter.DefineLabel(*page.address);
    emitter.isCodePending = false;
    pageCodeStart = CodeSize();

    ParseStatements();
    const Token end = PeekToken();
    if (end.kind != tokenEnd) RaiseErrorAt(end, 1006, "invalid expression (unexpected '%s')", end.text);
    FinishHtml();
    CloseScope();
}

// Code behind the last text.
void CBasicCompiler::FinishHtml() {
    if (!hasPageCode()) return;
    EmitMarker();
    EndPageCode("!finalgotohtml", emitter.size(MOFA_SECTION_FILE_DATA));
}

bool CBasicCompiler::hasPageCode() const { return CodeSize() != pageCodeStart || emitter.isCodePending; }

void CBasicCompiler::ParseHtmlBlock() {
    const Token text = NextToken();
    const bool hasCode = hasPageCode();
    if (hasCode) EmitMarker();
    const uint32_t textStart = emitter.size(MOFA_SECTION_FILE_DATA);
    emitter.SelectSection(MOFA_SECTION_FILE_DATA);
    emitter.EmitText(text.text);
    emitter.SelectSection(MOFA_SECTION_CODE);
    if (hasCode) EndPageCode(PeekToken().kind == tokenEnd ? "!finalgotohtml" : "!gotohtml", textStart);
}

// "~0000": the linker writes the address of the code in hexadecimal.
void CBasicCompiler::EmitMarker() {
    ADDRESS& start = code.NewCodeAddress("!html_code");
    start.value = pageCodeStart;
    start.flags |= MOFA_ADDR_DEFINED;
    emitter.SelectSection(MOFA_SECTION_FILE_DATA);
    emitter.EmitByte('~');
    emitter.AddReference(start.references);
    emitter.EmitText(std::string(size_t(emitter.widths.code) * 2, '0'));
    emitter.SelectSection(MOFA_SECTION_CODE);
}

void CBasicCompiler::EndPageCode(std::string_view routine, uint32_t textStart) {
    const std::vector<Variable*>& parameters = code.FindSyscall(routine).parameters;
    const DATA_TYPE* place = parameters.empty() ? nullptr : parameters[0]->type;
    if (place && place->size < sizeof textStart && textStart >> 8 * place->size)
        RaiseError(1007, "the page is too long: no code can follow its first %d bytes", 1 << 8 * place->size);
    code.CallIntrinsic(routine, {code.IntegerConstant(textStart)});
    emitter.EmitByte(pcode::RET);
    pageCodeStart = CodeSize();
    emitter.isCodePending = false;
}
