#include "simulator/network/web_server.h"

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/network/http.h"
#include "simulator/network/network.h"
#include "simulator/network/socket_data.h"
#include "simulator/services/resources.h"
#include "system/text.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace {

using Part = HttpState::Part;

constexpr std::string_view requestKeywords = "GET ,If-Modified-Since: ,POST ,Content-Length: ";
enum Keyword : uint8_t { keywordGet = 1, keywordModifiedSince, keywordPost, keywordContentLength };
constexpr size_t longestKeyword = 20, longestValue = 254, longestName = 128, longestPageNames = 40;

constexpr size_t markerSize = 7; // "~", and a code address in six digits
constexpr std::string_view proxyEnd("<kavor_relaywharf_http_proxy_end_of_output>\0", 44);

std::string_view extensionOf(std::string_view name) {
    size_t dot = name.rfind('.');
    return dot == name.npos ? "" : name.substr(dot + 1);
}

}

WebServer::WebServer(Device& device)
    : device_(device), buffers_(device.part<BufferMemory>()), network_(device.part<Network>()) {
    device.part<SocketData>(); // its event rules are there before this takes their place
    addCalls();
    addEvents();
}

// Requests.

void WebServer::receive(Socket& socket) {
    BufferHandle buffer = of(socket, SocketBuffer::receive);
    if (!socket.http.responding)
        HttpReadRequest(socket);
    else if (!socket.proxyOutput) // where this may be the next request
        network_.table.clearReceived(socket);
    socket.dataArmed = buffers_.BufferLength(buffer) ? Socket::waits : Socket::armed;
    device_.wakeMainLoop();
}

void WebServer::HttpReadRequest(Socket& socket) {
    BufferHandle buffer = of(socket, SocketBuffer::receive);
    uint8_t byte;
    while (!socket.http.responding && buffers_.BufferRead(buffer, {&byte, 1})) {
        if (!readByte(socket, char(byte))) return buffers_.BufferDiscardRead(buffer);
        buffers_.BufferCommitRead(buffer);
    }
}

//   POST /form.html?page=2 HTTP/1.0
//   Content-Length: 9
//
//   name=Jane
// False: the byte has to wait until the application has made room for it.
bool WebServer::readByte(Socket& socket, char c) {
    HttpState& http = socket.http;
    switch (http.part) {
    case Part::keyword: readKeyword(socket, c); return true;
    case Part::value: readValue(socket, c); return true;
    case Part::rest:
        if (c == '\r') http.part = Part::keyword;
        return true;
    case Part::query:
        if (c != '\r') return addVariable(socket, c);
        http.part = Part::keyword;
        return true;
    case Part::bodyStart:
        http.part = Part::body;
        if (c == '\n') return true;
        [[fallthrough]];
    case Part::body:
        if (!addVariable(socket, c)) return false;
        if (!--http.bodyLeft) BuildResponseHeader(socket);
    }
    return true;
}

// The first word of a line. A line without any ends the headers.
void WebServer::readKeyword(Socket& socket, char c) {
    HttpState& http = socket.http;
    if (c == '\n') return;
    if (c == '\r' && http.text.empty()) {
        http.part = Part::bodyStart;
        if (!http.isPost || !http.bodyLeft) BuildResponseHeader(socket);
        return;
    }
    if (c != '\r') http.text += c;
    if (c != '\r' && c != ' ' && http.text.size() <= longestKeyword) return;
    http.keyword = uint8_t(MatchName(http.text, requestKeywords));
    http.part = http.keyword ? Part::value : c == '\r' ? Part::keyword : Part::rest;
    http.text.clear();
}

