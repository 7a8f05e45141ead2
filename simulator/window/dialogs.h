#pragma once

#include <QString>
#include <functional>

// Tells the user something and waits until it is read; without a screen it goes to standard error.
void showInformation(const QString& text, const QString& title = "KvOS Simulator");
void showError(const QString& text);

// Does something with settings or files; false when it failed, and then the user knows why.
bool attempt(const std::function<void()>& action);

// Opens a page of the online manual in the browser.
void openManual(const QString& page);
