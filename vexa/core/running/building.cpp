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
    pending_ = Pending::upload;
    if (state_ != State::built) return StartBuild(false);
    if (!EnsureBuilt()) return;
    pending_ = Pending::none;
    if (EnsureConnected(Pending::upload)) Upload();
}

void Session::RebuildAllAndUpload() {
    pending_ = Pending::upload;
    StartBuild(true);
}

// True when the image is that of the files. Otherwise the pending command is tried again when it is, if ever. A debug
// session keeps the image that it began with.
bool Session::EnsureBuilt() {
    if (isDebugging(state_)) return true;
    const bool isBuilt = state_ >= State::built && files::isFile(core_.project->imagePath());
    if (isBuilt && isOnTheWay_) return true;
    if (isBuilt)
        findWork();
    else
        StartBuild(false);
    return false;
}

// Files may have changed that no document shows, and a form may hold an entry that it has not told yet.
void Session::findWork() {
    const Pending pending = std::exchange(pending_, Pending::none);
    if (!core_.SaveAll()) return;
    pending_ = pending;
    savedState_ = state_;
    isFindingWork_ = true;
    SetState(State::building);
    std::vector<std::string> command = makeCommand();
    command.push_back("-q");
    const auto end = [this](int status) {
        if (core_.project) core_.attempt([&] { workFound(status); });
    };
    build_.start(command, {[](std::string_view) {}, end});
}

void Session::workFound(int status) {
    if (status == errors::cancelled) core_.output->Print("Build stopped.\n");
    if (!isFindingWork()) return; // the user has gone on without it
    isFindingWork_ = false;
    SetState(savedState_);
    if (status == errors::cancelled) return;
    if (status)
        StartBuild(false);
    else
        PostPendingAction();
}

std::vector<std::string> Session::makeCommand() const {
    const std::string programs = files::programFolder();
    return {programs + "forj", core_.project->path(), "-m", "-b" + std::string(path::withoutEndSeparators(programs)),
            "-p" + std::string(path::withoutEndSeparators(core_.preferences.platforms.GetCurrent()))};
}

void Session::StartBuild(bool rebuild) {
    const Pending pending = std::exchange(pending_, Pending::none);
    if (rebuild && core_.target) core_.target.loader->ClearCache();
    if (!core_.SaveAll()) return;
    pending_ = pending;
    isFindingWork_ = false;

    const Preferences& preferences = core_.preferences;
    Output& output = *core_.output;
    if (preferences.CanClearOutput) output.Clear();
    SetState(State::building);
    buildStarting();
    if (!output.IsEmpty()) output.Print("\n");

    output.Print(text::format("Building...\nUsing platforms from \"%s\".\n",
                              path::withoutEndSeparators(preferences.platforms.GetCurrent())));
    std::vector<std::string> command = makeCommand();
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
