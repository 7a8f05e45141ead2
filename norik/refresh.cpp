#include "norik/refresh.h"

#include "norik/device_info.h"

using namespace std::chrono_literals;

namespace {

// Steps are counted, not read off the clock: a thread that was busy for a while has not heard its devices yet.
constexpr auto stepTime = 100ms;
constexpr int stepCount = 10;
constexpr bool callsAgain(int step) { return step == 3 || step == 6; }

}

CKvRefresh::~CKvRefresh() {
    if (search_) search_->end(); // it may be in the middle of its replies
}

HRESULT CKvRefresh::put_Adapter(BSTR mac) {
    return com::guard([&]() -> HRESULT {
        auto adapter = protocol::parseMacAddress(bstrUtf8(mac));
        if (!adapter && SysStringLen(mac)) return com::fail(E_INVALIDARG);
        adapter_ = adapter;
        return S_OK;
    });
}

HRESULT CKvRefresh::Refresh() {
    return com::guard([&] {
        std::vector<UdpWay> ways = udpWays();
        const auto isOther = [this](const UdpWay& way) { return way.adapter.mac != adapter_; };
        if (!std::ranges::all_of(ways, isOther)) std::erase_if(ways, isOther); // the chosen one may have gone
        if (search_) search_->end();
        search_ = std::make_shared<Search>(kind_, ways, [this](const Sighting& sighting) { enter(sighting); });
        search_->call();
        steps_ = 0;
        nextStep_.startRepeating(stepTime, [this] { step(); });
    });
}

void CKvRefresh::step() {
    if (++steps_ == stepCount) return conclude();
    if (callsAgain(steps_)) search_->call();
    fire(_IKvRefreshEvents::OnRefreshProgress, {LONG(steps_ * 100 / stepCount)});
}

void CKvRefresh::enter(const Sighting& sighting) {
    LONG& key = keys_[sighting.mac];
    if (!key) {
        auto latest = std::make_shared<Sighting>();
        devices_[key = ++lastKey_] = {latest, makeDeviceInfo(kind_, latest)};
    }
    *devices_[key].latest = sighting;
    fire(_IKvRefreshEvents::OnDeviceFound, {key});
}

void CKvRefresh::conclude() {
    Ref<IKvRefresh> alive(this);
    const std::shared_ptr<Search> search = search_;
    nextStep_.stop();
    search->reportRest();
    search->end();
    for (const auto& [mac, key] : std::map(keys_)) {
        if (search != search_ || search->hasHeard(mac)) continue;
        keys_.erase(mac);
        devices_.erase(key);
        fire(_IKvRefreshEvents::OnDeviceRemoved, {key});
    }
    if (search == search_) complete(errors::success, u"Operation completed successfully");
}

HRESULT CKvRefresh::Abort() {
    if (search_) complete(errors::cancelled, u"Operation cancelled");
    return S_OK;
}

void CKvRefresh::complete(LONG error, std::u16string_view details) {
    nextStep_.stop();
    std::exchange(search_, nullptr)->end();
    fire(_IKvRefreshEvents::OnRefreshComplete, {error, std::u16string(details)});
}

void CKvRefresh::fire(DISPID event, std::initializer_list<Variant> arguments) {
    Ref<IKvRefresh> alive(this);
    events_.fire(event, arguments);
}

HRESULT CKvRefresh::GetDevice(LONG key, IUnknown** device) {
    auto known = devices_.find(key);
    HRESULT result = returnObject(known == devices_.end() ? nullptr : known->second.info.get(), device);
    return result == S_FALSE ? com::fail(E_INVALIDARG) : result;
}
