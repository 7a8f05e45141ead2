#pragma once

#include "testing/parsing/parsing.h"

#include <gmock/gmock.h>

inline std::string formatItem(const Ref<IKvSrcItem>& item, LONG format = 0, LONG hiArg = -1) {
    return servedBasic.formatItem(item, format, hiArg);
}
inline std::string formatType(const Ref<IKvType>& type, LONG format = 0) {
    return servedBasic.formatType(type, format);
}

struct Parsing : LanguageParsing {
    explicit Parsing(const Ref<IKvModule>& imported = nullptr, std::string path = "/project/main.kbs",
                     size_t dataAddressSize = 4)
        : LanguageParsing(servedBasic, imported, path, dataAddressSize) {}

    Parsing& parse(std::string_view text, EKvParse kind = EKvParse_Module) {
        return LanguageParsing::parse(text, kind), *this;
    }
};

struct Case {
    std::string text, outcome;
};

extern const char* const exampleText;
extern const char* const everyConstruct; // which the compiler takes, on top of the platform
