#include "vexa/panes/page_setup/page_setup_dialog.h"

#include "common/look/link.h"
#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/colours.h"
#include "vexa/shell/widgets/stored_font.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QFontDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QSpinBox>

namespace vexa {

namespace {

constexpr const char* specifiers = "%l=left align\t%c=center align\t%r=right align\n\n"
                                   "%p=page\t%f=file name\t%F=file path\n\n"
                                   "%h = 24-hour\t%H = 12-hour\t%t = a or p (am/pm)\n"
                                   "%m = minute\t%s = second\n"
                                   "%Y = year\t%M = month\t%D = day\n"
                                   "%N = month name\t%W = day of week";

// As a table: Qt's tab stops would put the columns anywhere.
void showSpecifiers(QWidget* dialog) {
    const QString cell = "<td style='white-space:pre; padding-right:16px'>";
    const QString rows = QString(specifiers).replace('\t', cell).replace('\n', "<tr>" + cell);
    QMessageBox(QMessageBox::Information, dialog->windowTitle(), "<table><tr>" + cell + rows + "</table>",
                QMessageBox::Ok, dialog)
        .exec();
}

QLabel* newCaption(const QString& name, QWidget& field) {
    auto* caption = new QLabel(name);
    caption->setBuddy(&field);
    field.setAccessibleName(name);
    return caption;
}

QPushButton* newColourButton(const QString& name, uint32_t& colour) {
    auto* button = new QPushButton;
    button->setAutoDefault(false);
    button->setToolTip("Color");
    button->setAccessibleName(name + " color");
    button->setIcon(swatch(toQColor(colour)));
    QObject::connect(button, &QPushButton::clicked, [=, &colour] {
        const QColor chosen = QColorDialog::getColor(toQColor(colour), button);
        if (!chosen.isValid()) return;
        colour = toStoredColour(chosen);
        button->setIcon(swatch(chosen));
    });
    return button;
}

}

CPageSetupDlg::CPageSetupDlg(const PageSetup& setup) : FormDialog("Page Setup"), setup_(setup) {
    add(newMargins());

    auto* lines = new QGroupBox("Header && Footer");
    add(lines);
    auto* grid = new QGridLayout(lines);
    addLine(*grid, "Header", setup_.header);
    addLine(*grid, "Footer", setup_.footer);
    auto* link = new look::Link("Learn about format specifiers...");
    connect(link, &look::Link::clicked, [this] { showSpecifiers(this); });
    grid->addWidget(link, grid->rowCount(), 1, 1, 3, Qt::AlignLeft);
}

QWidget* CPageSetupDlg::newMargins() {
    auto* group = new QGroupBox("Margins (millimeters)");
    auto* row = new QHBoxLayout(group);
    int32_t* margin = setup_.margins.data();
    for (const char* name : {"Left", "Top", "Right", "Bottom"}) {
        auto* field = new QSpinBox;
        field->setLocale(QLocale::c());
        field->setRange(0, 999);
        field->setValue(*margin);
        connect(field, &QSpinBox::valueChanged, [margin = margin++](int value) { *margin = value; });
        row->addWidget(newCaption(name, *field));
        row->addWidget(field, 1);
    }
    return group;
}

void CPageSetupDlg::addLine(QGridLayout& grid, const QString& name, PageSetup::Line& line) {
    auto* format = new QLineEdit(toQt(line.format));
    connect(format, &QLineEdit::textChanged, [&line](const QString& text) { line.format = fromQt(text); });
    auto* font = new QPushButton("Font...");
    font->setAutoDefault(false);
    font->setAccessibleName(name + " font");
    connect(font, &QPushButton::clicked, [this, &line] {
        bool isChosen = false;
        const QFont chosen = QFontDialog::getFont(&isChosen, toQFont(line.font), this);
        if (isChosen) line.font = toStoredFont(chosen);
    });
    auto* outline = new QCheckBox("Outline " + name.toLower());
    outline->setChecked(line.isOutlined);
    connect(outline, &QCheckBox::toggled, [&line](bool isOn) { line.isOutlined = isOn; });

    const int row = grid.rowCount();
    grid.addWidget(newCaption(name, *format), row, 0);
    grid.addWidget(format, row, 1);
    grid.addWidget(font, row, 2);
    grid.addWidget(newColourButton(name, line.colour), row, 3);
    grid.addWidget(outline, row + 1, 1);
}

void runPageSetup() {
    CPageSetupDlg dialog(app().preferences.pageSetup);
    if (dialog.exec() == QDialog::Accepted) app().preferences.pageSetup = dialog.setup();
}

}
