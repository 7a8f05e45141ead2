#include "vexa/core/code_pages.h"

#include "system/text.h"

#include <algorithm>
#include <unicode/ucnv.h>
#include <unicode/ucnv_cb.h>

namespace vexa {

namespace {

constexpr CodePage knownPages[] = {
    {65001, "UTF-8 (Default)", nullptr},
    {1252, "Latin 1 (Windows 1252)", "windows-1252"},
    {28591, "Latin 1 (ISO 8859-1)", "ISO-8859-1"},
    {28593, "Latin 3 (ISO 8859-3)", "ISO-8859-3"},
    {28605, "Latin 9 (ISO 8859-15)", "ISO-8859-15"},
    {1254, "Turkish Windows-1254", "windows-1254"},
    {857, "Turkish CP 857 (DOS)", "cp857"},
    {28599, "Turkish ISO 8859-9", "ISO-8859-9"},
    {1256, "Arabic Windows-1256", "windows-1256"},
    {720, "Arabic CP 720 (DOS)", "windows-720"},
    {28596, "Arabic ISO 8859-6", "ISO-8859-6"},
    {936, "Chinese GB 2312 (Simplified)", "windows-936"},
    {950, "Chinese BIG 5 (Traditional)", "windows-950"},
    {1251, "Cyrillic Windows-1251", "windows-1251"},
    {866, "Cyrillic CP 866 (DOS)", "cp866"},
    {20866, "Cyrillic KOI8-R (Russian)", "KOI8-R"},
    {21866, "Cyrillic KOI8-U (Ukrainian)", "KOI8-U"},
    {28595, "Cyrillic ISO 8859-5", "ISO-8859-5"},
    {1255, "Hebrew Windows-1255", "windows-1255"},
    {862, "Hebrew CP 862 (DOS)", "cp862"},
    {28598, "Hebrew ISO 8859-8", "ISO-8859-8"},
};

// The IDE offers none of these, but a project from elsewhere may name them.
constexpr int otherDosPages[] = {437, 737, 775, 850, 852, 855, 858, 860, 861, 863, 865, 869};
constexpr int otherWindowsPages[] = {874,   932,   949,   1250,  1253,  1257,  1258,  10000, 10006,
                                     10007, 10029, 10081, 28592, 28594, 28597, 28603, 51949};

std::string converterNameOf(int codePage) {
    const CodePage* page = std::ranges::find(knownPages, codePage, &CodePage::number);
    if (page != std::end(knownPages)) return page->converter ? page->converter : "";
    if (std::ranges::count(otherDosPages, codePage)) return text::format("ibm-%d", codePage);
    return std::ranges::count(otherWindowsPages, codePage) ? text::format("windows-%d", codePage) : "";
}

// An undefined byte is shown as the character of a private plane that no code page has.
constexpr char32_t firstByteCharacter = 0x10FF00;

void keepBytes(const void*, UConverterToUnicodeArgs* arguments, const char* bytes, int32_t count,
               UConverterCallbackReason reason, UErrorCode* error) {
    if (reason > UCNV_IRREGULAR) return;
    std::u16string characters;
    for (const char byte : std::string_view(bytes, size_t(count))) {
        char16_t units[2];
        characters.append(units, text::encode(firstByteCharacter + uint8_t(byte), units));
    }
    *error = U_ZERO_ERROR;
    // In one call: of what finds no room, the converter keeps only that of the last one.
    ucnv_cbToUWriteUChars(arguments, characters.data(), int32_t(characters.size()), 0, error);
}

void restoreByte(const void* isComplete, UConverterFromUnicodeArgs* arguments, const UChar*, int32_t, UChar32 character,
                 UConverterCallbackReason reason, UErrorCode* error) {
    if (reason > UCNV_IRREGULAR) return;
    const bool isByte = char32_t(character) >= firstByteCharacter;
    if (!isByte) *static_cast<bool*>(const_cast<void*>(isComplete)) = false;
    const char byte = isByte ? char(character) : '?';
    *error = U_ZERO_ERROR;
    ucnv_cbFromUWriteBytes(arguments, &byte, 1, 0, error);
}

icu::LocalUConverterPointer converterOf(int codePage) {
    const std::string name = converterNameOf(codePage);
    UErrorCode error = U_ZERO_ERROR;
    return icu::LocalUConverterPointer(name.empty() ? nullptr : ucnv_open(name.c_str(), &error));
}

// Some letters have two codes (in 932, 0x8790 and 0x81E0 are the same), and come back as one of them only. The other
// one is kept like undefined bytes.
std::string decodeWithTwins(std::string_view bytes, UConverter* converter) {
    std::string text;
    const char *start = bytes.data(), *const end = start + bytes.size();
    UErrorCode error = U_ZERO_ERROR;
    for (const char* next = start;; start = next) {
        const auto character = char32_t(ucnv_getNextUChar(converter, &next, end, &error));
        if (U_FAILURE(error)) return text;
        char16_t units[2];
        char back[8], letter[4];
        const int length =
            ucnv_fromUChars(converter, back, sizeof back, units, int(text::encode(character, units) - units), &error);
        const std::string_view code(start, next);
        if (character >= firstByteCharacter || code == std::string_view(back, size_t(length)))
            text.append(letter, text::encode(character, letter));
        else
            for (const char byte : code)
                text.append(letter, text::encode(firstByteCharacter + uint8_t(byte), letter));
    }
}

}

std::span<const CodePage> codePages() { return knownPages; }

std::string decodeText(std::string_view bytes, int codePage) {
    const auto converter = converterOf(codePage);
    if (converter.isNull()) return std::string(bytes);
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setToUCallBack(converter.getAlias(), keepBytes, nullptr, nullptr, nullptr, &error);
    std::u16string wide(2 * bytes.size(), 0);
    wide.resize(size_t(ucnv_toUChars(converter.getAlias(), wide.data(), int32_t(wide.size()), bytes.data(),
                                     int32_t(bytes.size()), &error)));
    std::string text = text::narrow(wide);
    if (ucnv_getMaxCharSize(converter.getAlias()) == 1 || encodeText(text, codePage).bytes == bytes) return text;
    return decodeWithTwins(bytes, converter.getAlias());
}

EncodedText encodeText(std::string_view text, int codePage) {
    const auto converter = converterOf(codePage);
    if (converter.isNull()) return {std::string(text), true};
    const std::u16string wide = text::widen(text);
    EncodedText encoded{std::string(2 * wide.size(), 0), true};
    UErrorCode error = U_ZERO_ERROR;
    ucnv_setFromUCallBack(converter.getAlias(), restoreByte, &encoded.isComplete, nullptr, nullptr, &error);
    encoded.bytes.resize(
        size_t(ucnv_fromUChars(converter.getAlias(), encoded.bytes.data(), int32_t(encoded.bytes.size()), wide.data(),
                               int32_t(wide.size()), &error)));
    return encoded;
}

}
