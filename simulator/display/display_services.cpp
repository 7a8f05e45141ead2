// How the application draws on the display. Every drawing call shows its work at once, unless updates are locked.

#include "simulator/device/device.h"
#include "simulator/device/services.h"
#include "simulator/display/display.h"
#include "simulator/display/display_pictures.h"
#include "simulator/display/display_shapes.h"
#include "simulator/display/display_text.h"
#include "simulator/flash_disk/flash_files.h"
#include "simulator/services/number_list.h"
#include "simulator/services/resources.h"

#include <algorithm>
#include <stdexcept>

namespace {

// How a display is wired to the device. It is kept for the application and changes nothing here.
struct Wiring {
    explicit Wiring(Device&) {}

    uint8_t optionA = 0, optionB = 0;
    std::vector<uint8_t> lines;
};

void addOptions(Device& device, Display& display) {
    SyscallTable& syscalls = device.syscalls;
    syscalls.getter(308, [&] { return uint8_t(display.enabled); });
    syscalls.setter<uint8_t>(309, 1, [&](uint8_t on) {
        display.enabled = on;
        display.unlockAllUpdates();
    });
    auto whileDisabled = [&](auto& option) {
        return [&](auto value) {
            if (!display.enabled) option = value;
        };
    };
    auto atLeastOne = [=](uint16_t& size) {
        return [=, set = whileDisabled(size)](uint16_t value) { set(std::max<uint16_t>(value, 1)); };
    };
    syscalls.getter(311, [&] { return display.width; });
    syscalls.setter<uint16_t>(312, Display::mostColumns, atLeastOne(display.width));
    syscalls.getter(313, [&] { return display.height; });
    syscalls.setter<uint16_t>(314, Display::mostRows, atLeastOne(display.height));

    auto& wiring = device.part<Wiring>();
    syscalls.getter(317, [&] { return wiring.optionA; });
    syscalls.setter<uint8_t>(318, 1, whileDisabled(wiring.optionA));
    syscalls.getter(319, [&] { return wiring.optionB; });
    syscalls.setter<uint8_t>(320, 1, whileDisabled(wiring.optionB));
    syscalls.getter(310, [] { return uint8_t(0); });
    syscalls.add(321, [&](Syscall& call) { setResultNumberList(call, wiring.lines); });
    syscalls.add(322, [&](Syscall& call) {
        if (!display.enabled) wiring.lines = parseNumberList(call.ArgString(0), 16, IoLines::none);
    });
}

// What an application that draws for several displays asks.
void addDisplayType(SyscallTable& syscalls) {
    constexpr uint8_t bitsOfPixel = 16, pixelsAcross = 0, isColour = 1;
    constexpr uint16_t redBits = 0x0500, greenBits = 0x0605, blueBits = 0x050B; // width, lowest bit
    syscalls.getter(325, [] { return bitsOfPixel; });
    syscalls.getter(327, [] { return pixelsAcross; });
    syscalls.getter(366, [] { return isColour; });
    syscalls.getter(367, [] { return redBits; });
    syscalls.getter(368, [] { return greenBits; });
    syscalls.getter(369, [] { return blueBits; });
}

void addPen(SyscallTable& syscalls, Display& display) {
    auto property = [&]<class Value>(uint32_t getter, Value& value, Value maximum) {
        syscalls.getter(getter, [&] { return value; });
        syscalls.setter<Value>(getter + 1, maximum, [&](Value changed) { value = changed; });
    };
    property(328, display.foreground, uint16_t(65535));
    property(330, display.background, uint16_t(65535));
    property(332, display.textOrientation, uint8_t(3));
    property(334, display.textAlignment, uint8_t(8));
    property(336, display.horizontalSpacing, uint8_t(255));
    property(338, display.verticalSpacing, uint8_t(255));
    syscalls.getter(362, [&] { return display.penWidth; });
    syscalls.setter<uint8_t>(363, 255, [&](uint8_t width) { display.penWidth = std::max<uint8_t>(width, 1); });
}

template <class Draw> void addDrawing(SyscallTable& syscalls, Display& display, uint32_t number, Draw draw) {
    syscalls.add(number, [&, draw](Syscall& call) {
        draw(call);
        display.RefreshIfUnlocked();
    });
}

void addShapes(SyscallTable& syscalls, Display& display) {
    addDrawing(syscalls, display, 342,
               [&](Syscall& call) { display.SetPixel(call.ArgWord(2), call.ArgWord(4), call.ArgWord(0)); });
    syscalls.add(544,
                 [&](Syscall& call) { call.SetResultWord(4, display.GetPixel(call.ArgWord(0), call.ArgWord(2))); });
    addDrawing(syscalls, display, 347,
               [&](Syscall& call) { WritePixelRow(display, call.ArgWord(0), call.ArgWord(2), call.ArgWord(4)); });
    addDrawing(syscalls, display, 348,
               [&](Syscall& call) { WritePixelColumn(display, call.ArgWord(0), call.ArgWord(2), call.ArgWord(4)); });
    addDrawing(syscalls, display, 356, [&](Syscall& call) {
        display.FillRectangle(call.ArgWord(0), call.ArgWord(2), call.ArgWord(4), call.ArgWord(6), display.foreground);
    });
    addDrawing(syscalls, display, 358,
               [&](Syscall& call) { HorizontalLine(display, call.ArgWord(0), call.ArgWord(2), call.ArgWord(4)); });
    addDrawing(syscalls, display, 359,
               [&](Syscall& call) { VerticalLine(display, call.ArgWord(0), call.ArgWord(2), call.ArgWord(4)); });
    auto addBetweenCorners = [&](uint32_t number, void (*shape)(Display&, int, int, int, int)) {
        addDrawing(syscalls, display, number, [&display, shape](Syscall& call) {
            shape(display, call.ArgWord(0), call.ArgWord(2), call.ArgWord(4), call.ArgWord(6));
        });
    };
    addBetweenCorners(357, Line);
    addBetweenCorners(360, Rectangle);
    addBetweenCorners(361, FilledRectangle);
}

// What comes out of a text: its width or height; 0 with a damaged font.
template <class Lay> int measured(Syscall& call, Lay lay) {
    try {
        return lay(call.ArgString(0));
    } catch (const std::out_of_range&) {
        call.status = statusOutOfRange;
        return 0;
    }
}

void addText(SyscallTable& syscalls, Display& display, OpenResourceFile& openFile) {
    syscalls.add(323, [&](Syscall&) { display.font = Font(openFile.file().bytes); });
    syscalls.getter(324, [&] { return display.font.height(); });
    syscalls.getter(326, [&] { return display.font.layout(); });
    syscalls.add(346, [&](Syscall& call) {
        int width = measured(call, [&](std::string_view text) { return TextWidth(display, text); });
        call.SetResultWord(4, uint16_t(width));
    });
    addDrawing(syscalls, display, 344, [&](Syscall& call) {
        int width = measured(
            call, [&](std::string_view text) { return PrintText(display, text, call.ArgWord(4), call.ArgWord(6)); });
        call.SetResultWord(8, uint16_t(width));
    });
    addDrawing(syscalls, display, 345, [&](Syscall& call) {
        int height = measured(call, [&](std::string_view text) {
            return PrintTextArea(display, text, call.ArgWord(4), call.ArgWord(6), call.ArgWord(8), call.ArgWord(10));
        });
        call.SetResultByte(12, uint8_t(height));
    });
}

void addPictures(Device& device, Display& display) {
    auto show = [&](Syscall& call, const PictureReader& read) {
        bool shown = ShowPicture(display, read,
                                 {.x = call.ArgWord(4),
                                  .y = call.ArgWord(6),
                                  .sourceX = call.ArgWord(8),
                                  .sourceY = call.ArgWord(10),
                                  .mostColumns = call.ArgWord(12),
                                  .mostRows = call.ArgWord(14)});
        call.SetResultByte(16, !shown);
    };
    addDrawing(device.syscalls, display, 364, [&, show](Syscall& call) {
        uint32_t address = call.ArgDword(0) & 0xFFFFFF;
        show(call, [&](uint64_t offset, std::span<uint8_t> bytes) {
            return device.image.ImageRead(address + offset, bytes);
        });
    });
    auto& files = device.part<FlashFiles>();
    addDrawing(device.syscalls, display, 19, [&, show](Syscall& call) {
        show(call, [&](uint64_t offset, std::span<uint8_t> bytes) {
            return offset <= UINT32_MAX && files.readAt(uint32_t(offset), bytes) == bytes.size();
        });
    });
}

void addUpdateLock(SyscallTable& syscalls, Display& display) {
    syscalls.add(340, [&](Syscall&) { display.LockUpdates(); });
    syscalls.add(341, [&](Syscall&) { display.UnlockUpdates(); });
    syscalls.getter(343, [&] { return display.updateLocks(); });
}

}

void registerDisplayServices(Device& device) {
    SyscallTable& syscalls = device.syscalls;
    auto& display = device.part<Display>();
    addOptions(device, display);
    addDisplayType(syscalls);
    addPen(syscalls, display);
    addShapes(syscalls, display);
    addText(syscalls, display, device.part<OpenResourceFile>());
    addPictures(device, display);
    addUpdateLock(syscalls, display);
}
