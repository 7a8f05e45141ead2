#include "vexa/core/page_setup.h"

#include "system/host.h"
#include "system/path.h"
#include "system/text.h"

namespace vexa {

void PageSetup::exchange(CSettingsHelper section) {
    section.binary("Margins", margins);
    for (auto [name, line] : {std::pair<std::string, Line*>{"Header", &header}, {"Footer", &footer}}) {
        section(name + "Format", line->format);
        section("DoOutline" + name, line->isOutlined);
        section(name + "Color", line->colour);
        section.binary(name + "Font", line->font);
    }
}

static std::string expand(char code, std::string_view path, int page, const std::tm& now) {
    switch (code) {
    case 'p': return std::to_string(page);
    case 'f': return std::string(path::fileNameOf(path));
    case 'F': return std::string(path);
    case 'h': return text::format("%02d", now.tm_hour);
    case 'H': return std::to_string((now.tm_hour + 11) % 12 + 1);
    case 't': return now.tm_hour < 12 ? "a" : "p";
    case 'T': return now.tm_hour < 12 ? "A" : "P";
    case 'm': return text::format("%02d", now.tm_min);
    case 's': return text::format("%02d", now.tm_sec);
    case 'Y': return text::format("%04d", now.tm_year + 1900);
    case 'M': return text::format("%02d", now.tm_mon + 1);
    case 'D': return text::format("%02d", now.tm_mday);
    case 'N': return std::string("JanFebMarAprMayJunJulAugSepOctNovDec").substr(size_t(now.tm_mon) * 3, 3);
    case 'W': return std::string("SunMonTueWedThuFriSat").substr(size_t(now.tm_wday) * 3, 3);
    default: return {code};
    }
}

PageHeader FormatPageHeader(std::string_view format, std::string_view path, int page) {
    const std::tm now = Host::current().localTime(Host::current().time());
    PageHeader header;
    std::string* part = &header.left;
    for (size_t at = 0; at < format.size(); ++at) {
        if (format[at] != '%') {
            *part += format[at];
        } else if (++at < format.size()) {
            switch (format[at]) {
            case 'l': part = &header.left; break;
            case 'c': part = &header.centre; break;
            case 'r': part = &header.right; break;
            default: *part += expand(format[at], path, page, now);
            }
        }
    }
    return header;
}

}
