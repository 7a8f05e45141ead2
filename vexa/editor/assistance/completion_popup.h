#pragma once
// Shows a completion list below its word. The focus stays with the editor, which hands it the keys.

#include "vexa/editor/assistance/completion_list.h"
#include "vexa/editor/tips/hover_tip.h"

#include <QListView>

namespace vexa {

class CVexaAutoCompleteCtrl : public QListView {
public:
    using Choose = std::function<void(const CompletionEntry&)>;
    CVexaAutoCompleteCtrl(QWidget* owner, const LanguageDefinition& language, Choose choose);

    // `word` is the place on the screen where it begins, one line high.
    void open(CompletionList list, std::string_view prefix, const QRect& word, bool isAskedFor);
    void filter(std::string_view prefix);
    void dismiss();

    bool PreTranslateKey(const QKeyEvent& event); // true when the editor shall not get it
    void scrollBy(QWheelEvent& event) { wheelEvent(&event); }

private:
    class Rows;
    class RowPainter;

    void narrowTo(std::string_view prefix);
    void fit();
    int widestRow() const;
    bool isTypedOut() const;
    bool moveSelection(int rows);
    bool chooseSelected();
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;

    const LanguageDefinition& language_;
    const Choose choose_;
    Rows* const rows_;
    std::string prefix_;
    QRect word_;
    bool isAskedFor_ = false;
    CHoverTip description_;
};

}
