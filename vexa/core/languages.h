#pragma once
// What the editor and the debugger need to know of each of the four source languages.

#include "interfaces/modra.h"
#include "vexa/core/notification.h"

#include <array>
#include <optional>

namespace vexa {

struct StyleRow {
    int style;       // as the lexer numbers it
    uint32_t colour; // 0xRRGGBB
    bool isBold = false;
};

struct LanguageDefinition {
    EKvLang kind;
    const char* lexerName;
    std::vector<std::string> keywordLists;
    std::span<const StyleRow> styles;
    Ref<IClassFactory> watchCompilers;
    Ref<IKvLangFormatter> formatter;
};

// The names that a platform's header declares, each followed by a blank.
struct PlatformWords {
    std::string events, syscalls, objects, objectMethods, objectProperties, types, constants;
};

class Languages {
public:
    Languages();
    void CreateServices(); // throws the message with which start-up ends

    const LanguageDefinition& operator[](EKvLang kind) const { return records_.at(size_t(kind)); }

    void setPlatformWords(const PlatformWords& words);
    Notification<> keywordsChanged;

private:
    std::array<LanguageDefinition, 4> records_;
};

// Of a project item's type, "cheader"; none for what is no source.
std::optional<EKvLang> languageOfType(std::string_view itemType);

// BASIC or C, also for a page.
constexpr EKvLang codeLanguageOf(EKvLang kind) {
    return kind == EKvLang_C || kind == EKvLang_HtmlC ? EKvLang_C : EKvLang_Basic;
}

}
