#pragma once
// Looks for a text among the project's files, its code items, and the locals at the caret.

#include "vexa/assistant/search/matching.h"
#include "vexa/assistant/search/results.h"

#include <map>
#include <unordered_set>

namespace vexa {

bool isBrowserIdle(); // while it is not, asking it for items would wait

class SearchQuery {
public:
    SearchQuery(std::string text, SearchResults& results); // which it adds to

    void SearchProjectFiles();
    void SearchCodeItems(); // waits for the code browser
    void SearchLocals();

private:
    void SearchObjectMembers(IKvObject& object);
    void AddCodeItem(IKvSrcItem& item, SearchHit::Kind kind, std::string name, TextRange match);
    const std::string& GetDeclaringProjectFile(const std::string& path);

    const std::string text_;
    const NameMatcher matcher_;
    SearchResults& results_;
    std::unordered_set<const IKvSrcItem*> listedMembers_;
    std::map<std::string, std::string> projectFiles_; // by path
};

}
