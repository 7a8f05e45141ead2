#include "vexa/core/running/session.h"

#include "system/errors.h"
#include "system/files.h"
#include "system/text.h"
#include "vexa/core/core.h"

namespace vexa {

void Session::Build() {
    dropErrand();
    StartBuild(false);
}

void Session::RebuildAll() {
    dropErrand();
    StartBuild(true);
}

void Session::BuildAndUpload() {
    errand_ = {Goal::upload};
    if (state_ == State::built) return goOn();
    StartBuild(false);
}

void Session::RebuildAllAndUpload() {
    errand_ = {Goal::upload};
    StartBuild(true);
}

// True when the image is that of the files. Otherwise the errand goes on when it is, if ever. A debug session keeps the
// image that it began with.
bool Session::EnsureBuilt() {
    if (isDebugging(state_)) return true;
    const bool hasImage = isBuilt(state_) && files::isFile(core_.project->imagePath());
    if (hasImage && errand_.isBuilt) return true;
    if (hasImage)
        findWork();
    else
        StartBuild(false);
    return false;
}

// The errand waits for the user's answers, and ends with a refusal.
bool Session::savesAll() {
    Errand errand = std::exchange(errand_, {});
    if (!core_.SaveAll()) return false;
    errand_ = std::move(errand);
    return true;
}

// Files may have changed that no document shows, and a form may hold an entry that it has not told yet.
void Session::findWork() {
    if (!savesAll()) return;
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
    SetState(stateAtRest_);
    if (status == errors::cancelled) return;
    if (status || !core_.database.isOfLastBuild()) return StartBuild(false);
    errand_.isBuilt = true;
    PostPendingAction();
}

std::vector<std::string> Session::makeCommand() const {
    const std::string programs = files::programFolder();
    return {programs + "forj", core_.project->path(), "-m", "-b" + std::string(path::withoutEndSeparators(programs)),
            "-p" + std::string(path::withoutEndSeparators(core_.preferences.platforms.GetCurrent()))};
}

void Session::StartBuild(bool rebuild) {
    if (rebuild && core_.target) core_.target.loader->ClearCache();
    if (!savesAll()) return;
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
        dropErrand();
        return SetState(State::editing);
    }
    output.Print("Build complete.\n");
    SetState(State::built);
    if (core_.database.LoadProgramDatabase()) core_.breakpoints.ResolveBreakpoints();
    errand_.isBuilt = true;
    PostPendingAction();
}

}
