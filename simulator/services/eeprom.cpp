// The application's part of the EEPROM. What lies before it belongs to the system: the MAC address and the password.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "system/bytes.h"

#include <algorithm>
#include <string>

namespace {

class Eeprom {
public:
    explicit Eeprom(Device& device) : storage_(device.storage) {}

    uint16_t start = 29; // of the application's part; counts from 1, as its positions do
    uint16_t size() const { return uint16_t(Storage::eepromSize - start + 1); }

    std::string EepromGet(uint16_t position, size_t most) {
        position = std::max<uint16_t>(position, 1);
        std::string text(std::min(most, left(position)), 0);
        bool done = storage_.EepromRead(offset(position), {reinterpret_cast<uint8_t*>(text.data()), text.size()});
        return done ? text : "";
    }
    size_t EepromSet(uint16_t position, std::string_view text) {
        position = std::max<uint16_t>(position, 1);
        text = text.substr(0, left(position));
        return storage_.EepromWrite(offset(position), bytesOf(text)) ? text.size() : 0;
    }

private:
    size_t left(uint16_t position) const { return position > size() ? 0 : size() - position + 1u; }
    uint32_t offset(uint16_t position) const { return start + position - 2u; }

    Storage& storage_;
};

}

void registerEepromServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    Eeprom& eeprom = device.part<Eeprom>();
    syscalls.add(58, [&](Syscall& call) {
        size_t most = std::min(call.ArgByte(2), call.ArgStringCapacity(3));
        call.SetResultString(3, eeprom.EepromGet(call.ArgWord(0), most));
    });
    syscalls.add(59, [&](Syscall& call) {
        call.SetResultByte(6, uint8_t(eeprom.EepromSet(call.ArgWord(4), call.ArgString(0))));
    });
    syscalls.getter(74, [&] { return eeprom.size(); });
    syscalls.getter(181, [&] { return eeprom.start; });
    syscalls.setter<uint16_t>(182, uint16_t(Storage::eepromSize),
                              [&](uint16_t start) { eeprom.start = std::max<uint16_t>(start, 1); });
}
