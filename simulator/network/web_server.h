#pragma once
// Serves the application's resource files as web pages, on sockets in HTTP mode.
//
// A request is read as its bytes arrive. Once the response's header is written, the socket's room events bring the page
// into the transmit buffer, piece by piece. A page may hold code of the application:
//
//     <p>It is ~000a3f o'clock</p>
//
// At the marker the procedure at code address 0A3F runs. What it writes to the socket becomes part of the page, and
// before it returns it tells where the text goes on. A loop in the page's code may go back in the text.

#include "simulator/device/events.h"
#include "simulator/network/socket.h"
#include "simulator/ports/buffers.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

class Device;
class Network;

class WebServer {
public:
    explicit WebServer(Device& device);

private:
    void addCalls();
    void addEvents();

    void receive(Socket& socket);
    void HttpReadRequest(Socket& socket);
    bool readByte(Socket& socket, char c);
    void readKeyword(Socket& socket, char c);
    void readValue(Socket& socket, char c);
    bool addVariable(Socket& socket, char c);

    std::string_view buildTime(size_t start, size_t size) const;
    void HttpLookupPage(Socket& socket, std::string_view path);
    void BuildResponseHeader(Socket& socket);

    Turn HttpSendPage(Socket& socket);
    std::span<const uint8_t> unsentPage(const Socket& socket) const;
    size_t roomForText(const Socket& socket) const;
    struct Code {
        size_t place;     // of its marker in the text
        uint32_t address; // of the code
    };
    std::optional<Code> findCode(const Socket& socket, size_t size) const;
    bool isPageTaken(const Socket& socket) const;
    void HttpSetPagePosition(uint16_t position, bool isLast);
    void finish(Socket& socket);

    void callBack(Socket& socket, uint32_t waiting);
    BufferHandle of(const Socket& socket, SocketBuffer buffer) const { return buffers_.of(socket.number, buffer); }

    Device& device_;
    BufferMemory& buffers_;
    Network& network_;
    std::string pageNames_;     // "data.json,feed.xml": made by data.html and feed.html
    bool requestWaits_ = false; // never: the application has no handler for requests that could stand in a doevents
};
