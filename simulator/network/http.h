#pragma once
// The texts of HTTP: what requests say and how responses begin.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// How names in requests are compared: without regard to the case of A to Z, and "/" stands for any character.
bool isSameInRequest(char wanted, char stored);

// Entry number of `text` in a list such as "GET ,POST "; 0 when it is missing.
size_t MatchName(std::string_view text, std::string_view list, char separator = ',');

// "a%20b" is "a b". No longer than `limit`.
std::string DecodeUrl(std::string_view text, size_t limit);

// "1234" and whatever follows; counted in 24 bits.
uint32_t ParseContentLength(std::string_view value);

// Is what was built at `buildTime`, "261226100000", another than that of "Sat, 26 Dec 2026 10:00:00 GMT" or "Sat,
// 26-Dec-26 10:00:00 GMT"? It may be older, when two applications take turns. Yes if the date can't be read.
bool CheckModifiedSince(std::string_view date, std::string_view buildTime);

// Kinds of files, by their names' extensions.
struct ContentType {
    enum Use : uint8_t {
        page,  // made when it is asked for, with a page of its own for what is missing
        asset, // the same until the next build, and kept by browsers; but with code it is a page
        download,
    };
    std::string_view extensions, name;
    Use use = asset;
    bool mayHoldCode = false; // of the application, behind markers in the text
};
extern const std::span<const ContentType> contentTypes;
constexpr uint8_t contentHtml = 0;
uint8_t contentTypeOf(std::string_view extension);

std::string responseHeader(const ContentType& type, bool isCompressed, std::string_view buildTime);
