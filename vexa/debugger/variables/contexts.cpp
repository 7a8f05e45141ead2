#include "vexa/debugger/variables/contexts.h"

#include "common/kpp/format/value_formatter.h"
#include "system/calls.h"
#include "system/errors.h"
#include "system/text.h"
#include "vexa/debugger/values/types.h"

namespace vexa {

using Data = CVariableContext::Data;

static Ref<IKvStructMemberList> membersOf(IKvType* structure) {
    return com::get(*Ref(structure).as<IKvStructType>(), &IKvStructType::get_MemberList);
}

CVariableContext::CVariableContext(VariableRows& rows, const CVariableContext* parent, std::string name,
                                   Ref<IKvType> type)
    : TreeListItem(rows), rows_(rows), parent_(parent), name_(std::move(name)), type_(std::move(type)),
      kind_(KindOf(type_.get())) {}

void CVariableContext::setType(Ref<IKvType> type) {
    if (!isSameType(type_.get(), type.get())) DeleteChildItems();
    type_ = std::move(type);
    kind_ = KindOf(type_.get());
}

// Before its Dim, a string's length is whatever another procedure has left there.
Data CVariableContext::valueIn(Data bytes) const {
    if (kind_ != EKvType_String) return bytes;
    if (bytes.size() < headerSize) return {};
    return bytes.first(std::min({headerSize + bytes[0], headerSize + capacityOf(bytes), bytes.size()}));
}

size_t CVariableContext::capacityOf(Data) const { return maxLengthOf(type()); }

std::string CVariableContext::text(int column) const {
    switch (column) {
    case VariableRows::name: return name_;
    case VariableRows::language: return parent_ ? "" : codeLanguageOf(language().kind) == EKvLang_C ? "C" : "BASIC";
    case VariableRows::type: return typeText();
    default: return GetData().empty() ? rows_.unknownText : valueText();
    }
}

std::string CVariableContext::textOf(IKvType* type) const {
    if (!type) return rows_.unknownText;
    return com::call(*language().formatter, &IKvLangFormatter::Format, type, Bstr(""), Bstr(""), EKvFormat_Text);
}

std::string CVariableContext::valueText(LONG moreFormat) const {
    return kpp::ValueText(GetData(), rows_.core.preferences.WatchValueFormat | EKvFormat_ExtendedInfo | moreFormat,
                          type(), EKvType_Int8);
}

bool CVariableContext::isMarked() const {
    const Data now = GetData(), before = GetPrevData();
    if (now.empty() || before.empty() || std::ranges::equal(now, before)) return false;
    if (kind_ != EKvType_BitField) return true;
    return kpp::ValueText(now, 0, type()) != kpp::ValueText(before, 0, type()); // it shares its bytes with others
}

void CVariableContext::ClearHighlighting() {
    for (const auto& child : children())
        static_cast<CVariableContext&>(*child).ClearHighlighting();
}

bool CVariableContext::expectsChildren() const {
    return kind_ == EKvType_String ? childCount() > 0
                                   : kind_ == EKvType_Pointer || isArray(kind_) || IsStructure(kind_);
}

void CVariableContext::setExpanded(bool isExpanded) {
    isExpanded_ = isExpanded;
    if (isExpanded && children().empty()) updateChildren();
}

// Also after a change of the type.
void CVariableContext::OnDataChanged() {
    if (isExpanded_ || !children().empty()) updateChildren();
    if (!parent_ || kind_ == EKvType_String || !children().empty()) tellChange();
}

// The number of characters changes; all other children stay as long as the type does.
void CVariableContext::updateChildren() {
    const size_t count = childCount();
    DeleteChildItems(count);
    Items added;
    for (size_t index = children().size(); index < count; ++index)
        added.push_back(makeChild(index));
    InsertItems(children().size(), std::move(added));
    for (const auto& child : children())
        static_cast<CVariableContext&>(*child).followParent();
}

size_t CVariableContext::childCount() const {
    if (isArray(kind_)) return com::get(*type_.as<IKvArrayType>(), &IKvArrayType::get_ElementCount);
    if (IsStructure(kind_)) return com::get(*membersOf(type()), &IKvStructMemberList::get_Count);
    if (kind_ == EKvType_String) return std::max(GetData().size(), headerSize) - headerSize;
    return kind_ == EKvType_Pointer;
}

std::unique_ptr<CVariableContext> CVariableContext::makeChild(size_t index) {
    if (kind_ == EKvType_Pointer) return std::make_unique<CPointedVariableContext>(rows_, *this);
    if (IsStructure(kind_)) {
        const Ref<IKvStructMember> member = com::get(*membersOf(type()), &IKvStructMemberList::get_Item, index);
        return std::make_unique<CSubVariableContext>(rows_, *this, com::get(*member, &IKvStructMember::get_Name),
                                                     com::get(*member, &IKvStructMember::get_Type),
                                                     com::get(*member, &IKvStructMember::get_Offset));
    }
    std::string name = text::format(language().kind == EKvLang_C ? "%s[%d]" : "%s(%d)", name_, index);
    if (kind_ == EKvType_String)
        return std::make_unique<CSubstringVariableContext>(rows_, *this, std::move(name), headerSize + index);
    const Ref<IKvType> element = baseTypeOf(type());
    const size_t offset = (kind_ == EKvType_ArrayB ? headerSize : 0) + index * sizeOf(element.get());
    return std::make_unique<CSubVariableContext>(rows_, *this, std::move(name), element, offset);
}

CSubVariableContext::CSubVariableContext(VariableRows& rows, const CVariableContext& parent, std::string name,
                                         Ref<IKvType> type, size_t offset)
    : CVariableContext(rows, &parent, std::move(name), type), offset_(offset), size_(type ? sizeOf(type.get()) : 1) {}

Data CSubVariableContext::heldBytes(bool previous) const {
    const Data whole = previous ? parent_->GetPrevData() : parent_->GetData();
    return offset_ + size_ <= whole.size() ? whole.subspan(offset_, size_) : Data();
}

// A part of what was computed, or read through a getter, lies nowhere.
CVariableContext::Target CSubVariableContext::target() const {
    const Target whole = parent_->target();
    return whole.kind == EKvWatchValue_Address ? Target{whole.kind, uint32_t(whole.address + offset_)}
                                               : Target{EKvWatchValue_Dynamic};
}

// A character that the string didn't have before is a change too.
bool CSubVariableContext::isMarked() const {
    return CVariableContext::isMarked() || (IsCharacter() && GetPrevData().empty() && parent_->isMarked());
}

std::string CRootVariableContext::text(int column) const {
    const bool waits = column == VariableRows::value && isReading_ && (*rows_.readingText || GetData().empty());
    return waits ? rows_.readingText : CVariableContext::text(column);
}

void CRootVariableContext::ClearHighlighting() {
    previous_.clear();
    CVariableContext::ClearHighlighting();
    tellChange();
}

// The old bytes say nothing about another value.
void CRootVariableContext::SetTypeAndAddress(Ref<IKvType> newType, uint32_t address) {
    const bool isOther = address != target_.address || !isSameType(type(), newType.get());
    target_ = {EKvWatchValue_Address, address};
    setType(std::move(newType));
    if (isOther) Invalidate();
}

void CRootVariableContext::Invalidate() {
    current_.clear();
    previous_.clear();
    readAt_.reset();
    OnDataChanged();
    tellChange();
}

void CRootVariableContext::Read() {
    const size_t size = sizeOf(type());
    if (!size) return cancelRead(); // behind a pointer to void, or to a function
    readBytes(target_.address, KindOf(type()) == EKvType_String ? std::nullopt : std::optional(size),
              [this](Data bytes) { takeBytes(bytes); });
}

void CRootVariableContext::beginRead() {
    cancelRead();
    isReading_ = true;
    askedAt_ = rows_.stop();
    readAt_.reset();
    tellChange();
}

void CRootVariableContext::readBytes(uint32_t address, std::optional<size_t> size, std::function<void(Data)> take) {
    beginRead();
    const auto sink =
        CVexaMemoryReader::sink([this, take, wanted = reading_.token()](HRESULT result, uint32_t, Data bytes) {
            if (wanted.expired()) return;
            handle_ = 0;
            if (result == S_OK)
                take(bytes);
            else
                readFailed(result);
        });
    IKvMemoryReader& reader = rows_.reader;
    const HRESULT result = size ? reader.ReadMemory(address, *size, sink.get(), &handle_)
                                : reader.ReadString(address, sink.get(), &handle_);
    if (SUCCEEDED(result)) return;
    handle_ = 0;
    readFailed(result);
}

void CRootVariableContext::takeBytes(Data bytes) {
    std::vector<BYTE>& before = rows_.bytesBefore(name_, target_.address);
    if (before.empty()) before = std::move(current_);
    previous_ = before;
    current_.assign(bytes.begin(), bytes.end());
    isReading_ = false;
    readAt_ = askedAt_;
    OnDataChanged();
    tellChange();
}

// After a cancelled read another stop comes. After any other failure the old bytes would pass for those of this one.
void CRootVariableContext::readFailed(HRESULT result) {
    if (result != HRESULT_FROM_WIN32(errors::cancelled)) Invalidate();
}

void CRootVariableContext::cancelRead() {
    reading_.end();
    isReading_ = false;
    if (handle_) rows_.reader.Cancel(std::exchange(handle_, 0));
}

CPointedVariableContext::CPointedVariableContext(VariableRows& rows, const CVariableContext& pointer)
    : CRootVariableContext(rows, &pointer, "*" + pointer.name(), baseTypeOf(pointer.type())) {}

void CPointedVariableContext::followParent() {
    if (parent_->GetData().empty()) {
        cancelRead();
        return Invalidate();
    }
    SetTypeAndAddress(type(), numberOf(parent_->GetData()));
    if (parent_->isCurrent()) Read();
}

}
