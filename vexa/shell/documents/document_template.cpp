#include "vexa/shell/documents/document_template.h"

#include "vexa/core/code_pages.h"
#include "vexa/core/file_names.h"
#include "vexa/shell/application.h"

namespace vexa {

bool CVexaDocTemplate::offersFormat(std::string_view key, const std::string& fileName) const {
    return formats && std::ranges::any_of(formats(fileName), [&](const Format& format) { return format.key == key; });
}

std::string CVexaDocTemplate::preferredFormat(const std::string& fileName) const {
    const std::string format = defaultFormat ? defaultFormat(fileName) : "";
    return format.empty() ? rememberedFormat : format;
}

bool CVexaDocTemplate::CreateNewFile(std::string& path, const std::string& format) const {
    if (path::extensionOf(path).empty() && !extensions.empty()) path += extensions.front();
    return createContent ? createContent(path, format) : CreateNewFileChecked(app().user, path, false);
}

static std::vector<CVexaDocTemplate::Format> encodings(const std::string&) {
    std::vector<CVexaDocTemplate::Format> formats;
    for (const CodePage& page : codePages())
        formats.push_back({page.description, std::to_string(page.number)});
    return formats;
}

std::vector<CVexaDocTemplate> RegisterTemplates() {
    const auto textKind = [](const char* kind, const char* description, std::vector<std::string> extensions) {
        return CVexaDocTemplate{kind, description, std::move(extensions), "65001", {}, encodings};
    };
    return {
        textKind("basic", "Basic Source File", {".kbs"}),
        textKind("header", "Basic Header File", {".kbh", ".kph"}),
        textKind("c", "C Source File", {".kc", ".c"}),
        textKind("cheader", "C Header File", {".kh", ".h"}),
        textKind("html", "HTML File (BASIC)", {".html", ".htm"}),
        textKind("htmlc", "HTML File (C)", {".html", ".htm"}),
        {"binary", "Binary File", {}},
        textKind("text", "Text File", {".txt", ".cfg", ".js", ".vbs", ".css", ".ini"}),
        {"xtext", "Configuration File", {".xtxt"}},
    };
}

}
