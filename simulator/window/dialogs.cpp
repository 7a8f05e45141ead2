#include "simulator/window/dialogs.h"

#include "system/errors.h"

#include <QDesktopServices>
#include <QGuiApplication>
#include <QMessageBox>
#include <QUrl>
#include <cstdio>

namespace {

constexpr char manualAddress[] = "https://kavor.example/manual/";

void show(QMessageBox::Icon icon, const QString& title, const QString& text) {
    if (QGuiApplication::platformName() == "offscreen")
        std::fprintf(stderr, "%s\n", qPrintable(text));
    else
        QMessageBox(icon, title, text, QMessageBox::Ok).exec();
}

}

void showInformation(const QString& text, const QString& title) { show(QMessageBox::Information, title, text); }
void showError(const QString& text) { show(QMessageBox::Critical, "KvOS Simulator", text); }

bool attempt(const std::function<void()>& action) {
    try {
        action();
        return true;
    } catch (const errors::SystemError& error) {
        showError(QString::fromUtf8(error.what()));
        return false;
    }
}

void openManual(const QString& page) { QDesktopServices::openUrl(QUrl(manualAddress + page)); }
