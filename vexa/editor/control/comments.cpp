#include "vexa/editor/control/comments.h"

#include "vexa/editor/control/edit_ctrl_base.h"

namespace vexa {

static bool isC(const CSourceEditCtrlBase& editor) { return codeLanguageOf(editor.language()->kind) == EKvLang_C; }

static std::string_view signOf(const CSourceEditCtrlBase& editor) { return isC(editor) ? "//" : "'"; }

// Whole lines are selected up to the start of the next one, which isn't meant.
static void forSelectedLines(const CSourceEditCtrlBase& editor, const std::function<void(int line)>& change) {
    const TextRange selection = editor.selection();
    const int first = editor.LineFromPosition(selection.start), end = editor.LineFromPosition(selection.end);
    const int last = end > first && selection.end == editor.PositionFromLine(end) ? end - 1 : end;
    for (int line = first; line <= last; ++line)
        change(line);
}

void Comment(CSourceEditCtrlBase& editor) {
    editor.edit([&] {
        if (isC(editor) && editor.hasSelection() && !editor.SelectionSpansLines()) {
            const TextRange selection = editor.selection();
            editor.InsertText(selection.end, "*/");
            editor.InsertText(selection.start, "/*");
            return editor.SetSel(selection.start, selection.end + 4);
        }
        forSelectedLines(editor, [&](int line) {
            if (!editor.isBlank(line)) editor.InsertText(editor.PositionFromLine(line), signOf(editor));
        });
    });
}

void Uncomment(CSourceEditCtrlBase& editor) {
    editor.edit([&] {
        const auto [start, end] = editor.selection();
        const TextRange opening{start, start + 2}, closing{end - 2, end};
        if (isC(editor) && end - start >= 4 && editor.GetText(opening) == "/*" && editor.GetText(closing) == "*/") {
            editor.DeleteRange(closing);
            return editor.DeleteRange(opening);
        }
        forSelectedLines(editor, [&, sign = signOf(editor)](int line) {
            const int first = editor.GetLineIndentPosition(line);
            const TextRange place{first, first + int(sign.size())};
            if (editor.GetText(place) == sign) editor.DeleteRange(place);
        });
    });
}

}
