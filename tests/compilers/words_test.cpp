// The words of a language stand in several lists: its compiler's, its language service's, the editor's, which colours
// them, and that of the form for constants, which refuses them as names.

#include "basko/source/tokens.h"
#include "bevo/source/keywords.h"
#include "common/c/tokens.h"
#include "system/text.h"
#include "testing/files/locations.h"
#include "vexa/core/languages.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace {

// Of whatever stands between them: "#if as" + "dim"
std::set<std::string> wordsIn(std::string text) {
    std::ranges::replace_if(text, [](char c) { return !isalpha(c) && c != '#' && c != '_'; }, ' ');
    const std::vector<std::string> words = text::split(text, ' ');
    return {words.begin(), words.end()};
}

std::set<std::string> wordsOfTheForm() {
    const std::string script = files::readText(sourcePath("platforms/configurators/constants/constants.js"));
    const size_t begin = script.find('"', script.find("const keywords"));
    return wordsIn(script.substr(begin, script.find(')', begin) - begin));
}

std::set<std::string> colouredWords(EKvLang language) {
    return wordsIn(vexa::Languages()[language].keywordLists.front());
}

TEST(TheWordsOfBasic, AreInEveryList) {
    const std::set<std::string> coloured = colouredWords(EKvLang_Basic), refused = wordsOfTheForm();
    for (const Keyword& keyword : CKavorBasicTokenInfo::keywords()) {
        const std::string word = text::lower(keyword.text);
        const bool isDirective = word[0] == '#', isLiteral = word == "true" || word == "false";
        if (!isDirective && !isalpha(word[0])) continue;
        EXPECT_TRUE(coloured.contains(word) || word == "wstring") << word << " in vexa/core/languages.cpp";
        if (isDirective) continue;
        EXPECT_TRUE(refused.contains(word)) << word << " in constants.js";
        EXPECT_TRUE(isLiteral || kb::TokenStringMap::GetWordCode(word) != kb::tokenIdentifier)
            << word << " in basko/source/tokens.cpp";
    }
}

TEST(TheWordsOfC, AreInEveryList) {
    const std::set<std::string> coloured = colouredWords(EKvLang_C);
    for (int code = kc::keywordVoid; code <= kc::keywordDefault; ++code) {
        const std::string word(kc::GetCompilerTokenName(code).GetView());
        EXPECT_TRUE(coloured.contains(word)) << word << " in vexa/core/languages.cpp";
    }
}

}
