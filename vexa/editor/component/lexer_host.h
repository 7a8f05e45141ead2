#pragma once
// Colours an editor's text with a lexer of the plug-in, whenever the component asks for it. Without the plug-in the
// text stays black.

#include "interfaces/colra.h"
#include "vexa/editor/component/scintilla_ctrl.h"

#include <span>

namespace vexa {

class LexerHost final : public QObject, private IDocument {
public:
    LexerHost(CScintillaCtrl& editor, std::string_view lexerName);
    ~LexerHost() override;

    void setKeywords(std::span<const std::string> lists);
    void styleUpTo(int position); // and to the end of its line

private:
    void SetErrorStatus(int status) override;
    int Length() const override;
    void GetCharRange(char* buffer, int position, int length) const override;
    int StyleAt(int position) const override;
    int LineFromPosition(int position) const override;
    int LineStart(int line) const override;
    int GetLevel(int line) const override;
    void SetLevel(int line, int level) override;
    int GetLineState(int line) const override;
    void SetLineState(int line, int state) override;
    void StartStyling(int position) override;
    void SetStyles(int length, const char* styles) override;

    CScintillaCtrl& editor_;
    ILexer* const lexer_; // may be null
};

}
