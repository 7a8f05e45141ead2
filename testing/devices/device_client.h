#pragma once

#include "interfaces/norik.h"
#include "system/bytes.h"
#include "system/events.h"
#include "system/files.h"
#include "system/message_loop.h"
#include "system/text.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <unistd.h>

// Makes calls and waits for what comes of them.
class Client : public com::Object<_IKvDebuggeeEvents> {
public:
    explicit Client(Ref<IUnknown> device) : device_(std::move(device)) {
        for (const GUID& iid : {_IKvConnectionEvents::iid, _IKvCmdTargetEvents::iid, _IKvLoaderEvents::iid})
            subscriptions_.emplace_back(device_.get(), iid, [this](DISPID event, const com::Arguments& arguments) {
                if (event == _IKvLoaderEvents::OnLoadProgress) return;
                bool isCommand = event == _IKvCmdTargetEvents::OnCommandComplete;
                outcome_ = bstrUtf8(arguments.text(isCommand ? 2 : 1));
            });
        subscriptions_.emplace_back(device_.get(), _IKvDebuggeeEvents::iid, this);
    }
    void leave() { subscriptions_.clear(); }

    Ref<IUnknown> device_;
    Ref<IKvConnection> connection = device_.as<IKvConnection>();
    Ref<IKvCmdTarget> commands = device_.as<IKvCmdTarget>();
    Ref<IKvCachingLoader> loader = device_.as<IKvCachingLoader>();
    Ref<IKvDebuggee> debuggee = device_.as<IKvDebuggee>();

    // The details of the completion, or the response.
    std::string outcome(HRESULT accepted) {
        if (FAILED(accepted)) return "refused";
        EXPECT_TRUE(waitFor([&] { return !outcome_.empty(); }, std::chrono::seconds(20)));
        return std::exchange(outcome_, {});
    }
    std::string connect(std::string_view address) {
        connection->Disconnect();
        outcome_.clear();
        connection->put_Address(Bstr(address));
        return outcome(connection->Connect());
    }
    std::string load(const std::string& path) { return outcome(loader->Load(Bstr(path), 7)); }
    std::string load(const std::vector<uint8_t>& image) {
        const std::string path = testing::TempDir() + text::format("image-%d.kpc", getpid());
        files::replace(path, textOf(image));
        std::string result = load(path);
        files::remove(path);
        return result;
    }

    // The machine's state once it stands still after a command.
    KAVOR_PCODE_MACHINE_STATE stateAfter(HRESULT accepted) {
        KAVOR_PCODE_MACHINE_STATE state{};
        EXPECT_EQ(outcome(accepted), commandDone);
        do { // the machine's report may be lost, and an old one may come late
            waitFor([&] { return std::exchange(isReported_, false); }, loop::Milliseconds(100));
            EXPECT_EQ(outcome(debuggee->Synchronize()), commandDone);
            EXPECT_EQ(debuggee->GetPCodeMachineState(&state), S_OK);
        } while (state.m_Mode == KPCM_MODE_RUNNING);
        return state;
    }
    uint32_t pcAfter(HRESULT accepted) { return stateAfter(accepted).m_Registers[2]; }
    std::vector<uint8_t> bytesAfter(HRESULT accepted) {
        EXPECT_EQ(outcome(accepted), "read");
        return bytes_;
    }
    uint32_t valueAt(uint32_t address, uint32_t size = 4) {
        auto bytes = bytesAfter(debuggee->ReadMemory(address, size, 0));
        bytes.resize(4);
        return ByteReader(bytes).read<uint32_t>();
    }

private:
    static constexpr std::string_view commandDone = "Operation comlpeted successfully";

    HRESULT OnKeepAlive() override { return S_OK; }
    HRESULT OnPCodeMachineStateChange() override { return isReported_ = true, S_OK; }
    HRESULT OnMemoryProgress(int) override { return S_OK; }
    HRESULT OnError(LONG, BSTR details) override { return outcome_ = bstrUtf8(details), S_OK; }
    HRESULT OnDebugCommandComplete(LONG, BSTR details) override { return outcome_ = bstrUtf8(details), S_OK; }
    HRESULT OnReadMemoryComplete(LONG, BSTR, ULONG, ULONG length, void* bytes, LONG_PTR) override {
        auto first = static_cast<uint8_t*>(bytes);
        bytes_.assign(first, first + length);
        outcome_ = "read";
        return S_OK;
    }
    template <class Done> bool waitFor(Done done, loop::Milliseconds limit) {
        auto end = std::chrono::steady_clock::now() + limit;
        while (!done()) {
            if (std::chrono::steady_clock::now() > end) return false;
            pollfd waiting{loop::MessageLoop::current().descriptor(), POLLIN, 0};
            poll(&waiting, 1, int(limit.count()));
            loop::MessageLoop::current().dispatchWaiting();
        }
        return true;
    }

    std::vector<com::Subscription> subscriptions_;
    std::string outcome_;
    bool isReported_ = false; // a change of the machine's state
    std::vector<uint8_t> bytes_;
};
