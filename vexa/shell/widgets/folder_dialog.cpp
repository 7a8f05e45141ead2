#include "vexa/shell/widgets/folder_dialog.h"

#include <QFileDialog>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QToolButton>

namespace vexa {

void BrowseFolderIntoEdit(QLineEdit& field, const QString& title) {
    const QString folder = QFileDialog::getExistingDirectory(field.window(), title, field.text());
    if (!folder.isEmpty()) field.setText(folder);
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
