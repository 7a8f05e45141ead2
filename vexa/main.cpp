#include "common/look/look.h"
#include "vexa/rooms.h"

#include <QApplication>

int main(int count, char** arguments) {
    look::preferX11();
    QApplication qt(count, arguments);
    QApplication::setApplicationName("VEXA");
    const std::vector<std::string> given(arguments + 1, arguments + count);
    vexa::CVEXAApp application(vexa::parseStartOptions(given), vexa::userAtTheWindows());
    if (!application.attempt([&] { application.InitInstance(vexa::allRooms()); })) return 1;
    QTimer::singleShot(0, &application.commands, [&] { application.openFirstProject(); });
    return QApplication::exec();
}
