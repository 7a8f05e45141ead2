#pragma once
// What every connection shares, whatever it leads to: its address, whether it stands, and its events.

#include "interfaces/norpak.h"
#include "system/errors.h"
#include "system/events.h"

#include <optional>

class CKvConnectionImpl : public com::Dispatched<CKvConnectionImpl, com::Part<IKvConnection>> {
public:
    com::SinkList events{_IKvConnectionEvents::iid};
    std::function<void()> onLoss; // the port of a standing connection has gone; the client hears of it next

    HRESULT put_Address(BSTR address) override;
    HRESULT get_Address(BSTR* address) override;
    HRESULT put_TransportParams(BSTR parameters) override;
    HRESULT get_TransportParams(BSTR* parameters) override;
    HRESULT get_Connected(VARIANT_BOOL* connected) override;
    HRESULT Connect() override;
    HRESULT Disconnect() override;
    static std::span<const com::Member<CKvConnectionImpl>> members();

protected:
    explicit CKvConnectionImpl(IUnknown& object) : Dispatched(object) {}
    ~CKvConnectionImpl() = default;

    // Takes the address without its password, or an empty text for none. False when it is no address.
    virtual bool aimAt(std::string_view place) = 0;
    virtual void open() = 0;  // ends with finish() or lose(), at once or later
    virtual void close() = 0; // without an event

    const std::optional<std::string>& password() const { return password_; }
    void finish(LONG error, std::string_view details);
    void lose(const errors::SystemError& reason); // the port can't be opened, or has gone

private:
    void fire(DISPID event, LONG code, std::string_view details);

    bool isConnected_ = false;
    Bstr address_, parameters_;
    std::optional<std::string> password_;
};
