#include "simulator/network/http.h"

#include "system/text.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

constexpr ContentType allContentTypes[] = {
    {"HTM,HTML", "text/html", ContentType::page, true},
    {"TXT", "text/plain", ContentType::page, true},
    {"GIF", "image/gif"},
    {"JPG", "image/jpg"},
    {"SWF", "application/x-shockwave-flash"},
    {"PNG", "image/png"},
    {"ICO", "image/ico"},
    {"BMP", "image/bmp"},
    {"SVG", "image/svg+xml", ContentType::asset, true},
    {"JS", "text/javascript", ContentType::asset, true},
    {"JSON", "application/json", ContentType::asset, true},
    {"CSS", "text/css", ContentType::asset, true},
    {"WOFF2", "font/woff"},
    {"GZ", "application/octet-stream", ContentType::download},
    {"", "application/octet-stream", ContentType::download, true}, // all others
};

using text::isDigit;

// "261226100000" for both forms of a date.
std::string dateDigits(std::string_view date) {
    size_t comma = date.find(',');
    if (comma == date.npos) return {};
    date.remove_prefix(std::min(date.size(), comma + 2));
    bool hasLongYear = date.size() > 9 && isDigit(date[9]);
    size_t year = hasLongYear ? 9 : 7, time = year + 3;
    if (date.size() < time + 8) return {};
    size_t month = MatchName(date.substr(3, 3), "JAN,FEB,MAR,APR,MAY,JUN,JUL,AUG,SEP,OCT,NOV,DEC");
    std::string digits = text::format("%s%02d%s", date.substr(year, 2), month, date.substr(0, 2));
    for (size_t part : {time, time + 3, time + 6})
        digits += date.substr(part, 2);
    return digits;
}

}

const std::span<const ContentType> contentTypes(allContentTypes);

bool isSameInRequest(char wanted, char stored) {
    return wanted == '/' || wanted == '\x1C' || text::lowerLetter(wanted) == text::lowerLetter(stored);
}

size_t MatchName(std::string_view text, std::string_view list, char separator) {
    for (size_t number = 1;; ++number) {
        std::string_view entry = list.substr(0, list.find(separator));
        if (!text.empty() && std::ranges::equal(text, entry, isSameInRequest)) return number;
        if (entry.size() == list.size()) return 0;
        list.remove_prefix(entry.size() + 1);
    }
}

std::string DecodeUrl(std::string_view text, size_t limit) {
    std::string decoded;
    while (!text.empty() && decoded.size() < limit) {
        char c = text.front();
        text.remove_prefix(1);
        if (c == '%') {
            uint8_t code = 0;
            auto digits = text.substr(0, 2);
            auto end = std::from_chars(digits.begin(), digits.end(), code, 16).ptr;
            text.remove_prefix(size_t(end - digits.begin()));
            c = char(code);
        }
        decoded += c;
    }
    return decoded;
}

uint32_t ParseContentLength(std::string_view value) {
    uint32_t length = 0;
    for (char c : value) {
        if (!isDigit(c)) break;
        length = (length * 10 + uint32_t(c - '0')) & 0xFFFFFF;
    }
    return length;
}

bool CheckModifiedSince(std::string_view date, std::string_view buildTime) { return dateDigits(date) != buildTime; }

uint8_t contentTypeOf(std::string_view extension) {
    auto type = std::ranges::find_if(contentTypes.first(contentTypes.size() - 1),
                                     [&](const ContentType& each) { return MatchName(extension, each.extensions); });
    return uint8_t(type - contentTypes.begin());
}

std::string responseHeader(const ContentType& type, bool isCompressed, std::string_view buildTime) {
    std::string header = "HTTP/1.0 200 OK\r\n";
    if (type.use == ContentType::asset) header += "Date: Sat, 01-Jan-00 00:00:00\r\n";
    header += "Content-type: " + std::string(type.name);
    if (isCompressed) header += "\r\nContent-Encoding: gzip";
    if (type.use == ContentType::asset) header += "\r\nLast-modified: " + std::string(buildTime) + " GMT";
    return header + "\r\n\r\n";
}
