#pragma once

#include "vexa/core/page_setup.h"

#include <QFont>

namespace vexa {

// Where the family is not installed, one of equal widths that comes with the IDE.
QFont fixedFont(const QString& family, int points);

QFont editorFont(); // as the preferences have it

QFont fontOf(const StoredFont& stored);

}