void WebServer::readValue(Socket& socket, char c) {
    HttpState& http = socket.http;
    bool isPath = http.keyword == keywordGet || http.keyword == keywordPost;
    if (c != '\r' && !(isPath && (c == ' ' || c == '?'))) {
        if (http.text.size() < longestValue) http.text += c;
        return;
    }
    if (http.keyword == keywordPost) http.isPost = true;
    if (http.keyword == keywordContentLength) http.bodyLeft = ParseContentLength(http.text);
    if (http.keyword == keywordModifiedSince) http.copyIsCurrent = !CheckModifiedSince(http.text, buildTime(24, 12));
    if (isPath) HttpLookupPage(socket, http.text);
    http.part = c == '\r' ? Part::keyword : c == '?' ? Part::query : Part::rest;
    http.text.clear();
}

// The application reads the variables, unless it has no buffer for them.
bool WebServer::addVariable(Socket& socket, char c) {
    BufferHandle buffer = of(socket, SocketBuffer::variables);
    return !buffers_.BufferCapacity(buffer) || buffers_.append(buffer, {&c, 1});
}

// Pages.

// "Sat, 26-Dec-26 10:00:00 " and "261226100000" are parts of it.
std::string_view WebServer::buildTime(size_t start, size_t size) const {
    std::string_view text = device_.image.buildTime;
    return text.substr(std::min(start, text.size()), size);
}

void WebServer::HttpLookupPage(Socket& socket, std::string_view path) {
    auto find = [this](const std::string& name) { return ResourceFileFind(device_.image, name); };
    path = path.substr(path.find('/') + 1);
    std::string name = path.size() < 2 ? "index.html" : DecodeUrl(path, longestName);

    bool hasGzExtension = text::sameName(extensionOf(name), "GZ");
    bool isCompressed = hasGzExtension && name.find('.') != name.rfind('.'); // "style.css.gz"
    std::string plainName = isCompressed ? name.substr(0, name.rfind('.')) : name;
    uint8_t type = contentTypeOf(extensionOf(plainName));

    std::optional<ResourceFile> file;
    if (type == contentHtml) {
        if (!isCompressed) file = find(name);
    } else if (!hasGzExtension && (file = find(name + ".gz"))) {
        isCompressed = true;
    } else if (MatchName(plainName, pageNames_)) {
        type = contentHtml;
        isCompressed = false;
        file = find(plainName.substr(0, plainName.rfind('.')) + ".html");
    } else {
        file = find(name);
    }
    if (!file && contentTypes[type].use == ContentType::page) {
        isCompressed = false;
        file = find("404.html");
    }

    HttpState& http = socket.http;
    http.contentType = type;
    http.isCompressed = isCompressed;
    http.page = file ? file->address : 0;
    http.pageSize = file ? uint16_t(file->bytes.size()) : 0;
    http.position = 0;
}

void WebServer::BuildResponseHeader(Socket& socket) {
    HttpState& http = socket.http;
    ContentType type = contentTypes[http.contentType];
    if (type.use == ContentType::asset && findCode(socket, http.pageSize)) type.use = ContentType::page;
    std::string header;
    if (!http.pageSize) {
        header = "HTTP/1.0 404 Not found\r\n\r\n";
    } else if (type.use == ContentType::asset && http.copyIsCurrent) {
        header = "HTTP/1.0 304 Not modified\r\n\r\n";
        http.pageSize = 0;
    } else {
        header = responseHeader(type, http.isCompressed, buildTime(0, 24));
    }
    http.responding = true;
    BufferHandle buffer = of(socket, SocketBuffer::transmit);
    buffers_.BufferDiscardWrite(buffer);
    if (!buffers_.append(buffer, header)) http.pageSize = 0; // without room for a header there is no response
    callBack(socket, buffers_.BufferCapacity(buffer));
}

// Output.

