#include "vexa/shell/documents/outside_changes.h"

#include "common/look/message_boxes.h"
#include "common/look/qt_text.h"
#include "vexa/shell/application.h"

#include <QBoxLayout>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace vexa {

namespace {

enum Answer { no = QDialog::Rejected, yes, yesToAll, noToAll };

class CReloadModDlg : public QDialog {
public:
    CReloadModDlg(const std::string& path, bool isSingleFile) : QDialog(look::frontWindow()) {
        setWindowTitle("VEXA");
        auto* name = new QLineEdit(toQt(path));
        name->setReadOnly(true);
        name->setAccessibleName("File");
        name->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
        auto* buttons = new QHBoxLayout;
        for (const auto& [text, answer] :
             {std::pair{"&Yes", yes}, {"Yes to &All", yesToAll}, {"&No", no}, {"No to A&ll", noToAll}}) {
            auto* button = new QPushButton(text, this);
            button->setEnabled(!isSingleFile || answer == yes || answer == no);
            if (answer == yes) button->setFocus();
            connect(button, &QPushButton::clicked, this, [this, answer = answer] { done(answer); });
            buttons->addWidget(button);
        }
        auto* column = new QVBoxLayout(this);
        column->setSpacing(12);
        column->addWidget(name);
        column->addWidget(
            new QLabel("It seems that this file has been modified outside of VEXA.\nDo you want to reload it?"));
        column->addLayout(buttons);
    }
};

}

void checkOutsideChanges() {
    // All new times are noted first, so that nothing is asked about twice.
    std::vector<QPointer<CVexaDocument>> changed;
    for (CVexaDocument* document : app().documents.all())
        if (document->noticeOutsideChange()) changed.emplace_back(document);
    const bool hasProjectChanged = app().projects->noticeOutsideChange();

    int answer = no;
    const auto shallReload = [&](const std::string& path, bool isSingleFile) {
        if (answer != yesToAll && answer != noToAll) answer = CReloadModDlg(path, isSingleFile).exec();
        return answer == yes || answer == yesToAll;
    };
    for (const QPointer<CVexaDocument>& document : changed)
        if (document && shallReload(document->path(), false) && document) app().documents.reload(*document);
    if (hasProjectChanged && app().project && shallReload(app().project->path(), true)) app().projects->ReloadProject();
}

}
