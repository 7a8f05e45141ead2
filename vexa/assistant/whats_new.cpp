#include "vexa/assistant/whats_new.h"

#include "common/look/qt_text.h"
#include "system/files.h"
#include "vexa/core/version.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFile>
#include <QPushButton>
#include <QScreen>
#include <QTextBrowser>

namespace vexa {
namespace {

QString releaseNotes() {
    QFile file(toQt(files::programFolder() + "../whatsnew.html"));
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

class CWhatsNewDlg : public QDialog {
public:
    CWhatsNewDlg();
};

CWhatsNewDlg::CWhatsNewDlg() : QDialog(&app().frame()) {
    setWindowTitle("What's New");
    auto* page = new QTextBrowser;
    page->setAccessibleName("Release notes");
    page->setOpenLinks(false);
    page->setFrameShape(QFrame::NoFrame);
    page->viewport()->setBackgroundRole(QPalette::Window);
    page->document()->setDocumentMargin(10);
    // Rich text draws no line under a heading, but it does draw a rule.
    page->document()->setDefaultStyleSheet(
        "h3 { margin-top: 16px; margin-bottom: 0 } p { margin-top: 0; margin-bottom: 0 }");
    page->setHtml(releaseNotes().replace("</h3>", "</h3><hr style=\"background-color:silver\">", Qt::CaseInsensitive));

    auto* buttons = new QDialogButtonBox;
    buttons->addButton("Close", QDialogButtonBox::AcceptRole)->setDefault(true);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    auto* column = new QVBoxLayout(this);
    column->addWidget(page);
    column->addWidget(buttons);
    const int line = fontMetrics().height();
    resize(QSize(46 * line, 39 * line).boundedTo(screen()->availableSize() * 0.9));
}

void ShowWhatsNewOnce() {
    if (app().preferences.storedVersion != ownVersion) app().commands.post(Command::whatsNew);
}

}

WhatsNew::WhatsNew() {
    app().commands.on(Command::whatsNew, [] { CWhatsNewDlg().exec(); });
    app().started.listen(listening_, ShowWhatsNewOnce);
}

}
