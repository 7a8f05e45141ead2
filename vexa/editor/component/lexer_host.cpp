#include "vexa/editor/component/lexer_host.h"

#include "system/files.h"

#include <dlfcn.h>

namespace vexa {

using Component = CScintillaCtrl;

static ILexer* createLexer(std::string_view wanted) {
    static void* const plugIn = dlopen((files::programFolder() + "libcolra.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!plugIn) return nullptr;
    const auto count = reinterpret_cast<decltype(&GetLexerCount)>(dlsym(plugIn, "GetLexerCount"));
    const auto nameOf = reinterpret_cast<decltype(&GetLexerName)>(dlsym(plugIn, "GetLexerName"));
    const auto factoryOf = reinterpret_cast<decltype(&GetLexerFactory)>(dlsym(plugIn, "GetLexerFactory"));
    if (!count || !nameOf || !factoryOf) return nullptr;
    for (unsigned index = 0; int(index) < count(); ++index) {
        char name[64] = {};
        nameOf(index, name, sizeof name);
        if (const LexerFactory create = name == wanted ? factoryOf(index) : nullptr) return create();
    }
    return nullptr;
}

LexerHost::LexerHost(CScintillaCtrl& editor, std::string_view lexerName)
    : editor_(editor), lexer_(createLexer(lexerName)) {
    connect(&editor, &Component::SCN_STYLENEEDED, this, &LexerHost::styleUpTo);
}

LexerHost::~LexerHost() {
    if (lexer_) lexer_->Release();
}

void LexerHost::setKeywords(std::span<const std::string> lists) {
    for (size_t index = 0; lexer_ && index < lists.size(); ++index) {
        const int stale = lexer_->WordListSet(int(index), lists[index].c_str());
        if (stale < 0) continue;
        StartStyling(std::min(stale, int(editor_.send(Component::SCI_GETENDSTYLED))));
        editor_.viewport()->update();
    }
}

void LexerHost::styleUpTo(int position) {
    const int styled = int(editor_.send(Component::SCI_GETENDSTYLED));
    if (!lexer_ || styled >= std::min(position, Length())) return;
    const int start = LineStart(LineFromPosition(styled - 1)); // an edit may have split the "\r\n" before it
    const int length = LineStart(LineFromPosition(position - 1) + 1) - start;
    const int styleBefore = start > 0 ? StyleAt(start - 1) : 0;
    lexer_->Lex(start, length, styleBefore, this);
    lexer_->Fold(start, length, styleBefore, this);
}

void LexerHost::SetErrorStatus(int status) { editor_.send(Component::SCI_SETSTATUS, status); }
int LexerHost::Length() const { return editor_.GetLength(); }
int LexerHost::StyleAt(int position) const { return editor_.GetStyleAt(position); }
int LexerHost::LineFromPosition(int position) const { return editor_.LineFromPosition(position); }
int LexerHost::LineStart(int line) const { return editor_.PositionFromLine(line); }
int LexerHost::GetLevel(int line) const { return int(editor_.send(Component::SCI_GETFOLDLEVEL, line)); }
void LexerHost::SetLevel(int line, int level) { editor_.send(Component::SCI_SETFOLDLEVEL, line, level); }
int LexerHost::GetLineState(int line) const { return int(editor_.send(Component::SCI_GETLINESTATE, line)); }
void LexerHost::SetLineState(int line, int state) { editor_.send(Component::SCI_SETLINESTATE, line, state); }
void LexerHost::StartStyling(int position) { editor_.send(Component::SCI_STARTSTYLING, position); }
void LexerHost::SetStyles(int length, const char* styles) { editor_.send(Component::SCI_SETSTYLINGEX, length, styles); }

void LexerHost::GetCharRange(char* buffer, int position, int length) const {
    std::ranges::copy(editor_.GetText({position, position + length}), buffer);
}

}
