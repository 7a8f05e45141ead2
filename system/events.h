#pragma once
// Connection points: an object announces events to any number of sinks.

#include "system/automation.h"
#include "system/dispatch.h"
#include "system/object.h"

#include <functional>
#include <vector>

struct IConnectionPointContainer;

// A connected sink; the receiver of the record releases it.
struct CONNECTDATA {
    IUnknown* pUnk;
    DWORD dwCookie;
};

struct IEnumConnections : Interface<IUnknown, "{B196B287-BAB4-101A-B69C-00AA00341D07}"> {
    virtual HRESULT Next(ULONG count, CONNECTDATA* connections, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnections** copy) = 0;
};

struct IConnectionPoint : Interface<IUnknown, "{B196B286-BAB4-101A-B69C-00AA00341D07}"> {
    virtual HRESULT GetConnectionInterface(GUID* iid) = 0;
    virtual HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) = 0;
    virtual HRESULT Advise(IUnknown* sink, DWORD* cookie) = 0;
    virtual HRESULT Unadvise(DWORD cookie) = 0;
    virtual HRESULT EnumConnections(IEnumConnections** connections) = 0;
};

struct IEnumConnectionPoints : Interface<IUnknown, "{B196B285-BAB4-101A-B69C-00AA00341D07}"> {
    virtual HRESULT Next(ULONG count, IConnectionPoint** points, ULONG* fetched) = 0;
    virtual HRESULT Skip(ULONG count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnectionPoints** copy) = 0;
};

struct IConnectionPointContainer : Interface<IUnknown, "{B196B284-BAB4-101A-B69C-00AA00341D07}"> {
    virtual HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) = 0;
    virtual HRESULT FindConnectionPoint(const GUID& iid, IConnectionPoint** point) = 0;
};

namespace com {

// The sinks of one event interface. Firing calls them in order, goes on after one that fails and skips one that was
// unadvised meanwhile; one that joins meanwhile waits for the next event. A freed place is used again by the next sink.
// The list must outlive the firing.
class SinkList {
public:
    explicit SinkList(const GUID& iid) : iid_(iid) {}

    const GUID& iid() const { return iid_; }
    HRESULT advise(IUnknown* sink, DWORD* cookie); // CONNECT_E_CANNOTCONNECT when the sink lacks the interface
    HRESULT unadvise(DWORD cookie);
    std::vector<std::pair<Ref<IUnknown>, DWORD>> connections() const;

    // For custom event interfaces: sinks.fire<_IKvDebuggeeEvents>([](auto& sink) { sink.OnKeepAlive(); });
    template <class Sink, class Call> void fire(Call&& call) const {
        const std::vector<Ref<IUnknown>> sinks = places_;
        for (size_t place = 0; place < sinks.size(); ++place)
            if (sinks[place] && sinks[place] == places_[place]) call(static_cast<Sink&>(*sinks[place]));
    }
    // For dispinterfaces: the member's number and its arguments in their declared order.
    void fire(DISPID member, std::initializer_list<Variant> arguments) const;

private:
    GUID iid_;
    std::vector<Ref<IUnknown>> places_; // the event interfaces; a cookie is a place's number, from 1
};

// The container face of an object with events. Derive from it beside the object's interfaces and name the lists in
// the order in which they are enumerated:
//   class Device : public com::Object<IKvLoader, com::ConnectionPoints> {
//       Device() { offerEvents({&loaderEvents_}); }
class ConnectionPoints : public IConnectionPointContainer {
public:
    HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) override;
    HRESULT FindConnectionPoint(const GUID& iid, IConnectionPoint** point) override;

protected:
    void offerEvents(std::vector<SinkList*> lists) { lists_ = std::move(lists); }
    ~ConnectionPoints() = default;

private:
    std::vector<SinkList*> lists_;
};

constexpr HRESULT CONNECT_E_CANNOTCONNECT = HRESULT(0x80040202);

// A sink connected to a source for as long as this object lives.
class Subscription {
public:
    Subscription() = default;
    Subscription(IUnknown* source, const GUID& iid, IUnknown* sink); // throws a ComError
    // A dispinterface's events as calls of a function with the member's number and its arguments.
    Subscription(IUnknown* source, const GUID& iid, std::function<void(DISPID, const Arguments&)> handler);
    Subscription(Subscription&& other) noexcept;
    Subscription& operator=(Subscription&& other) noexcept;
    ~Subscription();

private:
    Ref<IConnectionPoint> point_;
    DWORD cookie_ = 0;
};

}
