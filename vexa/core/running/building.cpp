#include "vexa/core/running/session.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/text.h"
#include "vexa/core/core.h"

namespace vexa {

void Session::Build() {
    dropPending();
    StartBuild(false);
}

void Session::RebuildAll() {
    dropPending();
    StartBuild(true);
}

void Session::BuildAndUpload() {
    if (state_ == State::built && !needsBuild()) {
        if (EnsureConnected(Pending::upload)) Upload();
        return;
    }
    pending_ = Pending::upload;
    StartBuild(false);
}

void Session::RebuildAllAndUpload() {
    pending_ = Pending::upload;
    StartBuild(true);
}

bool Session::needsBuild() const { return state_ < State::built || !files::isFile(core_.project->imagePath()); }

void Session::StartBuild(bool rebuild) {
    const Pending pending = std::exchange(pending_, Pending::none);
    if (rebuild && core_.target) core_.target.loader->ClearCache();
    if (!core_.SaveAll()) return;
    pending_ = pending;

    const Preferences& preferences = core_.preferences;
    Output& output = *core_.output;
    if (preferences.CanClearOutput) output.Clear();
    SetState(State::building);
    buildStarting();
    if (!output.IsEmpty()) output.Print("\n");

    const std::string programs = files::programFolder();
    const std::string platforms(path::withoutEndSeparators(preferences.platforms.GetCurrent()));
    output.Print(text::format("Building...\nUsing platforms from \"%s\".\n", platforms));
    std::vector<std::string> command{programs + "forj", core_.project->path(), "-m",
                                     "-b" + std::string(path::withoutEndSeparators(programs)), "-p" + platforms};
    if (preferences.isAdvanced) command.push_back("-v");
    if (rebuild) command.push_back("-r");
    if (!preferences.ShowCompilerWarnings) command.push_back("-w");

    // What a project that is closed by now has printed concerns nobody.
    const auto print = [this](std::string_view line) {
        if (core_.project) core_.output->Print(line, categoryOf(line));
    };
    const auto end = [this, command](int status) {
        if (core_.project) core_.attempt([&] { buildEnded(status, command); });
    };
    build_.start(command, {print, end});
}

// "/bin/forj" "/a/a.kpr" -m "-b/bin"
static std::string commandLineOf(const std::vector<std::string>& command) {
    std::string line;
    for (const std::string& argument : command) {
        const bool isSwitch = argument.size() == 2;
        line += text::format(isSwitch ? "%s%s" : "%s\"%s\"", line.empty() ? "" : " ", argument);
    }
    return line;
}

void Session::buildEnded(int status, const std::vector<std::string>& command) {
    Output& output = *core_.output;
    if (status && core_.preferences.isAdvanced)
        output.Print(text::format("Command line: %s\nStatus: 0x%08x\n", commandLineOf(command), status));
    if (status == errors::cancelled) output.Print("Build stopped.\n");
    if (state_ != State::building) return; // the user has gone on without it
    if (status) {
        dropPending();
        return SetState(State::editing);
    }
    output.Print("Build complete.\n");
    SetState(State::built);
    if (core_.database.LoadProgramDatabase()) core_.breakpoints.ResolveBreakpoints();
    PostPendingAction();
}

}
