#pragma once

#include "common/look/form_dialog.h"

#include <optional>

namespace vexa {

// Gives what was typed, or nothing after Cancel; whether it lies in the range is for the caller to see.
class CGotoDlg : public look::FormDialog {
public:
    static std::optional<uint32_t> askLine(int line, int lineCount); // counted from 1
    static std::optional<uint32_t> askOffset(uint32_t offset);

private:
    CGotoDlg(const QString& title, const QString& prompt, const QString& text);
    std::optional<uint32_t> ask(int base);

    QLineEdit* const field_;
};

}
