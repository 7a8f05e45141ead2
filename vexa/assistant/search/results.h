#pragma once
// What the search bar has found. It is all texts and positions: the code browser's items are replaced at every parse.

#include "vexa/editor/items/code_items.h"
#include "vexa/editor/items/images.h"

#include <array>
#include <vector>

namespace vexa {

struct SearchHit {
    enum Kind { file, procedure, variable, local, constant, type, method, property };

    Kind kind;
    std::string name; // "main.kbs", "show_number", "display.print"
    std::string html; // the name or the declaration, with the part that matched in bold
    CodeImage image = CodeImage::none;
    SourcePlace place = {};
    std::string projectFile = {}; // the name of the one that declares it

    bool isOfPlatform() const { return kind != file && projectFile.empty(); }
};

struct SearchResults {
    enum Group { files, procedures, variables, types, objects, groupCount };
    struct Lists {
        std::vector<SearchHit> project, platform;
    };

    void add(SearchHit hit);

    std::array<Lists, groupCount> groups;
};

struct SearchAction {
    enum Kind {
        showAll,
        openFile,
        goToDefinition,
        findInThisFile,
        findInAllFiles,
        addToWatch,
        openInDocs,
        goBack,
        findNext,
        goToLine,
        showInBrowser,
        askInChat,
    };

    Kind kind;
    std::string text = {}; // a name, or the query
    SourcePlace place = {};
    int group = 0; // to show all of
};

std::vector<SearchAction> actionsOf(const SearchHit& hit); // the first is what Enter does
std::string labelOf(const SearchAction& action);           // of one of those

}
