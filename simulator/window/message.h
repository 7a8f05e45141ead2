#pragma once

class QString;

// Tells the user something and waits until it is read; without a screen it goes to standard error.
void showInformation(const QString& text);
void showError(const QString& text);
