#include "system/events.h"

#include <algorithm>

namespace com {

HRESULT SinkList::advise(IUnknown* sink, DWORD* cookie) {
    if (!sink || !cookie) return fail(E_POINTER);
    *cookie = 0;
    void* face = nullptr;
    if (FAILED(sink->QueryInterface(iid_, &face))) return fail(CONNECT_E_CANNOTCONNECT);
    auto held = Ref<IUnknown>::adopt(static_cast<IUnknown*>(face));
    return guard([&] {
        auto place = std::find(places_.begin(), places_.end(), nullptr);
        if (place == places_.end()) place = places_.emplace(place);
        *place = std::move(held);
        *cookie = DWORD(place - places_.begin() + 1);
    });
}

HRESULT SinkList::unadvise(DWORD cookie) {
    if (cookie == 0 || cookie > places_.size() || !places_[cookie - 1]) return fail(CONNECT_E_NOCONNECTION);
    // The sink may end here and call back: its place is free by then.
    Ref<IUnknown> sink = std::move(places_[cookie - 1]);
    return S_OK;
}

std::vector<std::pair<Ref<IUnknown>, DWORD>> SinkList::connections() const {
    std::vector<std::pair<Ref<IUnknown>, DWORD>> connected;
    for (size_t place = 0; place < places_.size(); ++place)
        if (places_[place]) connected.emplace_back(places_[place], DWORD(place + 1));
    return connected;
}

void SinkList::fire(DISPID member, std::initializer_list<Variant> arguments) const {
    fire<IDispatch>([&](IDispatch& sink) { invoke(&sink, member, DISPATCH_METHOD, arguments); });
}

namespace {

void give(const Ref<IConnectionPoint>& point, IConnectionPoint*& to) { to = Ref(point).detach(); }
void give(const std::pair<Ref<IUnknown>, DWORD>& connection, CONNECTDATA& to) {
    to = {Ref(connection.first).detach(), connection.second};
}

// What IEnumConnectionPoints and IEnumConnections have in common: a list and the place of the next item.
template <class Face, class Item, class Given> class Enumeration : public Object<Face> {
public:
    explicit Enumeration(std::vector<Item> items, size_t next = 0) : items_(std::move(items)), next_(next) {}

    HRESULT Next(ULONG count, Given* given, ULONG* fetched) override {
        if (!given || (!fetched && count != 1)) return fail(E_POINTER);
        ULONG done = 0;
        for (; done < count && next_ < items_.size(); ++done)
            give(items_[next_++], given[done]);
        if (fetched) *fetched = done;
        return done == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(ULONG count) override {
        size_t left = items_.size() - next_;
        next_ += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        next_ = 0;
        return S_OK;
    }
    HRESULT Clone(Face** copy) override {
        if (!copy) return fail(E_POINTER);
        return guard([&] { *copy = make<Enumeration>(items_, next_).detach(); });
    }

private:
    std::vector<Item> items_;
    size_t next_;
};
using ConnectionPointList = Enumeration<IEnumConnectionPoints, Ref<IConnectionPoint>, IConnectionPoint*>;
using ConnectionList = Enumeration<IEnumConnections, std::pair<Ref<IUnknown>, DWORD>, CONNECTDATA>;

class ConnectionPoint : public Object<IConnectionPoint> {
public:
    ConnectionPoint(IConnectionPointContainer* container, SinkList& sinks) : container_(container), sinks_(sinks) {}

    HRESULT GetConnectionInterface(GUID* iid) override {
        if (!iid) return fail(E_POINTER);
        *iid = sinks_.iid();
        return S_OK;
    }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override {
        if (!container) return fail(E_POINTER);
        *container = Ref(container_).detach();
        return S_OK;
    }
    HRESULT Advise(IUnknown* sink, DWORD* cookie) override { return sinks_.advise(sink, cookie); }
    HRESULT Unadvise(DWORD cookie) override { return sinks_.unadvise(cookie); }
    HRESULT EnumConnections(IEnumConnections** connections) override {
        if (!connections) return fail(E_POINTER);
        return guard([&] { *connections = make<ConnectionList>(sinks_.connections()).detach(); });
    }

private:
    Ref<IConnectionPointContainer> container_; // keeps the list alive
    SinkList& sinks_;
};

// A dispinterface whose members all lead to one function.
class FunctionSink : public WithoutTypeInfo<Object<IDispatch>> {
public:
    FunctionSink(const GUID& iid, std::function<void(DISPID, const Arguments&)> handler)
        : iid_(iid), handler_(std::move(handler)) {}

    HRESULT Invoke(DISPID member, const GUID&, LCID, WORD, DISPPARAMS* arguments, VARIANT*, EXCEPINFO*,
                   UINT*) override {
        if (!arguments) return fail(E_POINTER);
        return guard([&] { handler_(member, Arguments(*arguments)); });
    }

private:
    void* findInterface(const GUID& iid) override { return iid == iid_ ? static_cast<IDispatch*>(this) : nullptr; }

    GUID iid_;
    std::function<void(DISPID, const Arguments&)> handler_;
};

}

HRESULT ConnectionPoints::EnumConnectionPoints(IEnumConnectionPoints** points) {
    if (!points) return fail(E_POINTER);
    return guard([&] {
        std::vector<Ref<IConnectionPoint>> all;
        for (SinkList* list : lists_)
            all.push_back(make<ConnectionPoint>(this, *list));
        *points = make<ConnectionPointList>(std::move(all)).detach();
    });
}

HRESULT ConnectionPoints::FindConnectionPoint(const GUID& iid, IConnectionPoint** point) {
    if (!point) return fail(E_POINTER);
    *point = nullptr;
    for (SinkList* list : lists_)
        if (list->iid() == iid) return guard([&] { *point = make<ConnectionPoint>(this, *list).detach(); });
    return fail(CONNECT_E_NOCONNECTION);
}

Subscription::Subscription(IUnknown* source, const GUID& iid, IUnknown* sink) {
    auto container = Ref<IUnknown>(source).as<IConnectionPointContainer>();
    if (!container) throw ComError(E_NOINTERFACE);
    check(container->FindConnectionPoint(iid, point_.put()));
    check(point_->Advise(sink, &cookie_));
}

Subscription::Subscription(IUnknown* source, const GUID& iid, std::function<void(DISPID, const Arguments&)> handler)
    : Subscription(source, iid, make<FunctionSink>(iid, std::move(handler)).get()) {}

Subscription::Subscription(Subscription&& other) noexcept
    : point_(std::move(other.point_)), cookie_(std::exchange(other.cookie_, 0)) {}

Subscription& Subscription::operator=(Subscription&& other) noexcept {
    std::swap(point_, other.point_);
    std::swap(cookie_, other.cookie_);
    return *this;
}

Subscription::~Subscription() {
    if (point_) point_->Unadvise(cookie_);
}

}
