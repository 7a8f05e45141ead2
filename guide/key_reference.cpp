#include "guide/references.h"

#include "system/text.h"
#include "vexa/core/commands.h"

#include <set>

using namespace vexa;

static std::string withoutMarks(std::string text) {
    std::erase_if(text, [](char c) { return c == '&' || c == '.'; });
    return text;
}

static std::string tableUnder(const std::string& heading) {
    return "\n## " + heading + "\n\n| Command | Keys | What it does |\n|---|---|---|\n";
}

static std::string rowOf(const CommandInfo& command) {
    std::string keys;
    for (const std::string& key : text::split(command.keys, ';'))
        keys += (keys.empty() ? "" : ", ") + key;
    return text::format("| %s | %s | %s%s |\n", withoutMarks(command.text), keys, command.hint,
                        command.isAdvanced ? " (in advanced mode)" : "");
}

std::string keyReference() {
    std::string page = "# Commands and keys\n";
    std::set<Command> listed{Command::none};
    for (const MenuEntry& menu : mainMenu()) {
        page += tableUnder(withoutMarks(menu.text) + " menu");
        for (const MenuEntry& entry : menu.entries)
            if (listed.insert(entry.command).second) page += rowOf(infoOf(entry.command));
    }
    page += tableUnder("Other keys");
    for (const CommandInfo& command : allCommands())
        if (*command.keys && !listed.contains(command.command)) page += rowOf(command);
    return page;
}
