#pragma once
// The view of a source or a page in any of the four languages, with the marks of the user, the code browser and the
// debugger.

#include "vexa/editor/views/line_marks.h"
#include "vexa/editor/views/parse_marks.h"
#include "vexa/editor/views/view_base.h"

namespace vexa {

class CSourceView : public CSourceViewBase {
public:
    CSourceView(CVexaDocument& document, IPlixSourceItem& item, const LanguageDefinition& language);

    LineMarks& lineMarks() { return lineMarks_; }
    ParseMarks& parseMarks() { return parseMarks_; }

    void ApplySettings() override;
    void MarkJumpLine(int line);
    void ClearJumpMarker();
    void markExecutionPoint();

private:
    Menu contextMenu() const override;
    void addCommands();
    std::function<std::optional<uint32_t>()> addressOfCaretLine() const;

    IPlixSourceItem& item_;
    LineMarks lineMarks_;
    ParseMarks parseMarks_;
};

}
