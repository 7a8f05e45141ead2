#pragma once
// Strings in UTF-8 and UTF-16 that share their buffers. What allocates gives -1, false or null without memory and
// leaves the string as it was.

#include "common/orx/ref/buffer.h"
#include "system/text.h"

namespace orx::sl {

// As a length: up to the terminating zero. As an index: the end.
constexpr size_t npos = size_t(-1);

template <class C> class StringBase;

// Text that is only read: a part of a buffer, which it keeps alive, or foreign text, which has to outlive it.
template <class C> class StringRefBase {
public:
    using View = std::basic_string_view<C>;

    StringRefBase() = default;
    StringRefBase(const C* p) : p_(p), length_(Measure(p, npos)), isNullTerminated_(p != nullptr) {}
    StringRefBase(View text) : p_(text.data()), length_(text.size()) {}
    StringRefBase(const std::basic_string<C>& text) : StringRefBase(nullptr, text.data(), text.size(), true) {}
    StringRefBase(ref::BufHdr* hdr, const C* p, size_t length, bool isNullTerminated = false)
        : p_(p), hdr_(hdr), length_(length), isNullTerminated_(isNullTerminated) {
        if (hdr_) hdr_->AddRef();
    }
    StringRefBase(const StringRefBase& other)
        : StringRefBase(other.hdr_, other.p_, other.length_, other.isNullTerminated_) {}
    StringRefBase(StringRefBase&& other) noexcept { Swap(other); }
    ~StringRefBase() {
        if (hdr_) hdr_->Release();
    }
    StringRefBase& operator=(const StringRefBase& other) {
        Share(other);
        return *this;
    }
    StringRefBase& operator=(StringRefBase&& other) noexcept {
        StringRefBase(std::move(other)).Swap(*this);
        return *this;
    }

    // Another part of the buffer that is held already costs no counting.
    void Share(ref::BufHdr* hdr, const C* p, size_t length, bool isNullTerminated = false) {
        if (hdr != hdr_) return StringRefBase(hdr, p, length, isNullTerminated).Swap(*this);
        p_ = p, length_ = length, isNullTerminated_ = isNullTerminated;
    }
    void Share(const StringRefBase& other) { Share(other.hdr_, other.p_, other.length_, other.isNullTerminated_); }
    void Release() { StringRefBase().Swap(*this); }

    size_t GetLength() const { return length_; }
    bool IsEmpty() const { return length_ == 0; }
    ref::BufHdr* GetHdr() const { return hdr_; }
    const C* GetData() const { return p_ ? p_ : empty_; }
    // With a zero behind it. Text that has none becomes a copy of itself; without memory it reads as empty.
    const C* GetSz() const { return isNullTerminated_ ? p_ : Terminate(); }
    View GetView() const { return {GetData(), length_}; }
    operator View() const { return GetView(); }

    // Shares the buffer. Both numbers are clamped.
    StringRefBase GetSubString(size_t index, size_t length = npos) const {
        if (index > length_) index = length_;
        if (length > length_ - index) length = length_ - index;
        return {hdr_, p_ + index, length, isNullTerminated_ && index + length == length_};
    }

    C operator[](size_t index) const { return p_[index]; }
    const C* begin() const { return GetData(); }
    const C* end() const { return GetData() + length_; }

    friend bool operator==(const StringRefBase& a, const StringRefBase& b) { return a.GetView() == b.GetView(); }
    template <class Text>
        requires(!std::derived_from<Text, StringRefBase> && std::convertible_to<const Text&, View>)
    bool operator==(const Text& text) const {
        return GetView() == StringRefBase(text).GetView();
    }

private:
    template <class> friend class StringBase;

    static size_t Measure(const C* p, size_t length) {
        return length != npos ? length : p ? View::traits_type::length(p) : 0;
    }
    void Swap(StringRefBase& other) {
        std::swap(p_, other.p_), std::swap(hdr_, other.hdr_);
        std::swap(length_, other.length_), std::swap(isNullTerminated_, other.isNullTerminated_);
    }
    bool HasZeroAt(const C* p) const { return hdr_ && hdr_->GetRoomAt(p) >= sizeof(C) && *p == 0; }
    const C* Terminate() const;

    static constexpr C empty_[1] = {};
    mutable const C* p_ = nullptr;
    mutable ref::BufHdr* hdr_ = nullptr;
    size_t length_ = 0;
    mutable bool isNullTerminated_ = false;
};

// A string that owns its text. Copies share one buffer until one of them is written. What changes the string gives the
// new length, and may be handed a part of the string itself.
template <class C> class StringBase : public StringRefBase<C> {
public:
    using Reference = StringRefBase<C>;
    using View = std::basic_string_view<C>;

    StringBase() = default;
    StringBase(const C* p, size_t length = npos) { Copy(p, length); }
    StringBase(View text) { Copy(text); }
    StringBase(const std::basic_string<C>& text) { Copy(text); }
    StringBase(const Reference& text) { Assign(text); }
    StringBase(const StringBase& other) : Reference() { Assign(other); }
    StringBase(StringBase&& other) noexcept : Reference() { Move(other); }
    // The buffer must outlive the string.
    explicit StringBase(ref::StackBuffer& buffer) {
        hdr_ = &buffer;
        Clear();
    }

    StringBase& operator=(const C* p) { return Copy(p), *this; }
    StringBase& operator=(View text) { return Copy(text), *this; }
    StringBase& operator=(const std::basic_string<C>& text) { return Copy(text), *this; }
    StringBase& operator=(const Reference& text) { return Assign(text), *this; }
    StringBase& operator=(const StringBase& other) { return Assign(other), *this; }
    StringBase& operator=(StringBase&& other) noexcept { return Move(other), *this; }

    // Shares text that ends with a zero in a buffer on the heap, and copies any other.
    ptrdiff_t Assign(const Reference& text);
    ptrdiff_t Move(StringBase& source); // leaves the source empty
    ptrdiff_t Copy(const C* p, size_t length = npos);
    ptrdiff_t Copy(View text) { return Copy(text.data(), text.size()); }
    // Either string takes text of either width.
    ptrdiff_t CopyUtf8(const char* p, size_t length = npos);
    ptrdiff_t CopyUtf8(std::string_view text) { return CopyUtf8(text.data(), text.size()); }
    ptrdiff_t CopyUtf16(const char16_t* p, size_t length = npos);
    ptrdiff_t CopyUtf16(std::u16string_view text) { return CopyUtf16(text.data(), text.size()); }
    ptrdiff_t CopyChar(char32_t codePoint, size_t count = 1);

    ptrdiff_t Insert(size_t index, const C* p, size_t length = npos);
    ptrdiff_t Insert(size_t index, View text) { return Insert(index, text.data(), text.size()); }
    ptrdiff_t InsertChar(size_t index, char32_t codePoint, size_t count = 1);
    C* InsertSpace(size_t index, size_t count); // gives the gap, for the caller to fill
    ptrdiff_t Append(const C* p, size_t length = npos) { return Insert(npos, p, length); }
    ptrdiff_t Append(View text) { return Insert(npos, text); }
    ptrdiff_t Append(C unit) { return Insert(npos, &unit, 1); }
    ptrdiff_t AppendUtf16(const char16_t* p, size_t length = npos);

    // The formats are those of text::format.
    template <class... Values> ptrdiff_t Format(View format, const Values&... values) {
        const text::Argument arguments[] = {text::Argument(values)..., text::Argument(0)};
        return FormatV(format, arguments, sizeof...(Values));
    }
    template <class... Values> ptrdiff_t AppendFormat(View format, const Values&... values) {
        const text::Argument arguments[] = {text::Argument(values)..., text::Argument(0)};
        return AppendFormatV(format, arguments, sizeof...(Values));
    }
    ptrdiff_t FormatV(View format, const text::Argument* arguments, size_t count);
    ptrdiff_t AppendFormatV(View format, const text::Argument* arguments, size_t count);

    // Gives the string that length, in a buffer of its own, for the caller to fill.
    C* CreateBuffer(size_t length, bool keepContents = false);
    bool SetLength(size_t length); // shortens
    void Clear();                  // a buffer that nobody else holds stays

private:
    using Reference::hdr_;
    using Reference::isNullTerminated_;
    using Reference::length_;
    using Reference::p_;

    bool IsExclusive() const { return hdr_ && hdr_->IsExclusive(); }
    C* EndAt(size_t length);
    ptrdiff_t Repeat(C* to, View unit, size_t count);
};

extern template class StringRefBase<char>;
extern template class StringRefBase<char16_t>;
extern template class StringBase<char>;
extern template class StringBase<char16_t>;

using StringRef = StringRefBase<char>;
using WStringRef = StringRefBase<char16_t>;
using String = StringBase<char>;
using WString = StringBase<char16_t>;

String FormatStringV(std::string_view format, const text::Argument* arguments, size_t count);
template <class... Values> String FormatString(std::string_view format, const Values&... values) {
    const text::Argument arguments[] = {text::Argument(values)..., text::Argument(0)};
    return FormatStringV(format, arguments, sizeof...(Values));
}

}
