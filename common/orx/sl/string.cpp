#include "common/orx/sl/string.h"

#include "common/orx/err/error.h"

#include <algorithm>

namespace orx::sl {
namespace {

// Lengths that can't be had stay too large; they don't wrap around.
size_t sum(size_t a, size_t b) { return std::min(a, ref::maxAllocation) + std::min(b, ref::maxAllocation); }
size_t product(size_t count, size_t size) { return std::min(count, ref::maxAllocation) * size; }

template <class C> auto inWidth(std::string_view text) {
    if constexpr (std::same_as<C, char>)
        return text;
    else
        return text::widen(text);
}

template <class C> auto inWidth(std::u16string_view text) {
    if constexpr (std::same_as<C, char>)
        return text::narrow(text);
    else
        return text;
}

template <class C> class Encoded {
public:
    explicit Encoded(char32_t codePoint) : length_(size_t(text::encode(codePoint, units_) - units_)) {}
    std::basic_string_view<C> view() const { return {units_, length_}; }

private:
    C units_[4];
    size_t length_;
};

}

template <class C> const C* StringRefBase<C>::Terminate() const {
    if (length_ == 0) return empty_;
    if (!HasZeroAt(p_ + length_)) {
        StringBase<C> copy;
        if (copy.Copy(p_, length_) < 0) return empty_;
        StringRefBase& fields = copy;
        std::swap(p_, fields.p_), std::swap(hdr_, fields.hdr_);
    }
    isNullTerminated_ = true;
    return p_;
}

template <class C> ptrdiff_t StringBase<C>::Assign(const Reference& text) {
    if (&text == this) return ptrdiff_t(length_);
    if (text.IsEmpty() || !text.hdr_ || text.hdr_->IsStatic() || !text.isNullTerminated_) return Copy(text.GetView());
    this->Share(text);
    return ptrdiff_t(length_);
}

template <class C> ptrdiff_t StringBase<C>::Move(StringBase& source) {
    if (&source == this) return ptrdiff_t(length_);
    if (source.hdr_ && !source.hdr_->IsStatic()) {
        Reference::operator=(std::move(source));
        return ptrdiff_t(length_);
    }
    const ptrdiff_t length = Assign(source);
    source.Release();
    return length;
}

template <class C> ptrdiff_t StringBase<C>::Copy(const C* p, size_t length) {
    if (p == p_ && (length == npos || length == length_)) return ptrdiff_t(length_);
    length = this->Measure(p, length);
    if (length == 0) {
        Clear();
    } else if (hdr_ && hdr_->Contains(p)) {
        p_ = p, length_ = length, isNullTerminated_ = this->HasZeroAt(p + length);
    } else {
        C* const to = CreateBuffer(length);
        if (!to) return -1;
        std::copy_n(p, length, to);
    }
    return ptrdiff_t(length);
}

template <class C> ptrdiff_t StringBase<C>::CopyUtf8(const char* p, size_t length) {
    return err::Guard(-1, [&] { return Copy(inWidth<C>({p, StringRef::Measure(p, length)})); });
}

template <class C> ptrdiff_t StringBase<C>::CopyUtf16(const char16_t* p, size_t length) {
    return err::Guard(-1, [&] { return Copy(inWidth<C>({p, WStringRef::Measure(p, length)})); });
}

template <class C> ptrdiff_t StringBase<C>::CopyChar(char32_t codePoint, size_t count) {
    const Encoded<C> character(codePoint);
    return Repeat(CreateBuffer(product(count, character.view().size())), character.view(), count);
}

template <class C> ptrdiff_t StringBase<C>::Insert(size_t index, const C* p, size_t length) {
    length = this->Measure(p, length);
    if (length == 0) return ptrdiff_t(length_);
    // With a second holder the string moves to a new buffer, and the source stays readable in the old one.
    const Reference source(hdr_ && hdr_->Contains(p) ? hdr_ : nullptr, p, length);
    return Repeat(InsertSpace(index, length), source, 1);
}

template <class C> ptrdiff_t StringBase<C>::InsertChar(size_t index, char32_t codePoint, size_t count) {
    const Encoded<C> character(codePoint);
    return Repeat(InsertSpace(index, product(count, character.view().size())), character.view(), count);
}

template <class C> C* StringBase<C>::InsertSpace(size_t index, size_t count) {
    const size_t oldLength = length_;
    C* const text = CreateBuffer(sum(oldLength, count), true);
    if (!text) return nullptr;
    index = std::min(index, oldLength);
    View::traits_type::move(text + index + count, text + index, oldLength - index);
    return text + index;
}

template <class C> ptrdiff_t StringBase<C>::AppendUtf16(const char16_t* p, size_t length) {
    return err::Guard(-1, [&] { return Append(inWidth<C>({p, WStringRef::Measure(p, length)})); });
}

template <class C> ptrdiff_t StringBase<C>::FormatV(View format, const text::Argument* arguments, size_t count) {
    return err::Guard(-1, [&] { return Copy(inWidth<C>(text::formatList(inWidth<char>(format), arguments, count))); });
}

template <class C> ptrdiff_t StringBase<C>::AppendFormatV(View format, const text::Argument* arguments, size_t count) {
    return err::Guard(-1,
                      [&] { return Append(inWidth<C>(text::formatList(inWidth<char>(format), arguments, count))); });
}

template <class C> C* StringBase<C>::CreateBuffer(size_t length, bool keepContents) {
    if (IsExclusive()) {
        const C* const start = keepContents && length_ != 0 ? p_ : static_cast<C*>(hdr_->GetPayload());
        if (length < hdr_->GetRoomAt(start) / sizeof(C)) {
            p_ = start;
            return EndAt(length);
        }
    }
    const size_t outgrown = keepContents && hdr_ ? hdr_->GetRoomAt(p_) : 0;
    ref::BufHdr* const hdr = ref::CreateBuffer(ref::GetCapacity(sum(length, 1), sizeof(C), outgrown));
    if (!hdr) return nullptr;
    C* const text = static_cast<C*>(hdr->GetPayload());
    if (keepContents) std::copy_n(p_, std::min(length, length_), text);
    if (hdr_) hdr_->Release();
    p_ = text, hdr_ = hdr;
    return EndAt(length);
}

template <class C> bool StringBase<C>::SetLength(size_t length) {
    if (length >= length_) return true;
    if (length == 0) return Clear(), true;
    if (!this->HasZeroAt(p_ + length)) return CreateBuffer(length, true) != nullptr;
    length_ = length, isNullTerminated_ = true;
    return true;
}

template <class C> void StringBase<C>::Clear() {
    if (!IsExclusive()) return this->Release();
    p_ = static_cast<C*>(hdr_->GetPayload());
    EndAt(0);
}

// The buffer is exclusive and has the room.
template <class C> C* StringBase<C>::EndAt(size_t length) {
    C* const text = const_cast<C*>(p_);
    text[length] = 0;
    length_ = length, isNullTerminated_ = true;
    return text;
}

// Fills a gap, if it could be made, and gives the result of the whole change.
template <class C> ptrdiff_t StringBase<C>::Repeat(C* to, View unit, size_t count) {
    if (!to) return -1;
    for (; count > 0; --count)
        to = std::copy(unit.begin(), unit.end(), to);
    return ptrdiff_t(length_);
}

template class StringRefBase<char>;
template class StringRefBase<char16_t>;
template class StringBase<char>;
template class StringBase<char16_t>;

String FormatStringV(std::string_view format, const text::Argument* arguments, size_t count) {
    String text;
    text.FormatV(format, arguments, count);
    return text;
}

}