// Brings as much of the page into the transmit buffer as there is room for, or until its code has to run.
Turn WebServer::HttpSendPage(Socket& socket) {
    constexpr Turn done{.action = Turn::drop};
    HttpState& http = socket.http;
    if (!socket.isEstablished()) http.pageRuns = false;
    if (!socket.isEstablished() || !http.responding || http.hasEnded) return done;

    BufferHandle buffer = of(socket, SocketBuffer::transmit);
    while (!unsentPage(socket).empty()) {
        size_t size = std::min(unsentPage(socket).size(), roomForText(socket));
        if (!size) {
            callBack(socket, buffers_.BufferCapacity(buffer) / 4);
            return done;
        }
        auto code = findCode(socket, size);
        if (code) size = code->place;
        buffers_.BufferWrite(buffer, unsentPage(socket).first(size));
        buffers_.BufferCommitWrite(buffer);
        http.position += uint16_t(size);
        if (!code) continue;

        if (isPageTaken(socket)) {
            callBack(socket, buffers_.BufferCapacity(buffer));
            socket.roomArmed = Socket::waits;
            return done;
        }
        http.position += markerSize;
        socket.codePage = http.page;
        bool goesOn = std::exchange(http.pageRuns, true);
        socket.pageCodeRuns = true;
        return {.action = Turn::runProcedure, .procedure = code->address, .keepRegisters = goesOn};
    }
    finish(socket);
    return done;
}

std::span<const uint8_t> WebServer::unsentPage(const Socket& socket) const {
    const HttpState& http = socket.http;
    return device_.image.bytes().subspan(http.page + http.position, http.pageSize - http.position);
}

// Half of the buffer is for what the page's code writes.
size_t WebServer::roomForText(const Socket& socket) const {
    BufferHandle buffer = of(socket, SocketBuffer::transmit);
    size_t room = buffers_.BufferCapacity(buffer) / 2;
    return room - std::min<size_t>(room, buffers_.written(buffer));
}

// The first marker in the next bytes; it may end behind them. What only looks like one is text.
std::optional<WebServer::Code> WebServer::findCode(const Socket& socket, size_t size) const {
    if (socket.http.isCompressed || !contentTypes[socket.http.contentType].mayHoldCode) return std::nullopt;
    std::string_view text = textOf(unsentPage(socket)).substr(0, size + markerSize - 1);
    for (size_t place = text.find('~'); place < size; place = text.find('~', place + 1)) {
        std::string_view digits = text.substr(place).substr(1, markerSize - 1);
        uint32_t address = 0;
        bool isNumber = std::from_chars(digits.begin(), digits.end(), address, 16).ptr == digits.end();
        if (digits.size() == markerSize - 1 && isNumber && address < device_.image.section(MOFA_SECTION_CODE).m_dwSize)
            return Code{place, address};
    }
    return std::nullopt;
}

// A page's variables exist only once, so its code serves one socket after the other.
bool WebServer::isPageTaken(const Socket& socket) const {
    return std::ranges::any_of(network_.table.sockets, [&](const Socket& other) {
        bool isServed = other.httpMode && other.isEstablished() && other.http.pageRuns;
        return other.number != socket.number && other.codePage == socket.http.page && (isServed || other.pageWaits);
    });
}

// For the code of a page, before it returns.
void WebServer::HttpSetPagePosition(uint16_t position, bool isLast) {
    const Event& event = device_.machine.event();
    if (event.code != eventSocketRoom) return;
    Socket& socket = network_.table.sockets[event.object()];
    if (!socket.http.pageRuns) return;
    socket.http.position = std::min(position, socket.http.pageSize);
    if (!isLast) return;
    socket.http.pageRuns = false;
    callBack(socket, buffers_.BufferCapacity(of(socket, SocketBuffer::transmit)));
}

// The connection ends with the response, or behind a mark in the stream the next request may follow.
void WebServer::finish(Socket& socket) {
    HttpState& http = socket.http;
    BufferHandle buffer = of(socket, SocketBuffer::transmit);
    http.pageRuns = false;
    if (!socket.proxyOutput || !buffers_.BufferCapacity(buffer)) {
        http.hasEnded = device_.PostMessage(messageSocketClose, socket.number);
        if (!http.hasEnded) callBack(socket, buffers_.BufferCapacity(buffer));
    } else if (!http.proxyEndWritten) {
        http.proxyEndWritten = buffers_.append(buffer, proxyEnd);
        callBack(socket, 0);
    } else if (buffers_.BufferLength(buffer)) {
        callBack(socket, 0);
    } else {
        buffers_.BufferClear(of(socket, SocketBuffer::variables));
        http = {};
        socket.dataArmed = Socket::armed;
        device_.wakeMainLoop();
    }
}

