#pragma once
// An explorer between a scripted user and scripted component objects. All that is sent and asked goes into one log.

#include "devra/explorer/explorer.h"
#include "system/message_loop.h"
#include "system/text.h"
#include "testing/files/temporary_folder.h"

#include <deque>
#include <gmock/gmock.h>

using Lines = std::vector<std::string>;

struct Script {
    Lines log;
    // To each connection, command and file in turn: an error code with its text ("5 Access denied", "0"), a reply
    // ("A"), "silence", or "refused" for a call that fails. Connections succeed unless the answer begins with
    // "connect:".
    std::deque<std::string> deviceAnswers;
    // To each question in turn: "cancel", or the text; passwords as "secret", "secret,save" and "old,new,save".
    std::deque<std::string> userAnswers;

    static std::string next(std::deque<std::string>& answers) {
        if (answers.empty()) return ADD_FAILURE() << "no answer is left", "cancel";
        std::string answer = answers.front();
        answers.pop_front();
        return answer;
    }
};

// Like the real ones, it fires its events from inside its methods.
class StageDevice : public com::WithoutTypeInfo<
                        com::Object<IKvConnection, IKvCmdTarget, IKvLoader, IKvSendImmediate, com::ConnectionPoints>> {
public:
    StageDevice(Script& script, std::string progId) : script_(script), progId_(std::move(progId)) {
        offerEvents({&connectionEvents_, &commandEvents_, &loaderEvents_});
    }

    HRESULT put_Address(BSTR address) override { return address_ = bstrUtf8(address), S_OK; }
    HRESULT Connect() override {
        script_.log.push_back(progId_ + " " + address_);
        bool isScripted = !script_.deviceAnswers.empty() && script_.deviceAnswers.front().starts_with("connect:");
        std::string answer = isScripted ? Script::next(script_.deviceAnswers).substr(8) : "0";
        isConnected_ = answer == "0";
        return complete(connectionEvents_, _IKvConnectionEvents::OnConnectComplete, answer);
    }
    HRESULT Disconnect() override {
        if (std::exchange(isConnected_, false))
            complete(connectionEvents_, _IKvConnectionEvents::OnDisconnect, "0 Connection closed");
        return S_OK;
    }
    HRESULT Command(BSTR command, LONG_PTR) override {
        script_.log.push_back("send " + bstrUtf8(command));
        std::string reply = Script::next(script_.deviceAnswers);
        if ((isWaiting_ = reply == "silence")) return S_OK;
        commandEvents_.fire(_IKvCmdTargetEvents::OnCommandComplete,
                            {0, reply == "A" ? u"Operation completed successfully" : u"Device returned error code",
                             text::widen(reply), 0});
        return S_OK;
    }
    HRESULT SendImmediate(const BYTE* command, int length) override {
        return script_.log.push_back("send at once " + std::string(command, command + length)), S_OK;
    }
    HRESULT Load(BSTR path, int flags) override {
        script_.log.push_back(text::format("load %s %d", bstrUtf8(path), flags));
        std::string answer = Script::next(script_.deviceAnswers);
        isWaiting_ = answer == "silence";
        if (answer == "0") loaderEvents_.fire(_IKvLoaderEvents::OnLoadProgress, {50});
        return complete(loaderEvents_, _IKvLoaderEvents::OnLoadComplete, answer);
    }
    HRESULT Cancel() override {
        if (!std::exchange(isWaiting_, false)) return S_OK;
        script_.log.push_back("cancel");
        commandEvents_.fire(_IKvCmdTargetEvents::OnCommandComplete, {1223, u"Operation cancelled", u"", 0});
        return complete(loaderEvents_, _IKvLoaderEvents::OnLoadComplete, "1223 Loading is cancelled by user.");
    }

    HRESULT get_Address(BSTR*) override { return E_NOTIMPL; }
    HRESULT put_TransportParams(BSTR) override { return E_NOTIMPL; }
    HRESULT get_TransportParams(BSTR*) override { return E_NOTIMPL; }
    HRESULT get_Connected(VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT get_Flags(LONG*) override { return E_NOTIMPL; }
    HRESULT put_Flags(LONG) override { return E_NOTIMPL; }
    HRESULT Invoke(DISPID, const GUID&, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
        return E_NOTIMPL;
    }

private:
    static HRESULT complete(const com::SinkList& events, DISPID event, const std::string& answer) {
        if (answer == "refused") return com::fail(E_INVALIDARG, u"Refused");
        std::string details = answer == "0" ? "Done" : answer.substr(answer.find(' ') + 1);
        if (answer != "silence") events.fire(event, {LONG(text::leadingNumber(answer)), text::widen(details)});
        return S_OK;
    }

    Script& script_;
    const std::string progId_;
    std::string address_;
    bool isConnected_ = false, isWaiting_ = false;
    com::SinkList connectionEvents_{_IKvConnectionEvents::iid};
    com::SinkList commandEvents_{_IKvCmdTargetEvents::iid};
    com::SinkList loaderEvents_{_IKvLoaderEvents::iid};
};

// Finds nothing, and completes when the test says so.
class StageRefresh : public com::Object<IKvRefresh, com::ConnectionPoints> {
public:
    StageRefresh(Script& script, std::string name) : script_(script), name_(std::move(name)) { offerEvents({&events}); }

    HRESULT put_Adapter(BSTR mac) override { return adapter_ = mac ? " on " + bstrUtf8(mac) : "", S_OK; }
    HRESULT Refresh() override {
        script_.log.push_back(name_ + adapter_);
        isRunning = true;
        return S_OK;
    }
    HRESULT Abort() override {
        if (std::exchange(isRunning, false)) events.fire(_IKvRefreshEvents::OnRefreshComplete, {0, u""});
        return S_OK;
    }
    HRESULT get_DeviceCount(LONG*) override { return E_NOTIMPL; }
    HRESULT GetDevice(LONG, IUnknown**) override { return E_FAIL; }

    com::SinkList events{_IKvRefreshEvents::iid};
    bool isRunning = false;

private:
    Script& script_;
    const std::string name_;
    std::string adapter_;
};

class Stage : public Script, public ExplorerUser {
public:
    // `missing` is a ProgID of which no object can be made.
    explicit Stage(std::u16string_view missing = {}) {
        settings::useFolder(folder_ / "");
        memory.passwords.Open(CPasswordCache::devices);
        equipment.canCapture = false;
        equipment.create = [this, missing](std::u16string_view progId) -> Ref<IUnknown> {
            if (progId == missing) throw com::ComError(REGDB_E_CLASSNOTREG);
            if (progId == u"norik.udprefresh") return devices.as<IUnknown>();
            if (progId == u"fxd.udprefresh") return servers.as<IUnknown>();
            return com::make<StageDevice>(*this, text::narrow(progId)).as<IUnknown>();
        };
        explorer.emplace(*this, memory, equipment, "");
    }
    virtual ~Stage() = default;

    // A letter for each row from the top: d a device, l one on this computer, s a server, u one that can't be reached.
    // Capitals are selected. The third row has the MAC address 0.0.0.0.0.3 and the IP address 10.0.0.3.
    void addRows(std::string_view rows) {
        const std::map<std::string, std::string> none, local{{"127.0.0.1", "lo"}};
        for (int number = int(rows.size()); number > 0; --number) {
            char letter = text::lowerLetter(rows[size_t(number - 1)]);
            explorer->list.add({.kind = letter == 's' || letter == 'u' ? DeviceKind::server : DeviceKind::programmable,
                                .key = number,
                                .mac = text::format("0.0.0.0.0.%d", number),
                                .ip = text::format("10.0.0.%d", number),
                                .version = "<BOX-1.00.00>",
                                .isReachable = letter == 's',
                                .adapters = letter == 'l' ? local : none,
                                .isSelected = letter != rows[size_t(number - 1)]});
        }
    }
    void run(ExplorerCommand command) {
        explorer->run(command);
        while (loop::MessageLoop::current().dispatchWaiting()) {
        }
    }

    Lines statuses;
    std::vector<int> fileProgress, overallProgress;
    bool showsNoDevices = false, showsProgress = false;
    std::function<void()> duringQuestions = [] {};

    Ref<StageRefresh> devices = com::make<StageRefresh>(*this, "refresh");
    Ref<StageRefresh> servers = com::make<StageRefresh>(*this, "refresh servers");
    ExplorerMemory memory;
    Equipment equipment;
    std::optional<Explorer> explorer;

private:
    Optional<std::string> ask(const std::string& question) {
        log.push_back(question);
        duringQuestions();
        std::string answer = next(userAnswers);
        return answer == "cancel" ? std::nullopt : std::optional(answer);
    }
    Optional<std::string> askText(std::string_view title, std::string_view label, std::string_view text) override {
        return ask(text::format("%s? %s %s", title, label, text));
    }
    Optional<PasswordAnswer> askPassword(std::string_view password) override {
        auto answer = ask(text::format("password? %s", password));
        if (!answer) return std::nullopt;
        return PasswordAnswer{answer->substr(0, answer->find(',')), answer->ends_with(",save")};
    }
    Optional<PasswordChange> askNewPassword(std::string_view oldPassword, std::string_view newPassword) override {
        auto answer = ask(text::format("passwords? %s,%s", oldPassword, newPassword));
        if (!answer) return std::nullopt;
        Lines fields = text::split(*answer, ',');
        return PasswordChange{fields.at(0), fields.at(1), answer->ends_with(",save")};
    }
    Optional<std::string> askFile(const FileKind& kind, std::string_view lastPath) override {
        return ask(text::format("%s? %s", kind.extension, lastPath));
    }
    Optional<std::string> askPort(std::string_view lastPort) override {
        return ask(text::format("port? %s", lastPort));
    }
    bool confirm(std::string_view caption, std::string_view) override {
        return ask(text::format("%s?", caption)).has_value();
    }
    void tell(std::string_view text) override { log.push_back(text::format("box: %s", text)); }
    void tellError(std::string_view caption, std::string_view text) override {
        log.push_back(text::format("%s: %s", caption, text));
    }
    void wait(std::string_view, std::chrono::milliseconds delay) override {
        log.push_back(text::format("wait %d", delay.count()));
    }
    void openProgress(const ProgressTexts& texts) override {
        showsProgress = true;
        log.push_back(text::format("[%s]", texts.title));
    }
    void relabelProgress(std::string_view fileLabel) override { log.push_back(text::format("[%s]", fileLabel)); }
    void closeProgress() override { showsProgress = false; }

    void showStatus(std::string_view text) override { statuses.emplace_back(text); }
    void showFileProgress(int percentage) override { fileProgress.push_back(percentage); }
    void showOverallProgress(int percentage) override { overallProgress.push_back(percentage); }
    void showNoDevices(bool isShown) override { showsNoDevices = isShown; }
    void updateEnabling() override {}

    TemporaryFolder folder_;
};
