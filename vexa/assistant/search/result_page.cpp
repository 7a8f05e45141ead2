#include "vexa/assistant/search/result_page.h"

#include "system/text.h"
#include "vexa/assistant/search/matching.h"

namespace vexa {
namespace {

using Rows = std::vector<ResultRow>;

constexpr const char* groupTitles[] = {"Project Files", "Procedures", "Variables & Constants", "Types", "Objects"};
constexpr const char *projectTitle = "Project Items", *platformTitle = "Platform Items";
constexpr size_t alwaysShown = 3;

// A title with its hits.
struct Block {
    const char* title;
    int group; // that its "Show all" names
    std::vector<const SearchHit*> hits = {};

    Block& operator+=(const std::vector<SearchHit>& more) {
        for (const SearchHit& hit : more)
            hits.push_back(&hit);
        return *this;
    }
};

std::vector<Block> blocksByKind(const SearchResults& results) {
    std::vector<Block> blocks;
    for (int group = 0; const SearchResults::Lists& lists : results.groups) {
        blocks.push_back({groupTitles[group], group});
        blocks.back() += lists.project;
        blocks.back() += lists.platform;
        ++group;
    }
    return blocks;
}

std::vector<Block> blocksByOrigin(const SearchResults& results) {
    std::vector<Block> blocks{{groupTitles[SearchResults::files], 0}, {projectTitle, 1}, {platformTitle, 2}};
    blocks[0] += results.groups[SearchResults::files].project;
    for (size_t group = SearchResults::procedures; group < SearchResults::groupCount; ++group) {
        blocks[1] += results.groups[group].project;
        blocks[2] += results.groups[group].platform;
    }
    return blocks;
}

std::vector<Block> blocksOf(const SearchResults& results, UstLayout layout) {
    return layout == UstLayout::twoGroups ? blocksByOrigin(results) : blocksByKind(results);
}

// Each block that is empty doubles the share of the others.
size_t limitOf(const std::vector<Block>& blocks, int rowCount) {
    return size_t(rowCount) / blocks.size()
           << std::ranges::count_if(blocks, [](auto& block) { return block.hits.empty(); });
}

void addAction(Rows& rows, std::string html, SearchAction action) {
    rows.push_back({.kind = ResultRow::entry, .html = std::move(html), .action = std::move(action)});
}

// Only where the project's and the platform's items are mixed do the latter say what they are.
void BuildGroupBlock(Rows& rows, const Block& block, ResultRow::Kind titleKind, UstLayout layout, size_t limit) {
    if (block.hits.empty()) return;
    rows.push_back({titleKind, escaped(block.title)});
    const size_t shown = std::min(block.hits.size(), std::max(limit, alwaysShown));
    for (const SearchHit* hit : std::span(block.hits).first(shown)) {
        const bool isMarked = hit->isOfPlatform() && layout == UstLayout::flat;
        rows.push_back({ResultRow::entry, hit->html, isMarked ? "[platform]" : hit->projectFile, hit});
    }
    if (shown < block.hits.size())
        addAction(rows, text::format("Show all %d...", block.hits.size()),
                  {.kind = SearchAction::showAll, .group = block.group});
}

void addTextActions(Rows& rows, const PageRequest& request) {
    const auto offer = [&](const char* format, SearchAction::Kind kind) {
        addAction(rows, text::format(format, escaped(request.query)), {kind, request.query});
    };
    rows.push_back({ResultRow::title, "File Search"});
    if (request.offersLine) offer("Goto Line <b>%s</b>", SearchAction::goToLine);
    offer("Find next <b>%s</b>", SearchAction::findNext);
    offer("Find <b>%s</b> in all files...", SearchAction::findInAllFiles);
    if (!request.offersChat) return;
    rows.push_back({ResultRow::title, "Manual"});
    offer("Ask for <b>%s</b> in chat...", SearchAction::askInChat);
}

void addNested(Rows& rows, const char* title, const SearchResults& results,
               std::vector<SearchHit> SearchResults::Lists::* list, size_t limit) {
    rows.push_back({ResultRow::title, title});
    for (int group = SearchResults::procedures; group < SearchResults::groupCount; ++group) {
        Block block{groupTitles[group], group};
        block += results.groups[size_t(group)].*list;
        BuildGroupBlock(rows, block, ResultRow::subtitle, UstLayout::nested, limit);
    }
    if (rows.back().kind == ResultRow::title) rows.pop_back();
}

}

Rows BuildPage(const SearchResults& results, const PageRequest& request) {
    Rows rows;
    if (request.query.empty()) return rows;
    addTextActions(rows, request);
    const std::vector<Block> blocks = blocksOf(results, request.layout);
    const size_t limit = limitOf(blocks, request.rowCount);
    if (request.layout == UstLayout::nested) {
        BuildGroupBlock(rows, blocks[SearchResults::files], ResultRow::title, request.layout, limit);
        addNested(rows, projectTitle, results, &SearchResults::Lists::project, limit);
        addNested(rows, platformTitle, results, &SearchResults::Lists::platform, limit);
    } else {
        for (const Block& block : blocks)
            BuildGroupBlock(rows, block, ResultRow::title, request.layout, limit);
    }
    return rows;
}

Rows ShowAllOfGroup(const SearchResults& results, UstLayout layout, int group) {
    Rows rows;
    addAction(rows, "Go back...", {SearchAction::goBack});
    BuildGroupBlock(rows, blocksOf(results, layout).at(size_t(group)), ResultRow::title, layout, SIZE_MAX);
    return rows;
}

}
