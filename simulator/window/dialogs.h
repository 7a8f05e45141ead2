#pragma once

#include <QString>

// Tells the user something and waits until it is read; without a screen it goes to standard error.
void showInformation(const QString& text, const QString& title = "KvOS Simulator");
void showError(const QString& text);

// Opens a page of the online manual in the browser.
void openManual(const QString& page);
