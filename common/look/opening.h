#pragma once

#include <QUrl>

namespace look {

// Shows a page, a file or a folder in the program that the user has for it, which may outlive this one. False when
// there is none.
bool openOutside(const QUrl& address);

}
