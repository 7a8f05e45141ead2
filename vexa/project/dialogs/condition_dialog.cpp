#include "vexa/project/dialogs/condition_dialog.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QBoxLayout>
#include <QFocusEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QRegularExpression>

namespace vexa {

namespace {

constexpr int valuesRole = Qt::UserRole;

// Qt's own field drops its selection when a list is clicked, and a word from there could never replace it.
class ConditionField : public QLineEdit {
public:
    using QLineEdit::QLineEdit;

private:
    void focusOutEvent(QFocusEvent*) override {
        QFocusEvent keepingSelection(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
        QLineEdit::focusOutEvent(&keepingSelection);
    }
};

// "DEBUG = 1 And Not REMOTE". The build takes "DEBUG And" for one that never holds, and leaves the file out in silence.
bool isCondition(const QString& text) {
    static const QRegularExpression form = [] {
        const QString word = "(?!(?:and|or|xor|not|mod|shl|shr)\\b)[a-z_][\\w.]*",
                      operand = "\\s*(?:(?:not\\b|[-+])\\s*)*(?:" + word + "|\\d+|&h[0-9a-f]+|&b[01]+|`[^`]+`)\\s*",
                      operation = "(?:<>|<=|>=|[-+*/=<>]|(?:and|or|xor|mod|shl|shr)\\b)";
        return QRegularExpression(
            QRegularExpression::anchoredPattern(operand + "(?:" + operation + operand + ")*(?:'.*)?"),
            QRegularExpression::CaseInsensitiveOption);
    }();
    return form.match(text).hasMatch();
}

}

CFileConditionDlg::CFileConditionDlg(std::string_view fileName, std::string_view condition,
                                     const CPlatformDesc& platform)
    : ProjectDialog("File Condition"), condition_(new ConditionField(toQt(condition))), names_(newList("Names", 36)),
      operators_(newList("Operators", 9)), values_(newList("Values", 20)) {
    setHelpTopic(this, HelpTopic::condition);
    auto* name = new QLineEdit(toQt(fileName));
    name->setReadOnly(true);
    showAsReadOnly(*name);
    add("Filename:", name);
    add("Condition (leave empty to ALWAYS include this file)", condition_);
    condition_->selectAll();
    firstFocus = condition_;

    auto* lists = new QWidget;
    auto* row = new QHBoxLayout(lists);
    row->setContentsMargins({});
    for (QListWidget* list : {names_, operators_, values_})
        row->addWidget(list);
    lists->setFocusProxy(names_);
    add("Available platform definitions:", lists);

    operators_->addItems({"=", "<", ">", "<>", "AND", "OR"});
    addName({.name = "DEBUG", .description = {}, .value = {}, .options = {{"1", {}}, {"0", {}}}});
    for (const auto* group : {&platform.definitions, &platform.readOnlyDefinitions})
        for (const CPlatformDefine& definition : *group)
            addName(definition);
    connect(names_, &QListWidget::itemSelectionChanged, this, [this] {
        values_->clear();
        for (const QListWidgetItem* selected : names_->selectedItems())
            values_->addItems(selected->data(valuesRole).toStringList());
    });
}

QListWidget* CFileConditionDlg::newList(const QString& name, int width) {
    auto* list = new QListWidget;
    list->setAccessibleName(name);
    list->setSortingEnabled(true);
    list->setFixedSize(letters(width), fontMetrics().height() * 10);
    connect(list, &QListWidget::itemDoubleClicked, this, [this](QListWidgetItem* item) { insertWord(item->text()); });
    return list;
}

void CFileConditionDlg::addName(const CPlatformDefine& definition) {
    QStringList values;
    for (const CPlatformDefineOption& option : definition.options)
        values << toQt(option.value);
    auto* item = new QListWidgetItem(toQt(definition.name));
    item->setData(valuesRole, values);
    names_->addItem(item);
}

// In place of the selection, with blanks where it would touch other text.
void CFileConditionDlg::insertWord(QString word) {
    const QString text = condition_->text();
    const int start = condition_->hasSelectedText() ? condition_->selectionStart() : condition_->cursorPosition();
    const int end = start + condition_->selectionLength();
    if (start > 0 && !text[start - 1].isSpace()) word.prepend(' ');
    if (end < text.size() && !text[end].isSpace()) word.append(' ');
    condition_->insert(word);
    condition_->setFocus();
}

std::string CFileConditionDlg::condition() const { return fromQt(condition_->text().trimmed()); }

bool CFileConditionDlg::takeInput() {
    if (condition().empty() || isCondition(condition_->text())) return true;
    app().user.tellUnder("File Condition", text::format("'%s' is not a valid condition.", condition()));
    return refuse(condition_);
}

}
