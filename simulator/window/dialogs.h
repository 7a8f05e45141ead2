#pragma once

#include "common/look/message_boxes.h"

#include <QString>
#include <string_view>

// Tells the user something and waits until it is read; without a screen it goes to standard error.
void showMessage(look::Sign sign, const QString& text, const QString& caption = "KvOS Simulator");

// Opens a page of the user guide in the browser: "simulator".
void openManual(std::string_view page);
