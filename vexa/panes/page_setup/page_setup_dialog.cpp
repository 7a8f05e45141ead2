#include "vexa/panes/page_setup/page_setup_dialog.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "vexa/shell/application.h"
#include "vexa/shell/widgets/stored_font.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QFontDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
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

// Between 0xBBGGRR and 0xRRGGBB.
uint32_t swapped(uint32_t colour) { return qRgba(qBlue(colour), qGreen(colour), qRed(colour), 0); }

QPushButton* newColourButton(const QString& name, uint32_t& colour) {
    auto* button = new QPushButton;
    button->setAutoDefault(false);
    button->setToolTip("Color");
    button->setAccessibleName(name + " color");
    const auto show = [button, &colour] {
        QPixmap swatch(16, 16);
        swatch.fill(QColor(swapped(colour)));
        button->setIcon(swatch);
    };
    QObject::connect(button, &QPushButton::clicked, [=, &colour] {
        if (const QColor chosen = QColorDialog::getColor(swapped(colour), button); chosen.isValid())
            colour = swapped(chosen.rgb());
        show();
    });
    show();
    return button;
}

}

CPageSetupDlg::CPageSetupDlg(const PageSetup& setup) : QDialog(look::frontWindow()), setup_(setup) {
    setWindowTitle("Page Setup");
    auto* column = new QVBoxLayout(this);
    column->setSpacing(10);
    column->addWidget(newMargins());

    auto* lines = new QGroupBox("Header && Footer");
    column->addWidget(lines);
    auto* grid = new QGridLayout(lines);
    addLine(*grid, "Header", setup_.header);
    addLine(*grid, "Footer", setup_.footer);
    auto* link = new QLabel("<a href='specifiers'>Learn about format specifiers...</a>");
    link->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(link, &QLabel::linkActivated, [] { app().user.tell(specifiers, User::Sign::information); });
    grid->addWidget(link, grid->rowCount(), 1, 1, 3);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(buttons);
}

QWidget* CPageSetupDlg::newMargins() {
    auto* group = new QGroupBox("Margins (millimeters)");
    auto* row = new QHBoxLayout(group);
    int32_t* margin = setup_.margins.data();
    for (const char* name : {"Left", "Top", "Right", "Bottom"}) {
        auto* field = new QSpinBox;
        field->setAccessibleName(name);
        field->setLocale(QLocale::c());
        field->setRange(0, 999);
        field->setValue(*margin);
        connect(field, &QSpinBox::valueChanged, [margin = margin++](int value) { *margin = value; });
        row->addWidget(new QLabel(name));
        row->addWidget(field, 1);
    }
    return group;
}

void CPageSetupDlg::addLine(QGridLayout& grid, const QString& name, PageSetup::Line& line) {
    auto* format = new QLineEdit(toQt(line.format));
    format->setAccessibleName(name);
    connect(format, &QLineEdit::textChanged, [&line](const QString& text) { line.format = fromQt(text); });
    auto* font = new QPushButton("Font...");
    font->setAutoDefault(false);
    connect(font, &QPushButton::clicked, [this, &line] {
        bool isChosen = false;
        const QFont chosen = QFontDialog::getFont(&isChosen, toQFont(line.font), this);
        if (isChosen) line.font = toStoredFont(chosen);
    });
    auto* outline = new QCheckBox("Outline " + name.toLower());
    outline->setChecked(line.isOutlined);
    connect(outline, &QCheckBox::toggled, [&line](bool isOn) { line.isOutlined = isOn; });

    const int row = grid.rowCount();
    grid.addWidget(new QLabel(name), row, 0);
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
