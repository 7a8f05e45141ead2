#include "vexa/debugger/values/value_dialogs.h"

#include "common/kpp/format/value_formatter.h"
#include "common/look/look.h"
#include "common/look/qt_text.h"
#include "common/model/lists.h"
#include "system/text.h"
#include "vexa/debugger/values/types.h"
#include "vexa/debugger/values/value_parsing.h"
#include "vexa/panes/hex/hex_edit.h"
#include "vexa/shell/application.h"
#include "vexa/shell/help/help.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

namespace vexa {

// One that can be parsed again: a byte's usual text, "'A' 65 (&h41)", can't.
static QString editableText(std::span<const BYTE> bytes, IKvType& type) {
    const EKvType kind = KindOf(KindOf(&type) == EKvType_BitField ? baseTypeOf(&type).get() : &type);
    if (kind != EKvType_Int8 && kind != EKvType_UInt8)
        return toQt(kpp::ValueText(bytes, app().preferences.WatchValueFormat, &type));
    return toQt(kpp::ValueText(bytes, EKvFormat_Dec | EKvFormat_Hex, &type)).section(' ', -2, -2);
}

CModifyValueDlg::CModifyValueDlg(IKvType& type, std::vector<BYTE>& buffer)
    : FormDialog("Modify Value"), type_(&type), buffer_(buffer), presentText_(editableText(buffer, type)) {
    setHelpTopic(this, HelpTopic::watch);
    if (KindOf(&type) == EKvType_Enum)
        addMembers();
    else
        edit_ = addTextField("New value:", presentText_);
}

// "BUSY - 1": a member is found by its first letters. The value need not be one of them.
void CModifyValueDlg::addMembers() {
    add("New value:", list_ = new QComboBox);
    const auto stored = [](const std::vector<BYTE>& bytes) {
        return QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    };
    for (const auto& member : itemsOf(com::get(*type_.as<IKvEnumType>(), &IKvEnumType::get_MemberList))) {
        const LONG value = com::get(*member, &IKvEnumMember::get_Value);
        std::vector<BYTE> bytes(buffer_.size());
        storeNumber(uint64_t(value), bytes);
        list_->addItem(toQt(text::format("%s - %d", com::get(*member, &IKvEnumMember::get_Name), value)),
                       stored(bytes));
    }
    if (list_->findData(stored(buffer_)) < 0) list_->addItem(presentText_, stored(buffer_));
    list_->setCurrentIndex(list_->findData(stored(buffer_)));
}

// The present text may be rounded, so it isn't parsed.
void CModifyValueDlg::accept() {
    if (list_) {
        const QByteArray chosen = list_->currentData().toByteArray();
        buffer_.assign(chosen.begin(), chosen.end());
        return FormDialog::accept();
    }
    const QString typed = edit_->text().trimmed();
    const std::string text = fromQt(typed);
    if (typed == presentText_ || ParseValueForType(text, *type_, buffer_) ||
        ParseCharLiteralValue(text, *type_, buffer_))
        return FormDialog::accept();
    app().user.tell("Invalid value for this variable or register");
    edit_->selectAll();
    edit_->setFocus();
}

CModifyStringValueDlg::CModifyStringValueDlg(std::vector<BYTE>& buffer, size_t capacity)
    : FormDialog("Modify String Value"), buffer_(buffer), capacity_(capacity), editor_(new CHexEditCtrl) {
    setHelpTopic(this, HelpTopic::watch);
    add("New value:", editor_);
    editor_->setMinimumSize(2 * editor_->sizeHint());
    editor_->SetData({buffer.begin() + headerSize, buffer.end()});
    editor_->ClearMarks();
    editor_->with(std::mem_fn(&HexBuffer::switchArea)); // what is typed are characters
    editor_->SelectAll();

    auto* hint = new QLabel("Use Alt+<code> for arbitrary ASCII char input.\n"
                            "Type <code> in leading-zero decimal form on num keypad.\n"
                            "For example, Alt+<02> will result in ASCII <02> char.");
    hint->setTextFormat(Qt::PlainText);
    hint->setStyleSheet("color: " + look::colours::quietText.name());
    add(hint);
}

void CModifyStringValueDlg::accept() {
    editor_->with([](HexBuffer& typed) { typed.completeHalfByte(); });
    storeString(editor_->buffer().bytes(), capacity_, buffer_);
    FormDialog::accept();
}

}
