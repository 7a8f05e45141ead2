#include "vexa/project/dialogs/definitions_dialog.h"

#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"
#include "vexa/shell/widgets/balloon_tip.h"

#include <QComboBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QTreeWidget>

namespace vexa {

namespace {

enum Column { nameColumn, valueColumn };

QString describe(const std::string& description, const std::string& otherwise) {
    return toQt(description.empty() ? otherwise : description);
}

class CCustomDefineDlg : public ProjectDialog {
public:
    explicit CCustomDefineDlg(const QString& name = {}, const QString& value = {}, bool atValue = false)
        : ProjectDialog("Custom definition"), name_(new QLineEdit(name)), value_(new QLineEdit(value)) {
        add("Definition:", name_);
        add("Value:", value_);
        if (name.isEmpty()) okButton().setText("Add");
        QLineEdit* first = atValue ? value_ : name_;
        first->selectAll();
        firstFocus = first;
    }
    QString name() const { return name_->text(); }
    QString value() const { return value_->text(); }

private:
    bool takeInput() override {
        if (name().isEmpty()) return complain("Define name must not be empty", name_);
        if (name().contains(QRegularExpression("[\\s\"'=]")))
            return complain("Define name must not contain spaces, quotes or '='", name_);
        if (value().contains(QRegularExpression("[ \t\r\n]")))
            return complain("Define value must not contain any spaces", value_);
        return true;
    }
    static bool complain(const char* message, QWidget* field) {
        app().user.tellUnder("Custom define", message);
        return refuse(field);
    }

    QLineEdit *const name_, *const value_;
};

class CEditPlatformDefineDlg : public ProjectDialog {
public:
    CEditPlatformDefineDlg(const CPlatformDefine& definition, const CPlatformDefineOption* current)
        : ProjectDialog("Customize Platform Setting"), definition_(definition) {
        for (const CPlatformDefineOption& option : definition.options)
            options_->addItem(describe(option.description, option.value));
        options_->setCurrentIndex(current ? int(current - definition.options.data()) : -1);
        add(describe(definition.description, definition.name).replace("&", "&&"), options_);
        findChild<QLabel*>()->setTextFormat(Qt::PlainText);
    }
    const CPlatformDefineOption* chosen() const {
        return options_->currentIndex() < 0 ? nullptr : &definition_.options[size_t(options_->currentIndex())];
    }

private:
    const CPlatformDefine& definition_;
    QComboBox* const options_ = new QComboBox;
};

// For the keyboard, the space bar does what a double click does: Enter belongs to the dialog.
class DefinitionList : public QTreeWidget {
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Space || !currentItem()) return QTreeWidget::keyPressEvent(event);
        Q_EMIT itemDoubleClicked(currentItem(), valueColumn);
    }
};

QLabel* captionWithBalloon(const QString& caption, const QString& explanation) {
    auto* label = new QLabel(withLink(caption, "?", ":"));
    CToolTipHelper::AddBalloonTip(label, caption, explanation);
    return label;
}

}

CPlatformDefinesDlg::CPlatformDefinesDlg(const CPlatformDesc& platform, std::string_view definitions)
    : ProjectDialog("Customize Project"), platform_(platform), platformList_(newList()), customList_(newList()),
      summary_(new QPlainTextEdit) {
    setHelpTopic(this, HelpTopic::definitions);
    addControls();

    ParsedDefinitions parsed = ParseDefinitions(definitions, platform);
    parsed.addDefaults(platform);
    values_ = parsed.platform;
    headers_ = parsed.headers;
    for (const CPlatformDefine& definition : platform.definitions)
        new QTreeWidgetItem(platformList_, {describe(definition.description, definition.name)});
    showPlatformValues();
    for (const auto& [name, value] : parsed.custom)
        new QTreeWidgetItem(customList_, {toQt(name), toQt(value)});

    connect(platformList_, &QTreeWidget::itemDoubleClicked, this,
            [this](QTreeWidgetItem* row) { editPlatformValue(*row); });
    connect(customList_, &QTreeWidget::itemDoubleClicked, this,
            [this](QTreeWidgetItem* row, int column) { editCustom(*row, column == valueColumn); });
}

QTreeWidget* CPlatformDefinesDlg::newList() {
    auto* list = new DefinitionList;
    list->setHeaderLabels({"Setting", "Value"});
    list->setRootIsDecorated(false);
    list->setAllColumnsShowFocus(true);
    list->header()->setSectionsMovable(false);
    list->header()->setMinimumSectionSize(letters(24));
    list->header()->setSectionResizeMode(nameColumn, QHeaderView::ResizeToContents);
    list->setFixedHeight(fontMetrics().height() * 9);
    return list;
}

