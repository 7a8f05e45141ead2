#pragma once
// The lexer objects. They keep word lists and properties; of a text they remember nothing but what stands in its
// styles, fold levels and line states.

#include "colra/word_list.h"
#include "interfaces/colra.h"

#include <array>
#include <map>

namespace colra {

constexpr int restyleNothing = -1, restyleAll = 0;

// No exception leaves the plug-in.
template <class Work> void reportingFailure(IDocument& document, Work work) {
    try {
        work();
    } catch (...) {
        document.SetErrorStatus(errorStatusFailure);
    }
}

class LexKvBase : public ILexer {
public:
    using WordLists = std::array<WordList, 17>;

    int Version() const override { return 0; }
    void Release() override { delete this; }
    const char* PropertyNames() override { return ""; }
    int PropertyType(const char*) override { return 0; }
    const char* DescribeProperty(const char*) override { return ""; }
    int PropertySet(const char* key, const char* value) override;
    const char* DescribeWordListSets() override { return ""; }
    int WordListSet(int n, const char* text) override;
    void Fold(int, int, int, IDocument*) override {}
    void* PrivateCall(int, void*) override { return nullptr; }

protected:
    virtual ~LexKvBase() = default;
    int property(std::string_view key, int standard) const;

    WordLists lists_;

private:
    std::map<std::string, std::string, std::less<>> properties_;
};

class LexKvBasic final : public LexKvBase {
public:
    void Lex(int startPos, int length, int initStyle, IDocument* document) override;
};

// Pages with BASIC. It folds while it colours.
class LexKvHtml final : public LexKvBase {
public:
    void Lex(int startPos, int length, int initStyle, IDocument* document) override;
};

// C, and pages with C.
class LexKvC final : public ILexer {
public:
    using WordLists = std::array<WordList, 9>;

    explicit LexKvC(bool isHtml) : isHtml_(isHtml) {}

    int Version() const override { return 0; }
    void Release() override { delete this; }
    const char* PropertyNames() override { return nullptr; }
    int PropertyType(const char*) override { return -1; }
    const char* DescribeProperty(const char*) override { return nullptr; }
    int PropertySet(const char* key, const char* value) override;
    const char* DescribeWordListSets() override { return nullptr; }
    int WordListSet(int n, const char* text) override;
    void Lex(int startPos, int length, int initStyle, IDocument* document) override;
    void Fold(int startPos, int length, int initStyle, IDocument* document) override;
    void* PrivateCall(int, void*) override { return nullptr; }

private:
    bool isHtml_, folds_ = false;
    WordLists lists_;
};

}
