// A page becomes a file of the device and one function. In the file, "~" and a code address stand before each stretch
// of text that code leads up to. The device runs the code there; it ends by telling where the text goes on.
//
//   <b><? f(); ?></b>    file: <b>~0000</b>    code at 0000: f(); !finalgotohtml(8); return;

#include "cevo/compiler.h"
#include "interfaces/mofa.h"
#include "system/path.h"

namespace cevo {

void CCompiler::CompilePage(std::string_view path) {
    BeginBody(BeginHtmlPage(path));
    EmitLineInfo();
    ParseHtmlPage();
    EndBody();
}

Function CCompiler::BeginHtmlPage(std::string_view path) {
    const auto type = FunctionType(*SimpleType(EKvType_Void), {}, EKvCallConv_Pcall).as<IKvFunctionType>();
    const Bstr name = text::format("_html_%s", path::fileNameOf(path));
    const Function page = call(*functions_, &IKvFunctionMgr::CreateFunction, name.get(), type.get());
    AddDeclaration(EKvDecl_Definition, *page, GetToken().pos);
    addFlags(*page, EKvFuncFlags_Html);
    addFlags(*addressOf(*page), MOFA_ADDR_PUBLIC);
    return page;
}

// The first token is a text, if only an empty one.
void CCompiler::ParseHtmlPage() {
    while (Peek() != kpp::tokenEnd) {
        if (Peek() == kc::tokenPageText)
            ParseHtmlText();
        else
            ParseStatement();
    }
    EndPageCode(true);
}

void CCompiler::ParseHtmlText() {
    const bool isInNoStatement = scopes_.size() == 2;
    EndPageCode(isInNoStatement && Peek(1) == kpp::tokenEnd);
    for (const char character : Take(kc::tokenPageText).text) {
        if (character == '~') // the device would take it for a marker
            pageText_ += "&#126;";
        else
            pageText_ += character;
    }
    MarkPageCodeStart();
}

// The device comes here from the text, whatever the code before it does.
void CCompiler::MarkPageCodeStart() {
    textBlock_ = CurrentBlock();
    textPosition_ = LastTacOf(*textBlock_);
    check(textBlock_->put_IsReachable(VARIANT_TRUE));
    NoteEntryPoint();
}

// The code since the last text, if there is any, gets its marker and its end.
void CCompiler::EndPageCode(bool isLast) {
    if (!textBlock_ || (CurrentBlock() == textBlock_ && LastTacOf(*textBlock_) == textPosition_)) return;
    EmitLineInfo();
    const Ref<IKvLabel> label = CreateLabel(text::format("html_code_%d", markerCount_++));
    const Block start = com::get(*label, &IKvLabel::get_BasicBlock);
    addFlags(*addressOf(*start), LONG(EKvAddressFlag_IsSet) | MOFA_ADDR_DEFINED);
    check(start->put_IsReachable(VARIANT_TRUE));
    check(generator_->CreateHtmlLabelAddressTac(textBlock_.get(), textPosition_, label.get()));

    pageText_ += '~';
    check(addressOf(*start)->CreateFixup(EKvFixup_Html, pageText_.size(), nullptr));
    pageText_.append(size_t(options_.codeBits / 4), '0');

    EmitGotoHtml(isLast);
    check(generator_->CreateReturnTac(nullptr, nullptr));
}

void CCompiler::EmitGotoHtml(bool isLast) {
    const EKvStdFunc routine = isLast ? EKvStdFunc_finalgotohtml : EKvStdFunc_gotohtml;
    const Ref<IKvVariableList> parameters = com::get(*StdFunction(routine), &IKvFunction::get_ArgumentList);
    const uint64_t place = pageText_.size();
    if (const Variable parameter = com::get(*parameters, &IKvVariableList::get_Head))
        if (const uint32_t size = sizeOf(*typeOf(*parameter)); size < sizeof place && place >> 8 * size) RaiseTooBig();
    CheckHResult(generator_->CreateStdCallTac(routine, nullptr, ValueOf(IntegerConstant(int64_t(place))).get(), nullptr,
                                              nullptr, nullptr));
}

}
