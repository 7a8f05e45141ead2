#pragma once

#include <QFont>

namespace vexa {

// Where the family is not installed, one of equal widths that comes with the IDE.
QFont fixedFont(const QString& family, int points);

QFont editorFont(); // as the preferences have it

}