// Events.

// The socket's turn comes when no more than so many bytes wait to be sent.
void WebServer::callBack(Socket& socket, uint32_t waiting) {
    socket.roomThreshold = waiting;
    socket.roomArmed = Socket::armed;
    device_.wakeMainLoop();
}

void WebServer::addEvents() {
    auto socketOf = [this](const Event& event) -> Socket& { return network_.table.sockets[event.object()]; };
    auto isServed = [](const Socket& socket) { return socket.httpMode && socket.protocol == tcpSocket; };
    device_.hooks.tick.push_back([=, this] {
        std::lock_guard lock(device_.mutex);
        for (Socket& socket : network_.table.sockets)
            if (isServed(socket) && socket.roomArmed == Socket::waits) socket.roomArmed = Socket::armed;
    });

    EventRules& data = device_.eventRules[eventSocketData];
    data.begin = [=, this, others = data.begin](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = socketOf(event);
        if (!isServed(socket)) return others(event);
        receive(socket);
        return Turn{.action = Turn::drop};
    };
    data.busy = [=, this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        return isServed(socketOf(event)) ? &requestWaits_ : nullptr;
    };

    // The rest of a long request may have waited for the application to read the variables.
    EventRules& variables = device_.eventRules[eventSocketVariables];
    variables.end = [=, this, others = variables.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = socketOf(event);
        if (isServed(socket) && socket.dataArmed == Socket::waits) socket.dataArmed = Socket::armed;
        return others(event);
    };

    EventRules& room = device_.eventRules[eventSocketRoom];
    room.begin = [=, this, others = room.begin](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = socketOf(event);
        device_.selected.socket = socket.number;
        if (isServed(socket)) return HttpSendPage(socket);
        socket.http.pageRuns = false;
        return others(event);
    };
    // When a piece of the page's code has ended, the text behind it follows.
    room.end = [=, this, others = room.end](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = socketOf(event);
        socket.pageCodeRuns = false;
        if (isServed(socket) && socket.http.pageRuns) return true;
        socket.http.pageRuns = false;
        return others(event);
    };
    room.busy = [=, this](const Event& event) {
        std::lock_guard lock(device_.mutex);
        return isServed(socketOf(event)) ? &socketOf(event).pageWaits : nullptr;
    };
    room.resumed = [=, this, others = room.resumed](const Event& event) {
        std::lock_guard lock(device_.mutex);
        Socket& socket = socketOf(event);
        others(event);
        if (isServed(socket)) callBack(socket, buffers_.BufferCapacity(of(socket, SocketBuffer::transmit)));
    };
}

// System calls.

void WebServer::addCalls() {
    auto add = [this](uint32_t number, auto handler) {
        device_.syscalls.add(number, [this, handler](Syscall& call) {
            std::lock_guard lock(device_.mutex);
            handler(call);
        });
    };
    auto current = [this]() -> Socket& { return network_.table.sockets[device_.selected.socket]; };
    add(183, [=, this](Syscall&) {
        if (current().httpMode) receive(current());
    });
    add(515, [=, this](Syscall&) {
        if (current().httpMode) callBack(current(), buffers_.BufferCapacity(of(current(), SocketBuffer::transmit)));
    });
    add(510, [this](Syscall& call) { HttpSetPagePosition(call.ArgWord(0), false); });
    add(60, [this](Syscall& call) { HttpSetPagePosition(call.ArgWord(0), true); });
    add(542, [this](Syscall& call) { pageNames_ = call.ArgString(0).substr(0, longestPageNames); });
    add(541, [this](Syscall& call) { call.SetResultString(0, pageNames_); });
}

void registerWebServices(Device& device) { device.part<WebServer>(); }
