#include "norik/search.h"

#include "interfaces/norpak.h"
#include "system/bytes.h"
#include "system/host.h"

namespace {

constexpr uint32_t identityTag = 1, stateTag = 2;
constexpr int roomForReplies = 1 << 20; // everybody answers a call at the same moment
constexpr int mostAtOnce = 256;         // replies between two turns of the message loop

// "A<SIMULATOR-3.60.94>/build-1/lamps"
void readIdentity(std::string_view reply, Sighting& device) {
    if (!reply.starts_with(protocol::accepted)) return;
    reply.remove_prefix(1);
    for (std::string* field : {&device.version, &device.buildId}) {
        *field = reply.substr(0, reply.find('/'));
        reply.remove_prefix(std::min(field->size() + 1, reply.size()));
    }
    device.application = reply;
}

KAVOR_PCODE_MACHINE_MODE readState(std::string_view reply, const Sighting& device) {
    auto state = reply.starts_with(protocol::accepted) ? protocol::parseState(reply) : std::nullopt;
    // A device that is not being debugged tells nothing, but nobody can have stopped its application.
    if (!state) return device.buildId.empty() && device.application.empty() ? KPCM_MODE_UNKNOWN : KPCM_MODE_RUNNING;
    switch (state->mode()) {
        using enum protocol::MachineMode;
    case running:
    case runningTrace: return KPCM_MODE_RUNNING;
    case stoppedIdle: return KPCM_MODE_STOPPED_IDLE;
    case stoppedBusy:
    case stoppedBusyTrace: return KPCM_MODE_STOPPED_BUSY;
    default: return KPCM_MODE_UNKNOWN;
    }
}

}

Search::Search(DeviceKind kind, const std::vector<UdpWay>& ways, Handler found)
    : kind_(kind), found_(std::move(found)) {
    for (const UdpWay& each : ways)
        try {
            Way& way = ways_.emplace_back(each);
            way.socket.makeRoom(roomForReplies);
            way.watch.start(way.socket.descriptor(), [this, &way] { receive(way); });
        } catch (const errors::SystemError&) { // an adapter that has just lost its address
        }
}

void Search::call() {
    lastCall_ = Host::current().steadyTime();
    for (Way& way : ways_)
        send(way, "_?");
}

void Search::send(Way& way, std::string_view request) {
    way.socket.send(bytesOf(request),
                    {way.to, kind_ == DeviceKind::server ? protocol::serverPort : protocol::devicePort});
}

void Search::receive(Way& way) {
    auto alive = shared_from_this();
    for (int i = 0; i < mostAtOnce && !hasEnded_; ++i) {
        std::array<uint8_t, protocol::longestMessage> buffer;
        network::Address from;
        auto size = way.socket.receive(buffer, from);
        if (!size) return;
        std::string_view datagram = textOf(std::span(buffer).first(*size));
        if (auto reply = protocol::parseReply(datagram.substr(0, datagram.find('\0')))) hear(way, *reply, from.ip);
    }
}

void Search::hear(Way& way, const protocol::Reply& reply, uint32_t sender) {
    auto [text, tag] = protocol::splitTag(reply.text);
    if (tag != identityTag && tag != stateTag) return meet(way, reply.address, sender);
    Question answered = tag == identityTag ? Question::identity : Question::state;
    auto known = way.interviews.find(reply.address);
    if (known == way.interviews.end() || known->second.open != answered) return;

    Interview& interview = known->second;
    if (answered == Question::identity)
        readIdentity(text, interview.told);
    else
        interview.told.state = readState(text, interview.told);
    if (answered == Question::state || kind_ == DeviceKind::server) return report(interview);
    interview.open = Question::state;
    ask(way, interview);
}

void Search::meet(Way& way, const network::MacAddress& device, uint32_t sender) {
    Whereabouts& whereabouts = devices_[device];
    whereabouts.isLocal |= sender == network::loopbackAddress;
    whereabouts.isReachable |= !((sender ^ way.adapter.ip) & way.adapter.netmask);
    auto [interview, isNew] = way.interviews.try_emplace(device);
    int latency = int((Host::current().steadyTime() - lastCall_) / 1'000'000);
    if (isNew) interview->second.told = {.mac = device, .adapter = way.adapter, .ip = sender, .latency = latency};
    ask(way, interview->second);
}

void Search::ask(Way& way, const Interview& interview) {
    if (interview.open == Question::none) return;
    const std::string address = "_" + protocol::addressText(interview.told.mac);
    send(way, interview.open == Question::identity ? protocol::tagged(address + "X", identityTag)
                                                   : protocol::tagged(address + "PC", stateTag));
}

void Search::report(Interview& interview) {
    interview.open = Question::none;
    Sighting& device = interview.told;
    const Whereabouts& whereabouts = devices_[device.mac];
    // On the virtual cable the simulator has an address of its own.
    if (whereabouts.isLocal && device.ip == device.adapter.ip) device.ip = network::loopbackAddress;
    device.isReachable = whereabouts.isReachable;
    found_(device);
}

void Search::reportRest() {
    for (Way& way : ways_)
        for (auto& [mac, interview] : way.interviews)
            if (interview.open != Question::none && !hasEnded_) report(interview);
}

void Search::end() {
    hasEnded_ = true;
    for (Way& way : ways_)
        way.watch.stop();
}
