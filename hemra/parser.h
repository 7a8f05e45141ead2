#pragma once
// The parser of pages. It joins their blocks of code, and has the browser's BASIC or C parser read them.

#include "common/kpp/face/parser_impl.h"
#include "hemra/lexer.h"

namespace hemra {

class CParser final : public com::Object<IKvParserImpl> {
public:
    HRESULT get_Language(EKvLang* result) override;
    HRESULT Parse(EKvParse kind, BSTR path, const char* text, ULONG_PTR length) override;

    HRESULT get_QuickInfo(IKvQuickInfo** result) override { return returnObject(answers_.quickInfo.get(), result); }
    HRESULT get_ArgumentTip(IKvArgumentTip** result) override { return returnObject(answers_.tip.get(), result); }
    HRESULT get_AutoComplete(IKvAutoComplete** result) override { return returnObject(answers_.list.get(), result); }
    HRESULT get_Snippet(IKvSnippet** result) override { return returnObject(answers_.snippet.get(), result); }

private:
    const kpp::TToken* NextMarker(CLexer& page) const;
    void CollectDelimiters(CLexer& page);
    std::string JoinCodeBlocks(CLexer& page);
    void ParseEmbedded(EKvParse kind, BSTR path, std::string_view code);
    void TakeAnswers(IKvParser& embedded);

    bool isMarkerInCode_ = false;
    struct {
        Ref<IKvQuickInfo> quickInfo;
        Ref<IKvArgumentTip> tip;
        Ref<IKvAutoComplete> list;
        Ref<IKvSnippet> snippet;
    } answers_;
};

}