void CPlatformDefinesDlg::addControls() {
    add("Platform Settings:", platformList_);
    platformList_->setMinimumWidth(letters(72));
    platformList_->setEnabled(!platform_.definitions.empty());

    summary_->setAccessibleName("Platform definitions:");
    summary_->setReadOnly(true);
    summary_->setPlaceholderText("This platform has none.");
    summary_->setFixedHeight(fontMetrics().height() * 6);
    showAsReadOnly(*summary_);
    add(captionWithBalloon(
        "Platform definitions",
        "These are modifiable definitions provided by the currently selected platform. Values can be "
        "changed by double-clicking one of the platform settings shown above.\n\nPlatform definitions "
        "are visible throughout your project and can be used within source files and file conditions."));
    add(summary_);

    add(captionWithBalloon(
        "Custom definitions",
        "Definitions set here are visible throughout your project and can be used within source files "
        "and file conditions.\n\nNote that when switching the project's platform, definitions that are "
        "not recognized by the new platform anymore will be displayed as custom definitions."));
    customList_->setAccessibleName("Custom definitions:");
    auto* custom = new QWidget;
    auto* grid = new QGridLayout(custom);
    grid->setContentsMargins({});
    grid->addWidget(customList_, 0, 0, 3, 1);
    grid->addWidget(newButton("Add", [this] { addCustom(); }), 0, 1);
    grid->addWidget(newButton("Remove", [this] { removeCustom(); }), 1, 1);
    add(custom);
}

void CPlatformDefinesDlg::showPlatformValues() {
    int row = 0;
    for (const CPlatformDefine& definition : platform_.definitions) {
        const std::string& value = values_[definition.name];
        const CPlatformDefineOption* option = definition.findOption(value);
        platformList_->topLevelItem(row++)->setText(valueColumn, describe(option ? option->description : "", value));
    }

    const ParsedDefinitions fixed = ParseDefinitions(platform_.defines, platform_);
    QStringList lines;
    for (const Definitions& group : {fixed.platform, fixed.custom, values_})
        for (const auto& [name, value] : group)
            lines << toQt(value.empty() ? name : name + "=" + value);
    summary_->setPlainText(lines.join('\n'));
}

void CPlatformDefinesDlg::editPlatformValue(QTreeWidgetItem& row) {
    const CPlatformDefine& definition = platform_.definitions[size_t(platformList_->indexOfTopLevelItem(&row))];
    CEditPlatformDefineDlg dialog(definition, definition.findOption(values_[definition.name]));
    if (!dialog.run() || !dialog.chosen()) return;
    values_[definition.name] = dialog.chosen()->value;
    showPlatformValues();
}

void CPlatformDefinesDlg::addCustom() {
    if (CCustomDefineDlg dialog; dialog.run()) putCustomRow(dialog.name(), dialog.value());
    customList_->setFocus();
}

void CPlatformDefinesDlg::editCustom(QTreeWidgetItem& row, bool atValue) {
    CCustomDefineDlg dialog(row.text(nameColumn), row.text(valueColumn), atValue);
    if (!dialog.run()) return;
    delete &row;
    putCustomRow(dialog.name(), dialog.value());
}

// In the order of the names. A name has one value, so a row that has it already gives way.
void CPlatformDefinesDlg::putCustomRow(const QString& name, const QString& value) {
    qDeleteAll(customList_->findItems(name, Qt::MatchExactly, nameColumn));
    int place = 0;
    while (place < customList_->topLevelItemCount() && customList_->topLevelItem(place)->text(nameColumn) < name)
        ++place;
    auto* row = new QTreeWidgetItem({name, value});
    customList_->insertTopLevelItem(place, row);
    customList_->setCurrentItem(row);
}

void CPlatformDefinesDlg::removeCustom() {
    QTreeWidgetItem* row = customList_->selectedItems().value(0);
    if (row && app().user.askUnder("Custom definition",
                                   text::format("Remove definition '%s'?", fromQt(row->text(nameColumn))), false))
        delete row;
    customList_->setFocus();
}

std::string CPlatformDefinesDlg::definitions() const {
    Definitions all = values_;
    for (int index = 0; index < customList_->topLevelItemCount(); ++index) {
        const QTreeWidgetItem& row = *customList_->topLevelItem(index);
        all[fromQt(row.text(nameColumn))] = fromQt(row.text(valueColumn));
    }
    return BuildDefinitions(all, headers_);
}

}
