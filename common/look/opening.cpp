#include "common/look/opening.h"

#include "system/process.h"

#include <QDesktopServices>

namespace look {

bool openOutside(const QUrl& address) {
    process::keepFilesToOneself();
    return QDesktopServices::openUrl(address);
}

}
