#pragma once

#include <functional>
#include <string>

class QLineEdit;
class QString;
class QWidget;

namespace vexa {

// What the field names; "~/work" counts from the home folder.
std::string typedPath(const QLineEdit& field);

// Starts at the folder that the field names, and puts the chosen one there.
void BrowseFolderIntoEdit(QLineEdit& field, const QString& title);

// The field, and beside it a button "..." that calls `browse`.
QWidget* withBrowseButton(QLineEdit* field, std::function<void()> browse);

}
