#include "common/device/command_target.h"

#include "system/dual.h"
#include "system/errors.h"
#include "system/text.h"

#include <algorithm>

HRESULT CKvCmdTargetImpl::get_Flags(LONG* flags) {
    if (!flags) return com::fail(E_POINTER);
    *flags = flags_;
    return S_OK;
}

HRESULT CKvCmdTargetImpl::put_Flags(LONG flags) {
    flags_ = flags;
    return S_OK;
}

HRESULT CKvCmdTargetImpl::Command(BSTR command, LONG_PTR object) {
    return com::guard([&] {
        send(bstrUtf8(command), [this, object = Ref(reinterpret_cast<IUnknown*>(object))](const Result& result) {
            Ref<IUnknown> alive(this);
            Variant response = result.response ? Variant(text::widen(*result.response)) : Variant(Bstr());
            events.fire(_IKvCmdTargetEvents::OnCommandComplete,
                        {result.error, text::widen(result.details), response, object.get()});
        });
    });
}

uint64_t CKvCmdTargetImpl::send(std::string_view command, Completion done) {
    auto waitsForAny = [](const PendingCommand& pending) { return !pending.request.tag; };
    if (isUntagged() && std::ranges::any_of(pending_, waitsForAny)) return 0;
    if (!channel_) channel_.emplace(transport_, [this](std::string_view reply) { handleReply(reply); });
    auto request = isUntagged() ? channel_->sendTracked(command) : channel_->sendTagged(command);
    pending_.push_back({request, std::move(done)});
    return request.number;
}

void CKvCmdTargetImpl::handleReply(std::string_view reply) {
    auto [text, tag] = protocol::splitTag(reply);
    auto command = std::ranges::find_if(pending_, [tag](auto& pending) { return pending.request.tag == tag; });
    if (command == pending_.end()) return;
    PendingCommand answered = take(command);
    std::string response(text);
    bool isDone = response.starts_with(protocol::accepted);
    answered.complete(
        {errors::success, isDone ? "Operation completed successfully" : "Device returned error code", response});
}

CKvCmdTargetImpl::PendingCommand CKvCmdTargetImpl::take(Commands::iterator command) {
    PendingCommand taken = std::move(*command);
    pending_.erase(command);
    channel_->withdraw(taken.request);
    if (pending_.empty()) channel_.reset();
    return taken;
}

void CKvCmdTargetImpl::withdraw(uint64_t number) {
    auto command = std::ranges::find_if(pending_, [&](auto& pending) { return pending.request.number == number; });
    if (command != pending_.end()) take(command);
}

HRESULT CKvCmdTargetImpl::Cancel() {
    if (pending_.empty()) return S_OK;
    Ref<IUnknown> alive(this);
    channel_->withdrawAll();
    // Whoever hears of one may withdraw others, and send new ones, which stay.
    uint64_t last = pending_.back().request.number;
    while (!pending_.empty() && pending_.front().request.number <= last)
        take(pending_.begin()).complete({errors::cancelled, "Operation cancelled", std::nullopt});
    return S_OK;
}

std::span<const com::Member<CKvCmdTargetImpl>> CKvCmdTargetImpl::members() {
    using Self = CKvCmdTargetImpl;
    static const com::Member<Self> table[] = {
        com::getter<Self, &IKvCmdTarget::get_Flags>(173),
        com::setter<Self, &IKvCmdTarget::put_Flags>(173),
        {170, DISPATCH_METHOD, 2,
         [](Self& self, const com::Arguments& arguments, VARIANT*) {
             bool hasObject = arguments[1].vt == VT_UNKNOWN || arguments[1].vt == VT_DISPATCH;
             return self.Command(arguments.text(0), hasObject ? LONG_PTR(arguments.object(1)) : 0);
         },
         "Command"},
        com::method<Self, &IKvCmdTarget::Cancel>(171),
    };
    return table;
}
