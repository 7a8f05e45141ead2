#include "vexa/editor/dialogs/goto_dialog.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace vexa {

CGotoDlg::CGotoDlg(const QString& title, const QString& prompt, const QString& text)
    : FormDialog(title), field_(addTextField(prompt, text)) {}

std::optional<uint32_t> CGotoDlg::askLine(int line, int lineCount) {
    CGotoDlg dialog("Go to Line", QString("Line number (1 - %1):").arg(lineCount), QString::number(line));
    dialog.field_->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), &dialog));
    return dialog.ask(10);
}

std::optional<uint32_t> CGotoDlg::askOffset(uint32_t offset) {
    return CGotoDlg("Go to Offset", "Offset (in HEX):", QString::asprintf("%08x", offset)).ask(16);
}

std::optional<uint32_t> CGotoDlg::ask(int base) {
    if (exec() != Accepted) return {};
    return uint32_t(std::min<uint64_t>(std::strtoull(qPrintable(field_->text()), nullptr, base), UINT32_MAX));
}

}
