#include "norik/xmodem.h"

#include "common/protocol/serial_frames.h"

#include <algorithm>
#include <numeric>
#include <utility>

using namespace std::chrono_literals;

namespace {

constexpr char SOH = 0x01, EOT = 0x04, ACK = 0x06, NAK = 0x15, CAN = 0x18, filler = 0x1A, crcRequest = 'C';
constexpr size_t blockSize = 128;
constexpr int mostFailures = 10;
constexpr auto silence = 50ms;
constexpr loop::Milliseconds lastAnswer = 1s; // after the first one to the same packet

}

XmodemSender::XmodemSender(std::string file, Handlers handlers, loop::Milliseconds patience)
    : file_(std::move(file)), handlers_(std::move(handlers)), patience_(patience),
      blocks_((file_.size() + blockSize - 1) / blockSize) {
    file_.resize(blocks_ * blockSize, filler);
}

bool XmodemSender::isRequest(char byte) { return byte == crcRequest || byte == NAK; }

// Only one answer counts: what has come with it can't be about the packet that is sent next.
void XmodemSender::receive(std::string_view bytes) {
    if (bytes.find(CAN) != bytes.npos) return finish(false);
    if (!hasBegun_) return awaitRequest(bytes.back());
    if (bytes.find(ACK) != bytes.npos) return weigh(true);
    if (bytes.find(NAK) != bytes.npos) return weigh(false);
    const bool hasReceivedNothing = !acknowledged_ && !answer_.value_or(false);
    if (hasReceivedNothing && bytes.back() == crcRequest) { // it has not noticed the first block
        usesCrc_ = true;
        repeatUnasked();
    }
}

// A packet that was repeated although nobody had refused it may get two answers. The second must not count for the next
// packet, nor may a receiver that never falls silent put off the decision.
void XmodemSender::weigh(bool isAcknowledged) {
    const bool isFirst = !answer_;
    answer_ = isAcknowledged || answer_.value_or(false);
    if (!isTwiceOnItsWay_) return settle();
    if (isFirst) timer_.startOnce(std::min(patience_, lastAnswer), [this] { settle(); });
}

void XmodemSender::settle() {
    isTwiceOnItsWay_ = false;
    if (*answer_)
        goOn();
    else
        repeat();
}

// A device that is switched on may print "Copyright"; a request has silence after it.
void XmodemSender::awaitRequest(char byte) {
    if (!isRequest(byte)) return timer_.stop();
    usesCrc_ = byte == crcRequest;
    if (!timer_.active()) timer_.startOnce(silence, [this] { send(); });
}

void XmodemSender::send() {
    hasBegun_ = true;
    answer_.reset();
    handlers_.write(packet());
    timer_.startOnce(patience_, [this] { repeatUnasked(); });
}

std::string XmodemSender::packet() const {
    if (acknowledged_ == blocks_) return {EOT};
    std::string data = file_.substr(acknowledged_ * blockSize, blockSize);
    std::string packet = std::string{SOH, char(acknowledged_ + 1), char(~(acknowledged_ + 1))} + data;
    if (!usesCrc_) return packet + char(std::accumulate(data.begin(), data.end(), 0));
    uint16_t crc = protocol::xmodemCrc(data);
    return packet + char(crc >> 8) + char(crc);
}

void XmodemSender::goOn() {
    if (acknowledged_ == blocks_) return finish(true);
    ++acknowledged_;
    failures_ = 0;
    send();
    auto percentage = [this](size_t blocks) { return int(blocks * 100 / blocks_); };
    if (acknowledged_ > 1 && percentage(acknowledged_) == percentage(acknowledged_ - 1)) return;
    auto progress = handlers_.progress;
    progress(percentage(acknowledged_));
}

void XmodemSender::repeat() {
    if (++failures_ < mostFailures) return send();
    cancel();
    finish(false);
}

void XmodemSender::repeatUnasked() {
    isTwiceOnItsWay_ = true;
    repeat();
}

void XmodemSender::cancel() {
    if (hasBegun_) handlers_.write(std::string(2, CAN));
}

void XmodemSender::finish(bool isSent) {
    timer_.stop();
    auto done = handlers_.done;
    done(isSent);
}
