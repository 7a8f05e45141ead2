#include "common/platforms/description.h"

#include "system/files.h"
#include "system/ini.h"
#include "system/path.h"
#include "system/text.h"

#include <algorithm>
#include <filesystem>

namespace {

// The name comes from a project, and must lead neither out of the platforms folder nor to that folder itself.
bool isFolderName(std::string_view name) {
    return !name.empty() && name != "." && name.find("..") == name.npos &&
           std::none_of(name.begin(), name.end(), path::isSeparator);
}

// Windows show these.
bool hasEndlessText(const ini::File& file) {
    return file.findEndless({"version", "description", "name", "device", "browsedlg", "params", "define", "value"});
}

// "transport1", "transport2", ... up to the first that lacks the key.
std::vector<std::string> numberedSections(const ini::File& file, const std::string& stem, std::string_view key) {
    std::vector<std::string> sections;
    for (;;) {
        std::string section = stem + std::to_string(sections.size() + 1);
        if (file.text(section, key).empty()) return sections;
        sections.push_back(std::move(section));
    }
}

void ReadKeys(const ini::File& file, CPlatformDesc& platform) {
    const auto text = [&](const char* key) { return file.text("platform", key); };
    const auto size = [&](const char* key) {
        return text(key).empty() ? std::nullopt : std::optional(ParseSize(text(key)));
    };
    const auto count = [&](const char* key) {
        const int64_t number = file.number("platform", key);
        return number ? number : 16;
    };
    platform.version = text("version");
    platform.description = text("description");
    platform.defines = text("defines");
    platform.ram = size("ram");
    platform.rom = size("rom");
    platform.sector = size("sector").value_or(0);
    platform.maxCodeBreakpoints = count("maxcodebreakpoints");
    platform.codeBits = count("codebits");
    platform.dataBits = count("databits");
}

// [define1] define=A value=0   [define1.option1] value=0 description=Off
void ReadDefines(const ini::File& file, CPlatformDesc& platform) {
    for (const std::string& section : numberedSections(file, "define", "define")) {
        auto& list = file.number(section, "readonly") == 1 ? platform.readOnlyDefinitions : platform.definitions;
        list.push_back(
            {file.text(section, "define"), file.text(section, "description"), file.text(section, "value"), {}});
        for (const std::string& option : numberedSections(file, section + ".option", "value"))
            list.back().options.push_back({file.text(option, "value"), file.text(option, "description")});
    }
}

// [defineimports] import1=..\shared.ini
void ReadImports(const ini::File& file, CPlatformDesc& platform) {
    constexpr int mostImports = 100; // a stranger's could go on for hours
    for (int number = 1; number <= mostImports; ++number) {
        const std::string name = file.text("defineimports", "import" + std::to_string(number));
        if (name.empty()) return;
        try {
            const ini::File imported = ini::File::load(path::full(name, platform.folder));
            if (!hasEndlessText(imported)) ReadDefines(imported, platform);
        } catch (const errors::SystemError&) {
            // One that is missing adds nothing.
        }
    }
}

void readTransports(const ini::File& file, CPlatformDesc& platform) {
    for (const std::string& section : numberedSections(file, "transport", "name")) {
        const auto text = [&](const char* key) { return file.text(section, key); };
        platform.transports.push_back(
            {text("name"), text("description"), text("device"), text("browsedlg"), text("params")});
    }
}

// Of two with one key the later counts.
template <class Record>
const Record* findLast(const std::vector<Record>& records, std::string Record::* key, std::string_view wanted) {
    const auto found = std::ranges::find(records.rbegin(), records.rend(), wanted, key);
    return found == records.rend() ? nullptr : &*found;
}

}

std::optional<CPlatformDesc> CPlatformDesc::Load(std::string_view platformsFolder, std::string_view name) {
    if (!isFolderName(name)) return std::nullopt;
    CPlatformDesc platform;
    platform.name = name;
    platform.folder = path::join(platformsFolder, name);
    const std::string description = FindFirstFileInFolder(platform.folder, "*.kp");
    platform.header = FindFirstFileInFolder(platform.folder, "*.kph");
    if (description.empty() || platform.header.empty()) return std::nullopt;
    platform.icon = FindFirstFileInFolder(platform.folder, "*.ico");

    const ini::File file = ini::File::load(description);
    if (hasEndlessText(file)) return std::nullopt;
    ReadKeys(file, platform);
    ReadImports(file, platform);
    ReadDefines(file, platform);
    readTransports(file, platform);
    return platform;
}

const CPlatformTransport* CPlatformDesc::FindTransport(std::string_view wanted) const {
    for (const CPlatformTransport& transport : transports)
        if (wanted.empty() || text::sameName(transport.name, wanted)) return &transport;
    return nullptr;
}

const CPlatformDefine* CPlatformDesc::findDefinition(std::string_view wanted) const {
    return findLast(definitions, &CPlatformDefine::name, wanted);
}

const CPlatformDefineOption* CPlatformDefine::findOption(std::string_view wanted) const {
    return findLast(options, &CPlatformDefineOption::value, wanted);
}

std::string FindFirstFileInFolder(std::string_view folder, std::string_view pattern) {
    for (const std::string& name : files::list(folder, pattern)) {
        std::string path = std::string(folder) + "/" + name;
        // A pipe in place of an icon would hold the window that shows it.
        if (std::error_code ignored; std::filesystem::is_regular_file(files::resolve(path), ignored)) return path;
    }
    return {};
}

uint64_t ParseSize(std::string_view text) {
    uint64_t size = 0;
    text = text::trim(text);
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
        size = std::min<uint64_t>(size * 10 + uint64_t(text[0] - '0'), UINT32_MAX);
    text = text::trim(text);
    char unit = text.empty() ? '\0' : text::lowerLetter(text[0]);
    return unit == 'k' ? size * 1024 : unit == 'm' ? size * 1048576 : size;
}
