#include "common/device/connection.h"

#include "system/dual.h"
#include "system/text.h"

namespace {

HRESULT returnCopy(const Bstr& text, BSTR* result) {
    if (!result) return com::fail(E_POINTER);
    *result = nullptr;
    return text.get() ? returnText(text.view(), result) : S_OK;
}

}

HRESULT CKvConnectionImpl::put_Address(BSTR address) {
    return com::guard([&]() -> HRESULT {
        std::string text = bstrUtf8(address);
        size_t separator = text.rfind('@');
        bool hasPassword = separator != text.npos;
        std::string place = hasPassword ? text.substr(separator + 1) : text;
        if ((hasPassword && place.empty()) || !aimAt(place)) return com::fail(E_INVALIDARG);
        address_ = text.empty() ? Bstr() : Bstr(bstrView(address));
        password_ = hasPassword ? std::optional(text.substr(0, separator)) : std::nullopt;
        return S_OK;
    });
}

HRESULT CKvConnectionImpl::get_Address(BSTR* address) { return returnCopy(address_, address); }

HRESULT CKvConnectionImpl::put_TransportParams(BSTR parameters) {
    return com::guard([&] { parameters_ = parameters ? Bstr(bstrView(parameters)) : Bstr(); });
}

HRESULT CKvConnectionImpl::get_TransportParams(BSTR* parameters) { return returnCopy(parameters_, parameters); }

HRESULT CKvConnectionImpl::get_Connected(VARIANT_BOOL* connected) {
    return returnValue(variantBool(isConnected_), connected);
}

HRESULT CKvConnectionImpl::Connect() {
    if (isConnected_) return S_OK;
    return com::guard([&] {
        Ref<IUnknown> alive(this);
        close();
        open();
    });
}

void CKvConnectionImpl::finish(LONG error, std::string_view details) {
    isConnected_ = !error;
    fire(_IKvConnectionEvents::OnConnectComplete, error, details);
}

HRESULT CKvConnectionImpl::Disconnect() {
    bool wasConnected = std::exchange(isConnected_, false);
    close();
    if (wasConnected) fire(_IKvConnectionEvents::OnDisconnect, errors::success, "Connection closed");
    return S_OK;
}

// Never with the reason's own code: "access denied" would make the client ask for a password.
void CKvConnectionImpl::lose(const errors::SystemError& reason) {
    Ref<IUnknown> alive(this);
    bool wasConnected = std::exchange(isConnected_, false);
    close();
    if (!wasConnected) return finish(errors::generalFailure, reason.what());
    if (onLoss) onLoss();
    if (!isConnected_) fire(_IKvConnectionEvents::OnDisconnect, errors::generalFailure, reason.what());
}

void CKvConnectionImpl::fire(DISPID event, LONG code, std::string_view details) {
    Ref<IUnknown> alive(this);
    events.fire(event, {code, text::widen(details)});
}

std::span<const com::Member<CKvConnectionImpl>> CKvConnectionImpl::members() {
    using Self = CKvConnectionImpl;
    static const com::Member<Self> table[] = {
        com::setter<Self, &IKvConnection::put_Address>(150),
        com::getter<Self, &IKvConnection::get_Address>(150),
        com::setter<Self, &IKvConnection::put_TransportParams>(157),
        com::getter<Self, &IKvConnection::get_TransportParams>(157),
        com::getter<Self, &IKvConnection::get_Connected>(152),
        com::method<Self, &IKvConnection::Connect>(153),
        com::method<Self, &IKvConnection::Disconnect>(154),
    };
    return table;
}
