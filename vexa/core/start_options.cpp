#include "vexa/core/start_options.h"

#include "common/tools/command_line.h"
#include "system/path.h"

namespace vexa {

StartOptions parseStartOptions(std::span<const std::string> arguments) {
    StartOptions options;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string_view argument = arguments[i];
        if (argument.empty()) continue;
        if (argument[0] != '-' && (argument[0] != '/' || isPathArgument(argument))) {
            if (options.project.empty()) options.project = path::full(argument);
        } else if (argument.substr(1) == "advanced") {
            options.isAdvanced = true;
        } else if (argument.substr(1).starts_with("pdir")) {
            std::string_view folder = argument.substr(5);
            if (folder.empty() && i + 1 < arguments.size()) folder = arguments[++i];
            if (!folder.empty()) options.platformsFolder = path::full(folder);
        }
    }
    return options;
}

}
