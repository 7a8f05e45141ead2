#pragma once

#include "vexa/core/page_setup.h"

#include <QFont>

namespace vexa {

QFont toQFont(const StoredFont& stored);
StoredFont toStoredFont(const QFont& font);

}
