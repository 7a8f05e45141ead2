#pragma once
// The object that sends a file by XModem over a serial port, to a device server in its setup mode.

#include "common/device/connection.h"
#include "norik/serial_port.h"
#include "norik/xmodem.h"

class CFxdSerialLoader : public com::Dispatch<CFxdSerialLoader, IKvLoader, com::ConnectionPoints> {
public:
    CFxdSerialLoader();
    ~CFxdSerialLoader() override { Cancel(); }

    HRESULT Load(BSTR path, int flags) override;
    HRESULT Cancel() override;
    static std::span<const com::Member<CFxdSerialLoader>> members();

private:
    class Connection final : public CKvConnectionImpl {
    public:
        explicit Connection(CFxdSerialLoader& loader)
            : CKvConnectionImpl(*static_cast<IKvLoader*>(&loader)), loader_(loader) {}
        HRESULT Disconnect() override;

        std::optional<SerialPort> port;
        std::string request; // that the receiver has made while there was nothing to send

    private:
        bool aimAt(std::string_view place) override;
        void open() override;
        void close() override;

        CFxdSerialLoader& loader_;
        std::string path_;
    };

    void* findInterface(const GUID& iid) override;
    void receive(std::string_view bytes);
    void fireProgress(int percentage);
    void finish(bool isSent);
    void finish(LONG error, std::string_view details);

    com::SinkList events_{_IKvLoaderEvents::iid};
    Connection connection_{*this};
    std::optional<XmodemSender> sender_;
    bool isApplication_ = false;
};
