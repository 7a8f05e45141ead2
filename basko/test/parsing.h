#pragma once
// A text through the parser's class, and what came of it in words.

#include "common/model/lists.h"
#include "interfaces/basko.h"
#include "interfaces/sybra.h"
#include "system/calls.h"
#include "system/text.h"

#include <gmock/gmock.h>

using Words = std::vector<std::string>;

std::string join(const Words& words, std::string_view separator = " ");
std::string repeated(std::string_view text, size_t times);

Ref<IKvModule> platformModule(); // of the simulator, with data addresses of 4 bytes

std::string formatItem(const Ref<IKvSrcItem>& item, LONG format = 0, LONG hiArg = -1);
std::string formatType(const Ref<IKvType>& type, LONG format = 0);
std::string valueOf(const Ref<IKvSrcItem>& constant); // as BASIC: 16, 1.5, "a\x0a"; "none" without one

struct Parsing {
    // The module imports the given one and has its macros, as the code browser arranges it.
    explicit Parsing(const Ref<IKvModule>& imported = nullptr, std::string path = "/project/main.kbs",
                     size_t dataAddressSize = 4);

    Parsing& parse(std::string_view text, EKvParse kind = EKvParse_Module);
    std::string ask(EKvCodeAssist question, std::string_view text, LONG line, LONG column);
    std::string ask(EKvCodeAssist question,
                    std::string textWithCaret); // "|" is the marker; without one it is at the end

    Ref<IKvSrcItem> item(std::string_view name) const; // "lamp.play"; null when there is none
    std::string marks() const;                         // "9:10+6 11:0+1"
    std::string globals() const;                       // as they are formatted, with "; " between them
    std::string excluded() const;                      // "1:0-2:0"

    const std::string path;
    const Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    const Ref<IKvParser> parser = com::create<IKvParser>(CLSID_KvBasicParser);
};

struct Case {
    std::string text, outcome;
};

extern const char* const exampleText;
extern const char* const everyConstruct; // which the compiler takes, on top of the platform
