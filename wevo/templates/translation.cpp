#include "wevo/templates/translation.h"

#include "system/path.h"
#include "system/text.h"
#include "wevo/engine/source_file.h"

#include <algorithm>

namespace {

constexpr std::u16string_view includeKeyword = u"#include";
constexpr char16_t outputMark = u'%';
constexpr size_t nowhere = std::u16string_view::npos;

size_t findMarker(std::u16string_view text, std::u16string_view marker) {
    return marker.empty() ? nowhere : text.find(marker);
}

int lineBreaksIn(std::u16string_view text) { return int(std::ranges::count(text, u'\n')); }

}

Translation::Translation(std::u16string_view html, const std::u16string& file, const TemplateSyntax& syntax)
    : generator_(syntax.docGenName.empty() ? u"" : syntax.docGenName + u"."), place_{file} {
    if (findMarker(html, syntax.startMarker) == nowhere) return;
    while (!html.empty()) {
        addBlock(take(html, findMarker(html, syntax.startMarker)));
        take(html, syntax.startMarker.size());
        const bool isOutput = html.starts_with(outputMark);
        take(html, isOutput);
        const std::u16string_view code = html.substr(0, findMarker(html, syntax.endMarker));
        if (isOutput)
            addOutput(code);
        else
            addCode(code);
        html.remove_prefix(code.size());
        take(html, syntax.endMarker.size());
    }
}

// The ";" keeps code that begins with "(" from being read as a call of this line.
void Translation::addBlock(std::u16string_view text) {
    addLines(text::formatWide("%sWriteBlock(%d);", generator_, blocks.size()));
    blocks.emplace_back(text);
}

void Translation::addOutput(std::u16string_view expression) {
    lineMap_.push_back({scriptLine_, place_});
    addLines(generator_ + u"Write(" + std::u16string(take(expression, nowhere)) + u");");
}

void Translation::addCode(std::u16string_view code) {
    while (!code.empty()) {
        lineMap_.push_back({scriptLine_, place_});
        addLines(take(code, code.find(includeKeyword)));
        if (!code.empty()) include(code);
    }
}

// #include "tools.js"
void Translation::include(std::u16string_view& code) {
    const TemplatePlace directive = place_;
    take(code, code.find_first_not_of(u" \t\r\n\v\f", includeKeyword.size()));
    const size_t closingQuote = code.find(u'"', 1);
    if (!code.starts_with(u'"') || closingQuote == nowhere)
        throw TemplateError{directive, u"Invalid include directive"};
    std::string name = text::narrow(take(code, closingQuote + 1).substr(1, closingQuote - 1));
    std::erase(name, '\0');

    const std::string file = path::full(std::string(path::folderOf(text::narrow(place_.file))) + name);
    const std::optional<std::u16string> included = readSourceFile(file);
    if (!included) throw TemplateError{directive, u"Unable to open file"};
    lineMap_.push_back({scriptLine_, {text::widen(file)}});
    addLines(*included);
}

void Translation::addLines(std::u16string_view text) {
    script.append(text).append(u"\r\n");
    scriptLine_ += lineBreaksIn(text) + 1;
}

// Takes the start off a part of the template, and counts its lines.
std::u16string_view Translation::take(std::u16string_view& text, size_t length) {
    const std::u16string_view taken = text.substr(0, length);
    text.remove_prefix(taken.size());
    place_.line += lineBreaksIn(taken);
    return taken;
}

TemplatePlace Translation::placeOf(int scriptLine) const {
    if (scriptLine < 0) return {place_.file, scriptLine};
    const auto next = std::ranges::upper_bound(lineMap_, scriptLine, {}, &Stretch::scriptLine);
    if (next == lineMap_.begin()) return {u"(*)" + place_.file, scriptLine};
    const Stretch& stretch = next[-1];
    return {stretch.start.file, stretch.start.line + scriptLine - stretch.scriptLine};
}
