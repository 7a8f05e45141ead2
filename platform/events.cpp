#include "platform/events.h"

#include <algorithm>

namespace com {

HRESULT SinkList::advise(IUnknown* sink, DWORD* cookie) {
    if (!sink || !cookie) return fail(E_POINTER);
    *cookie = 0;
    void* face = nullptr;
    if (FAILED(sink->QueryInterface(iid_, &face)) || !face) return fail(CONNECT_E_CANNOTCONNECT);
    return guard([&] {
        // Every interface begins with IUnknown, so that the reference on the face can be held as one of those.
        Entry entry{Ref<IUnknown>::adopt(static_cast<IUnknown*>(face)), face, ++lastCookie_};
        *cookie = entry.cookie;
        auto free = std::find_if(entries_.begin(), entries_.end(), [](const Entry& place) { return !place.cookie; });
        if (free != entries_.end())
            *free = std::move(entry);
        else
            entries_.push_back(std::move(entry));
    });
}

HRESULT SinkList::unadvise(DWORD cookie) {
    for (Entry& entry : entries_) {
        if (!cookie || entry.cookie != cookie) continue;
        Entry freed = std::exchange(entry, Entry()); // the sink may end with its reference, and call back
        return S_OK;
    }
    return fail(CONNECT_E_NOCONNECTION);
}

bool SinkList::isAdvised(const Entry& entry) const {
    return entry.cookie && std::any_of(entries_.begin(), entries_.end(),
                                       [&](const Entry& place) { return place.cookie == entry.cookie; });
}

void SinkList::fire(DISPID member, std::initializer_list<Variant> arguments) const {
    fire<IDispatch>([&](IDispatch& sink) { invoke(&sink, member, DISPATCH_METHOD, arguments); });
}

namespace {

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

private:
    Ref<IConnectionPointContainer> container_; // keeps the list alive
    SinkList& sinks_;
};

class ConnectionPointList : public Object<IEnumConnectionPoints> {
public:
    explicit ConnectionPointList(std::vector<Ref<IConnectionPoint>> points, size_t next = 0)
        : points_(std::move(points)), next_(next) {}

    HRESULT Next(ULONG count, IConnectionPoint** points, ULONG* fetched) override {
        if (!points || (!fetched && count != 1)) return fail(E_POINTER);
        ULONG given = 0;
        for (; given < count && next_ < points_.size(); ++given)
            points[given] = Ref(points_[next_++]).detach();
        if (fetched) *fetched = given;
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(ULONG count) override {
        size_t left = points_.size() - next_;
        next_ += std::min<size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        next_ = 0;
        return S_OK;
    }
    HRESULT Clone(IEnumConnectionPoints** copy) override {
        if (!copy) return fail(E_POINTER);
        return guard([&] { *copy = make<ConnectionPointList>(points_, next_).detach(); });
    }

private:
    std::vector<Ref<IConnectionPoint>> points_;
    size_t next_;
};

// A dispinterface whose members all lead to one function.
class FunctionSink : public Object<IDispatch> {
public:
    FunctionSink(const GUID& iid, std::function<void(DISPID, const Arguments&)> handler)
        : iid_(iid), handler_(std::move(handler)) {}

    HRESULT GetTypeInfoCount(UINT* count) override {
        if (count) *count = 0;
        return count ? S_OK : E_POINTER;
    }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, DISPID*) override { return E_NOTIMPL; }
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
