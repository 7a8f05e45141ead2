#include "guide/guide.h"

#include "guide/references.h"
#include "system/files.h"
#include "system/path.h"
#include "system/process.h"

#include <algorithm>
#include <filesystem>
#include <regex>

namespace {

constexpr std::string_view pageOrder[] = {"basic", "c", "device", "objects", "messages"};

// As far as a QTextBrowser understands it.
constexpr const char* head = R"(<!DOCTYPE html>
<meta charset="utf-8">
<style>
h1 { font-size: x-large; font-weight: 500; }
h2 { font-size: large; margin-top: 24px; }
h3 { font-size: medium; margin-top: 18px; }
p, li { line-height: 120%; }
pre { background-color: rgba(128, 128, 128, 0.1); margin-left: 12px; }
table { border-collapse: collapse; margin-top: 8px; }
th { text-align: left; }
th, td { padding: 3px 14px 3px 0; border-bottom: 1px solid #c8ccd0; }
a { text-decoration: none; }
</style>
)";

template <class Change> std::string replaceEach(const std::string& text, const std::regex& pattern, Change change) {
    std::string result;
    auto rest = text.begin();
    for (std::sregex_iterator match(text.begin(), text.end(), pattern), end; match != end; ++match) {
        result.append(rest, (*match)[0].first) += change(*match);
        rest = (*match)[0].second;
    }
    return result.append(rest, text.end());
}

std::string plainText(const std::string& html) {
    static const std::regex markup("<[^>]*>|&(\\w+);");
    static const std::map<std::string, std::string> characters{
        {"", ""}, {"lt", "<"}, {"gt", ">"}, {"amp", "&"}, {"quot", "\""}};
    return replaceEach(html, markup, [](const std::smatch& match) { return characters.at(match[1]); });
}

// What sites that show Markdown make of a heading, so that links work there too.
std::string anchorOf(const std::string& html) {
    std::string anchor;
    for (const char c : text::lower(plainText(html)))
        if (c == ' ' || c == '-' || c == '_' || std::isalnum(uint8_t(c))) anchor += c == ' ' ? '-' : c;
    return anchor;
}

std::vector<std::string> codeSpans(const std::string& html) {
    static const std::regex span("<code>(.*?)</code>");
    std::vector<std::string> spans;
    for (std::sregex_iterator match(html.begin(), html.end(), span), end; match != end; ++match)
        spans.push_back(plainText((*match)[1]));
    return spans;
}

// In the repository a link leads to the source of a page, or to what a reference is made from.
std::string withLinksToPages(const std::string& html) {
    static const std::regex link(R"((href|src)="([^"#:]+)(?=[#"]))");
    return replaceEach(html, link, [](const std::smatch& match) {
        const std::string target = match[2];
        const path::Parts parts = path::split(target);
        std::string file(path::fileNameOf(target));
        if (parts.extension == ".md") file = std::string(parts.name) + ".htm";
        if (file == "simulator.kph") file = "objects.htm";
        if (file == "commands.cpp") file = "keys.htm";
        return match.str(1) + "=\"" + file;
    });
}

// The help window doesn't shrink pictures by itself.
std::string withFittingPictures(const std::string& html, const std::string& folder) {
    static const std::regex picture(R"re(<img src="([^"]+)")re");
    constexpr int widest = 680, widthInFile = 18; // the low half of a PNG's width
    return replaceEach(html, picture, [&](const std::smatch& match) {
        const std::vector<uint8_t> file = files::read(folder + match.str(1));
        const int width = file.at(widthInFile) << 8 | file.at(widthInFile + 1);
        return text::format("%s width=\"%d\"", match.str(), std::min(width, widest));
    });
}

}

Guide::Guide(std::string converter, std::string_view folder)
    : converter_(std::move(converter)), folder_(path::join(folder, "")) {}

void Guide::make(std::string_view repository) {
    files::makeFolders(folder_);
    std::map<std::string, std::string> pages{
        {"objects", objectReference(files::readText(path::join(repository, "platforms/simulator/simulator.kph")))},
        {"keys", keyReference()},
    };
    for (const std::filesystem::path& file :
         std::filesystem::recursive_directory_iterator(path::join(repository, "docs"))) {
        if (!files::exists(file.string())) continue; // Emacs' mark of one that it edits
        if (file.extension() == ".md") pages[file.stem()] = files::readText(file.string());
        if (file.extension() == ".png") files::replace(folder_ + file.filename().string(), files::read(file.string()));
    }
    for (const std::string_view name : pageOrder)
        addPage(std::string(name), pages.extract(std::string(name)).mapped());
    for (const auto& [name, markdown] : pages)
        addPage(name, markdown);

    for (const auto& [keyword, place] : keywordsOfC_)
        if (const auto [other, isOnly] = keywords_.emplace(keyword, place); !isOnly)
            keywords_.emplace(keyword + " (C)", place);
    std::string index;
    for (const auto& [keyword, place] : keywords_)
        index += keyword + "=" + place + "\n";
    files::replace(folder_ + "keywords.txt", index);
}

void Guide::addPage(const std::string& name, std::string_view markdown) {
    const std::string page = name + ".htm";
    files::replace(folder_ + page, markdown);
    const process::Result html = process::run({converter_, "--extension", "table", folder_ + page});
    if (html.exitCode) throw std::runtime_error(html.output);
    files::replace(folder_ + page,
                   head + withAnchors(page, withFittingPictures(withLinksToPages(html.output), folder_)));
}

std::string Guide::withAnchors(const std::string& page, std::string html) {
    static const std::regex place("(<h[1-3]>|<tr>\n<td>)(.*)(?=</(h[1-3]|td)>)");
    static const std::regex word("[#A-Za-z_][\\w. #]*");
    int rows = 0;
    bool isOfC = false;
    return replaceEach(html, place, [&](const std::smatch& match) {
        const bool isHeading = match.str(1).starts_with("<h");
        std::vector<std::string> keywords = codeSpans(match[2]);
        if (isHeading && keywords.empty())
            keywords = {plainText(match[2])};
        else
            std::erase_if(keywords, [](const std::string& span) { return !std::regex_match(span, word); });
        if (keywords.empty() && !isHeading) return match.str();
        if (match.str(1) == "<h1>" || match.str(1) == "<h2>")
            isOfC = page == "c.htm" || plainText(match[2]) == "Messages of the C compiler";

        const std::string anchor = isHeading ? anchorOf(match[2]) : "row" + std::to_string(++rows);
        for (const std::string& keyword : keywords)
            (isOfC ? keywordsOfC_ : keywords_).emplace(keyword, page + "#" + anchor);
        return match.str(1) + "<a name=\"" + anchor + "\"></a>" + match.str(2);
    });
}
