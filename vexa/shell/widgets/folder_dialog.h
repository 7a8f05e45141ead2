#pragma once

#include <functional>

class QLineEdit;
class QString;
class QWidget;

namespace vexa {

// Starts at the folder that the field names, and puts the chosen one there.
void BrowseFolderIntoEdit(QLineEdit& field, const QString& title);

// The field, and beside it a button "..." that calls `browse`.
QWidget* withBrowseButton(QLineEdit* field, std::function<void()> browse);

}
