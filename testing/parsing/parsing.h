#pragma once
// A text through the parser's class of a language service, and what came of it in words.

#include "common/model/lists.h"
#include "interfaces/basko.h"
#include "interfaces/celko.h"
#include "interfaces/sybra.h"
#include "system/calls.h"
#include "system/text.h"

using Words = std::vector<std::string>;

inline std::string join(const Words& words, std::string_view separator = " ") { return text::join(words, separator); }
std::string repeated(std::string_view text, size_t times);

struct ServedLanguage {
    std::string formatItem(const Ref<IKvSrcItem>& item, LONG format = 0, LONG hiArg = -1) const;
    std::string formatType(const Ref<IKvType>& type, LONG format = 0) const;

    CLSID parser, formatter;
    const char* separator; // between formatted items
};
inline constexpr ServedLanguage servedBasic{CLSID_KvBasicParser, CLSID_KvBasicLangFormatter, "; "};
inline constexpr ServedLanguage servedC{CLSID_KvCParser, CLSID_KvCLangFormatter, " "};

Ref<IKvModule> platformModule(); // of the simulator, with data addresses of 4 bytes
Ref<IKvModule> loadObject(const std::string& path);

std::string valueOf(const Ref<IKvSrcItem>& constant); // 16, 1.5, "a\x0a"; "none" without one

struct LanguageParsing {
    // The module imports the given one and has its macros, as the code browser arranges it.
    LanguageParsing(const ServedLanguage& language, const Ref<IKvModule>& imported, std::string path,
                    size_t dataAddressSize = 4);

    LanguageParsing& parse(std::string_view text, EKvParse kind = EKvParse_Module);
    std::string ask(EKvCodeAssist question, std::string_view text, LONG line, LONG column);
    // "|" is the marker; without one it is at the end.
    std::string ask(EKvCodeAssist question, std::string textWithCaret);

    Ref<IKvSrcItem> item(std::string_view name) const; // "lamp.play"; null when there is none
    std::string marks() const;                         // "9:10+6 11:0+1"
    std::string globals() const;                       // as they are formatted, and constants as "a = 16"
    std::string excluded() const;                      // "1:0-2:0"
    std::vector<LONG> reparsePoints() const;

    const ServedLanguage& language;
    const std::string path;
    const Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    const Ref<IKvParser> parser = com::create<IKvParser>(language.parser);
};
