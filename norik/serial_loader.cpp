#include "norik/serial_loader.h"

#include "common/device/load_texts.h"
#include "system/bytes.h"
#include "system/dual.h"
#include "system/files.h"
#include "system/text.h"

CFxdSerialLoader::CFxdSerialLoader() {
    offerEvents({&connection_.events, &events_});
    connection_.onLoss = [this] {
        if (sender_) finish(false);
    };
}

void* CFxdSerialLoader::findInterface(const GUID& iid) {
    return iid == IKvConnection::iid ? static_cast<IKvConnection*>(&connection_) : nullptr;
}

bool CFxdSerialLoader::Connection::aimAt(std::string_view place) {
    path_ = place;
    return true;
}

void CFxdSerialLoader::Connection::open() {
    try {
        port.emplace(
            path_, [this](std::string_view bytes) { loader_.receive(bytes); },
            [this](const errors::SystemError& reason) { lose(reason); });
    } catch (const errors::SystemError& reason) {
        return lose(reason);
    }
    finish(errors::success, "Serial connection established");
}

// A receiver can't go on where an earlier connection has ended.
HRESULT CFxdSerialLoader::Connection::Disconnect() {
    Ref<IUnknown> alive(this);
    loader_.Cancel();
    return CKvConnectionImpl::Disconnect();
}

void CFxdSerialLoader::Connection::close() {
    port.reset();
    request.clear();
}

HRESULT CFxdSerialLoader::Load(BSTR path, int flags) {
    if (sender_ || !connection_.port) return com::fail(HRESULT_FROM_WIN32(errors::notReady));
    return com::guard([&]() -> HRESULT {
        std::string file(textOf(files::read(bstrUtf8(path))));
        if (file.empty()) return com::fail(HRESULT_FROM_WIN32(errors::badFormat));
        isApplication_ = flags & KLOAD_APPLICATION;
        auto write = [this](std::string_view bytes) {
            if (connection_.port) connection_.port->write(bytes);
        };
        sender_.emplace(std::move(file),
                        XmodemSender::Handlers{.write = write,
                                               .progress = [this](int percentage) { fireProgress(percentage); },
                                               .done = [this](bool isSent) { finish(isSent); }});
        if (!connection_.request.empty()) sender_->receive(std::exchange(connection_.request, {}));
        return S_OK;
    });
}

void CFxdSerialLoader::receive(std::string_view bytes) {
    if (sender_) return sender_->receive(bytes);
    connection_.request.assign(XmodemSender::isRequest(bytes.back()) ? 1 : 0, bytes.back());
}

HRESULT CFxdSerialLoader::Cancel() {
    if (!sender_) return S_OK;
    sender_->cancel();
    finish(errors::cancelled, loadCancelled);
    return S_OK;
}

void CFxdSerialLoader::fireProgress(int percentage) {
    Ref<IKvLoader> alive(this);
    events_.fire(_IKvLoaderEvents::OnLoadProgress, {LONG(percentage)});
}

void CFxdSerialLoader::finish(bool isSent) {
    if (isSent) return finish(errors::success, isApplication_ ? applicationLoaded : firmwareLoaded);
    finish(errors::generalFailure, isApplication_ ? applicationNotLoaded : firmwareNotLoaded);
}

void CFxdSerialLoader::finish(LONG error, std::string_view details) {
    Ref<IKvLoader> alive(this);
    sender_.reset();
    events_.fire(_IKvLoaderEvents::OnLoadComplete, {error, text::widen(details)});
}

std::span<const com::Member<CFxdSerialLoader>> CFxdSerialLoader::members() {
    using Self = CFxdSerialLoader;
    static const com::Member<Self> table[] = {
        com::method<Self, &IKvLoader::Load>(190),
        com::method<Self, &IKvLoader::Cancel>(192),
    };
    return table;
}
