// The legs of the road outside a debug session: choosing the target, connecting, uploading and restarting.

#include "vexa/core/running/session.h"

#include "common/protocol/messages.h"
#include "system/errors.h"
#include "system/text.h"
#include "vexa/core/agreements.h"
#include "vexa/core/core.h"
#include "vexa/core/scope_exit.h"

#include <algorithm>

namespace vexa {

bool Session::SelectTarget() {
    const Ref<IKvDialog> explorer = createExplorer(core_.project ? core_.project->transport().browseDialog : "");
    disconnect(); // a device lets only one party log in
    com::check(core_.project ? explorer->put_Input(core_.project->GetBrowseDialogInput())
                             : explorer->put_Flags(DBDF_STANDALONE_MODE));
    if (core_.project) selectingTarget();
    LONG result = 0;
    {
        isSelectingTarget_ = true;
        const ScopeExit done([&] { isSelectingTarget_ = false; });
        com::check(explorer->DoModal(&result));
    }
    if (!core_.project) return false;
    targetSelected(result == 1);
    Variant chosen;
    if (result == 1) com::check(explorer->get_Output(&chosen));
    if (chosen.vt != VT_BSTR) return false;

    addChosenTarget(bstrUtf8(chosen.bstrVal));
    core_.project->setTargetAddress(bstrUtf8(chosen.bstrVal));
    core_.projectEvents.settingsChanged();
    SetState(State::editing);
    return true;
}

// True when the device can be used at once. Otherwise the errand goes on when it can, if ever.
bool Session::EnsureConnected() {
    if (isConnected_) return true;
    Errand errand = std::exchange(errand_, {});
    while ((address_ = core_.project->GetTargetAddress()).empty())
        if (!core_.user.ask("Target device address is not set.\nWould you like to do this now?") || !SelectTarget())
            return false;
    if (!isTargetWanted() || !core_.target) return false;
    errand_ = std::move(errand);
    connect(MakeDeviceAddress(address_, passwords_.of(address_)));
    return false;
}

// The project may be a stranger's: its target would get a program that holds any of the user's files, or be a device
// that is not meant.
bool Session::isTargetWanted() {
    if (isAnotherUsersDevice(address_) && !mayShareSimulator_)
        return mayShareSimulator_ = core_.user.askForTrust(
                   "Another user of this computer runs a simulator, and only one can be reached. "
                   "With \"Yes\" it gets your program in place of its own, with \"No\" nothing is sent.\n\n"
                   "Do you want to connect to this device?",
                   placeIn(address_));
    if (isChosenTarget(address_)) return true;
    // Behind a blank nothing belongs to the address, but could pass for our own words.
    const std::string_view place = placeIn(address_);
    const auto end = std::ranges::find_if(place, [](char byte) { return byte <= ' ' || byte > '~'; });
    if (!core_.user.askForTrust("This project wants to use a device that you have never chosen. "
                                "It gets the program with all files that the project puts into it.\n"
                                "With \"No\" nothing is sent. Debug > Select/Manage Target finds yours.\n\n"
                                "Do you want to connect to this device?",
                                std::string(place.begin(), end)))
        return false;
    addChosenTarget(address_);
    return true;
}

// "UDP://0.1.2.3.4.5"
std::string Session::deviceName() const {
    return text::format("%s://%s", core_.project->transport().name, placeIn(core_.project->GetTargetAddress()));
}

void Session::connect(const std::string& address) {
    SetState(State::connecting);
    awaitDevice();
    IKvConnection& connection = *core_.target.connection;
    HRESULT result = connection.put_Address(Bstr(address));
    if (SUCCEEDED(result)) result = connection.put_TransportParams(Bstr(core_.project->transport().parameters));
    expect(SUCCEEDED(result) ? connection.Connect() : result);
}

void Session::disconnect() {
    if (core_.target) core_.target.connection->Disconnect();
    isConnected_ = false;
}

// A request is sent again until it is answered, for a device may need long to restart, or be switched on only now. With
// nothing to ask, the device still tells every two seconds that it is there.
void Session::awaitDevice() {
    using namespace std::chrono_literals;
    isRefused_ = false;
    if (isWaitingForDevice(state_) || isMachineKnown(state_))
        patience_.startOnce(isMachineKnown(state_) ? 7s : 5s, [this] { core_.attempt([this] { endPatience(); }); });
    else
        patience_.stop();
}

void Session::endPatience() {
    const std::string device = deviceName();
    core_.output->EnsureTrailingNewline();
    if (isRefused_ && isDebugging(state_)) {
        core_.output->Print(text::format("The target device %s takes no debug commands any more.\n"
                                         "It has restarted, or another program uses it.\n",
                                         device));
        return Stop();
    }
    core_.output->Print(
        text::format("The target device %s does not answer. VEXA goes on trying.\n"
                     "Debug > Start KvOS Simulator starts the simulated one.\n"
                     "Shift+F5 stops the trying. Debug > Select/Manage Target finds the devices that answer.\n",
                     device));
}

// No dialog opens inside an event of the device.
void Session::askPasswordThen(std::function<void(const std::optional<std::string>&)> next) {
    patience_.stop();
    questionTimer_.startOnce({}, [this, next] {
        core_.attempt([this, next] {
            const State asked = state_;
            const auto password = passwords_.AskDevicePassword(core_.user, address_);
            if (state_ == asked) next(password);
        });
    });
}

void Session::OnConnectComplete(LONG error, std::string_view details) {
    if (state_ != State::connecting) return;
    if (error == errors::accessDenied)
        return askPasswordThen([this](const auto& password) {
            if (password)
                connect(MakeDeviceAddress(address_, *password));
            else
                OnConnectComplete(errors::cancelled, {});
        });
    isConnected_ = !error;
    SetState(stateAtRest_);
    if (!error) return PostPendingAction();

    dropErrand();
    if (error == errors::cancelled) return;
    const std::string message = text::format("Unable to communicate with the target device: %s", details);
    if (text::sameName(core_.target.progId(), "norik.winpcapdevice"))
        core_.output->PrintTransportHint(message);
    else
        core_.output->Print(message + "\n");
}

// Whatever else was under way hears of the loss as its own failure.
void Session::OnDisconnect(LONG error, std::string_view details) {
    isConnected_ = false;
    if (!error || !isDebugging(state_)) return;
    core_.output->Print(text::format("The target device has gone: %s\n", details));
    Stop();
}

void Session::Upload() {
    if (!core_.output->IsEmpty()) core_.output->Print("\n");
    core_.output->Print("Uploading...\n");
    SetState(State::uploading);
    IKvCachingLoader& loader = *core_.target.loader;
    loader.put_CacheUnit(LONG(core_.project->sectorSize()));
    expect(
        loader.Load(Bstr(core_.project->imagePath()), KLOAD_APPLICATION | KLOAD_UNLESS_LOADED | KLOAD_CHECK_FIRMWARE));
}

void Session::OnLoadComplete(LONG error, std::string_view details) {
    if (state_ != State::uploading) return;
    uploadEnded(!error);
    core_.output->Print(text::format("%s\n", details));
    core_.progress(0);
    if (error == errors::accessDenied)
        return askPasswordThen([this](const auto& password) {
            if (!password) return failUpload();
            disconnect();
            stateAtRest_ = State::built;
            connect(MakeDeviceAddress(address_, *password));
        });
    if (error) return failUpload();
    SetState(State::uploaded);
    errand_.isUploaded = true;
    if (errand_.goal == Goal::upload) errand_ = {};
    if (errand_.goal == Goal::none) disconnect();
    PostPendingAction();
}

void Session::failUpload() {
    dropErrand();
    SetState(State::built);
    disconnect();
}

void Session::Restart() {
    if (waitsForTrace([this] { Restart(); })) return;
    if (isMachineKnown(state_)) return sendRestart();
    StartDebugAction({Goal::restart});
}

void Session::sendRestart() {
    errand_ = {};
    isRestarting_ = true;
    ++resumes;
    BeginDebugCommand();
    expect(core_.target.commands->Command(Bstr(u"E"), 0));
}

// Another program may have put its own application on the device, where the places and variables of ours mean nothing.
void Session::askForApplication() {
    if (isDebugging(state_) && !isRestarting_) core_.target.commands->Command(Bstr(u"X"), 0);
}

// "A<SIMULATOR-3.60.94>/build-1/demo". It is asked for again and again: the machine may look as before, for the other
// application runs too.
void Session::OnApplicationNamed(std::string_view reply) {
    using namespace std::chrono_literals;
    if (isDebugging(state_)) nextLook_.startOnce(2s, [this] { core_.attempt([this] { askForApplication(); }); });
    const std::string_view name = reply.substr(reply.find('/') + 1), build = name.substr(0, name.find('/'));
    if (!isDebugging(state_) || !core_.database || build.empty()) return; // none while one is being uploaded
    if (const std::string ours = core_.database.buildId(); ours.empty() || build == ours) return;
    core_.output->EnsureTrailingNewline();
    core_.output->Print(
        text::format("Another program has put its own application on the target device %s.\n", deviceName()));
    Stop();
}

void Session::OnCommandComplete(std::string_view reply) {
    if (reply.find('/') != reply.npos && !protocol::parseState(reply)) return OnApplicationNamed(reply);
    if (!isRestarting_) return;
    if (reply.starts_with(protocol::denied)) return restartRefused();
    if (reply.starts_with(protocol::accepted) && isDebugging(state_)) {
        isRestarting_ = isTraceFetched_ = false; // what the machine has said before is no longer true
        arrow_.reset();
        return synchronize();
    }
    endCommand();
    if (reply.starts_with(protocol::busy))
        questionTimer_.startOnce({}, [this] { core_.user.tell("Target is in use\n"); });
}

// A device forgets the login whenever it restarts.
void Session::restartRefused() {
    const auto logIn = [this](const std::optional<std::string>& password) {
        if (!password) return endCommand();
        isRestarting_ = false;
        errand_ = {.goal = isDebugging(state_) ? Goal::restartInSession : Goal::restart, .isBuilt = true};
        SetState(State::connecting);
        disconnect();
        connect(MakeDeviceAddress(address_, *password));
    };
    const std::string known = passwords_.of(address_);
    if (known.empty())
        askPasswordThen(logIn);
    else
        logIn(known);
}

// Back to where a command for the device began.
void Session::endCommand() {
    isRestarting_ = false;
    if (isDebugging(state_)) return OnPCodeMachineStateChange();
    if (state_ != State::commanding) return;
    SetState(stateAtRest_);
    disconnect();
}

void Session::OnTrace(LONG kind, std::string_view text) {
    using enum _IKvTrace::Kind;
    if (kind == reply) isRefused_ = !text.starts_with(protocol::accepted);
    constexpr const char* prefixes[] = {">> ", "<< ", "> ", "< ", "<<< "};
    const Preferences& preferences = core_.preferences;
    if (!preferences.isAdvanced || !preferences.pcmtrace) return;
    const bool namesApplication = kind == reply && text.starts_with("A<"); // which is asked for again and again
    if ((kind == poll || kind == pollReply || namesApplication) && !preferences.pcmtracepolling) return;
    core_.output->Print(
        text::format("%s%s\n", kind >= request && kind <= report ? prefixes[kind - request] : "", text));
}

}
