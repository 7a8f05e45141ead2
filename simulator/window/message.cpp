#include "simulator/window/message.h"

#include <QGuiApplication>
#include <QMessageBox>
#include <cstdio>

namespace {

void show(QMessageBox::Icon icon, const QString& text) {
    if (QGuiApplication::platformName() == "offscreen")
        std::fprintf(stderr, "%s\n", qPrintable(text));
    else
        QMessageBox(icon, "KvOS Simulator", text, QMessageBox::Ok).exec();
}

}

void showInformation(const QString& text) { show(QMessageBox::Information, text); }
void showError(const QString& text) { show(QMessageBox::Critical, text); }
