#include "vexa/project/platforms/definitions.h"

#include "common/tools/defines.h"
#include "system/text.h"

#include <algorithm>

namespace vexa {

namespace {

Definitions definitionsAmong(const std::vector<std::string>& options, std::string_view letters) {
    Definitions definitions;
    for (const std::string& option : harmlessOptions(options, letters)) {
        const std::string definition = option.substr(2);
        const size_t equals = definition.find('=');
        if (equals == 0) continue;
        definitions[definition.substr(0, equals)] = equals == definition.npos ? "" : definition.substr(equals + 1);
    }
    return definitions;
}

// So that splitOptions gives the text back.
std::string escaped(std::string_view text) {
    std::string result;
    for (const char c : text)
        result += c == '"' ? "\\\"" : std::string(1, c);
    if (result.find_first_of(" \t") == result.npos) return result;
    result.insert(result.find_last_not_of('\\') + 1, "\""); // a backslash before it would escape it
    return '"' + result;
}

}

Definitions definitionsIn(std::string_view text) { return definitionsAmong(splitOptions(text), "d"); }

ParsedDefinitions ParseDefinitions(std::string_view text, const CPlatformDesc& platform) {
    const std::vector<std::string> options = splitOptions(text);
    ParsedDefinitions parsed;
    for (const auto& [name, value] : definitionsAmong(options, "dD"))
        (platform.findDefinition(name) ? parsed.platform : parsed.custom)[name] = value;
    parsed.headers = harmlessOptions(options, "ipf");
    return parsed;
}

void ParsedDefinitions::addDefaults(const CPlatformDesc& of) {
    for (const CPlatformDefine& definition : of.definitions)
        platform.emplace(definition.name, definition.value);
}

std::string BuildDefinitions(const Definitions& definitions, const std::vector<std::string>& headers) {
    std::vector<std::string> options;
    for (const auto& [name, value] : definitions)
        options.push_back("/d" + escaped(name) + (value.empty() ? "" : "=" + escaped(value)));
    std::ranges::transform(headers, std::back_inserter(options), escaped);
    return text::join(options, " ");
}

std::string MergeProjectDefinitions(std::string_view text, const CPlatformDesc& platform) {
    ParsedDefinitions parsed = ParseDefinitions(text, platform);
    parsed.addDefaults(platform);
    return std::string(
        text::trim(BuildDefinitions(parsed.platform) + " " + BuildDefinitions(parsed.custom, parsed.headers)));
}

}
