#include "vexa/forms/handlers.h"

#include "system/files.h"
#include "system/ini.h"
#include "system/path.h"
#include "vexa/core/file_names.h"

#include <algorithm>

namespace vexa {

namespace {

constexpr size_t longestValue = 255;

// The name comes from a project file, which must not have a script run from anywhere else.
bool isPlainName(std::string_view name) {
    return !name.empty() && name != "." && name != ".." && std::ranges::none_of(name, path::isSeparator);
}

std::optional<ini::File> descriptionIn(const std::string& folder) {
    const std::vector<std::string> names = files::list(folder, "*.ini");
    if (names.empty() || names.front().ends_with('/')) return {};
    try {
        return ini::File::load(folder + '/' + names.front());
    } catch (const errors::SystemError&) {
        return {};
    }
}

}

std::string XTextHandler::complaint() const { return text::format("x-text handler not found or invalid (%s)", error); }

XTextHandler ReadXTextHandlerIni(const std::string& root, const std::string& name) {
    XTextHandler handler;
    handler.name = name;
    handler.folder = std::string(path::withoutEndSeparators(root)) + '/' + name;
    const auto description = isPlainName(name) ? descriptionIn(handler.folder) : std::nullopt;
    if (!description) {
        handler.error = "ini file was not found.";
        return handler;
    }
    const auto value = [&](std::string_view key) { return description->text("xtext", key).substr(0, longestValue); };
    const auto file = [&](std::string_view key) {
        const std::string path = handler.folder + '/' + value(key);
        return files::isFile(path) ? files::find(path) : "";
    };
    handler.description = value("description");
    handler.script = file("script");
    handler.html = file("html");
    handler.templateFile = file("template");
    if (handler.script.empty())
        handler.error = "script file name is empty.";
    else if (handler.html.empty())
        handler.error = "HTML file name is empty.";
    return handler;
}

std::vector<XTextHandler> ScanHandlers(const std::string& root) {
    std::vector<XTextHandler> handlers;
    for (const std::string& entry : files::list(root))
        if (entry.ends_with('/')) handlers.push_back(ReadXTextHandlerIni(root, entry.substr(0, entry.size() - 1)));
    std::erase_if(handlers, std::not_fn(&XTextHandler::isUsable));
    return handlers;
}

bool CreateFromTemplate(User& user, const std::string& path, const XTextHandler& handler) {
    const auto refuse = [&](std::string_view reason) {
        user.tell(reason);
        return false;
    };
    if (!handler.isUsable()) return refuse(handler.complaint());
    if (handler.templateFile.empty()) return CreateNewFileChecked(user, path, false);

    std::string content;
    try {
        content = files::readText(handler.templateFile);
    } catch (const errors::SystemError&) {
        return refuse("Unable to open template file");
    }
    if (files::isFile(path) && !mayOverwrite(user, path)) return false;
    try {
        files::replace(path, content, files::Links::replace);
    } catch (const errors::SystemError&) {
        return refuse("Unable to create new file");
    }
    return true;
}

std::string readDataFile(std::string_view path) {
    return std::string(text::withoutByteOrderMark(files::readText(path).c_str()));
}

}
