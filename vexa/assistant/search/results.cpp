#include "vexa/assistant/search/results.h"

#include "system/text.h"

namespace vexa {

static SearchResults::Group groupOf(SearchHit::Kind kind) {
    switch (kind) {
    case SearchHit::file: return SearchResults::files;
    case SearchHit::procedure: return SearchResults::procedures;
    case SearchHit::type: return SearchResults::types;
    case SearchHit::method:
    case SearchHit::property: return SearchResults::objects;
    default: return SearchResults::variables;
    }
}

void SearchResults::add(SearchHit hit) {
    Lists& lists = groups[groupOf(hit.kind)];
    (hit.isOfPlatform() ? lists.platform : lists.project).push_back(std::move(hit));
}

std::vector<SearchAction> actionsOf(const SearchHit& hit) {
    const bool isVariable = hit.kind == SearchHit::variable || hit.kind == SearchHit::local;
    const bool isMember = hit.kind == SearchHit::method || hit.kind == SearchHit::property;
    const bool isOwn = !hit.projectFile.empty() && !isMember;
    const std::pair<SearchAction::Kind, bool> offers[] = {
        {SearchAction::openFile, hit.kind == SearchHit::file},
        {SearchAction::addToWatch, isVariable || hit.kind == SearchHit::property},
        {SearchAction::goToDefinition, isOwn},
        {SearchAction::showInBrowser, isOwn && (isVariable || hit.kind == SearchHit::procedure)},
        {SearchAction::openInDocs, isMember},
        {SearchAction::findInThisFile, true},
        {SearchAction::findInAllFiles, true},
    };
    std::vector<SearchAction> actions;
    for (const auto& [kind, isOffered] : offers)
        if (isOffered) actions.push_back({kind, hit.name, hit.place});
    return actions;
}

std::string labelOf(const SearchAction& action) {
    switch (action.kind) {
    case SearchAction::openFile: return "Open this File";
    case SearchAction::goToDefinition: return "Go to Definition";
    case SearchAction::findInThisFile: return text::format("Find \"%s\" in this file", action.text);
    case SearchAction::findInAllFiles: return text::format("Find \"%s\" in all files", action.text);
    case SearchAction::addToWatch: return "Add to Watch";
    case SearchAction::openInDocs: return "Open in Docs";
    case SearchAction::showInBrowser: return "Show in Browser";
    default: return {};
    }
}

}
