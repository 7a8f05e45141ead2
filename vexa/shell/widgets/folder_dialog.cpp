#include "vexa/shell/widgets/folder_dialog.h"

#include "common/look/qt_text.h"

#include <QFileDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolButton>

namespace vexa {

std::string typedPath(const QLineEdit& field) {
    QString typed = field.text();
    if (typed == "~" || typed.startsWith("~/")) typed.replace(0, 1, QDir::homePath());
    return fromQt(typed);
}

// A folder that is yet to be made stands for the nearest one above it.
static QString existingPartOf(QString folder) {
    while (!folder.isEmpty() && !QFileInfo(folder).isDir())
        folder.truncate(folder.lastIndexOf('/'));
    return folder;
}

void BrowseFolderIntoEdit(QLineEdit& field, const QString& title) {
    const QString folder =
        QFileDialog::getExistingDirectory(field.window(), title, existingPartOf(toQt(typedPath(field))));
    if (folder.isEmpty()) return;
    field.setText(folder);
    field.setFocus(); // on GNOME Enter would press the button again
}

QWidget* withBrowseButton(QLineEdit* field, std::function<void()> browse) {
    auto* button = new QToolButton;
    button->setText("...");
    button->setToolTip("Browse");
    QObject::connect(button, &QToolButton::clicked, std::move(browse));
    auto* both = new QWidget;
    auto* row = new QHBoxLayout(both);
    row->setContentsMargins({});
    row->addWidget(field);
    row->addWidget(button);
    both->setFocusProxy(field);
    return both;
}

}
