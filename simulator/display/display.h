#pragma once
// The device's colour display as the application draws on it. What is drawn outside is lost.
//
// A colour word has red in bits 0 to 4, green in 5 to 10, blue in 11 to 15.

#include "simulator/display/display_font.h"
#include "simulator/panel/panel.h"

#include <algorithm>
#include <cstdint>

class Device;

Panel::Colour widenColour(uint16_t colourWord);
uint16_t colourWord(Panel::Colour colour);

class Display {
public:
    explicit Display(Device& device);

    static constexpr uint16_t mostColumns = 864, mostRows = 480;

    bool enabled = false;
    uint16_t width = 0, height = 0; // of the display that the application is made for; 0: not told

    uint16_t foreground = 0xFFFF, background = 0; // white on black
    uint8_t penWidth = 1;
    Font font;
    enum Orientation : uint8_t { leftToRight, bottomToTop, rightToLeft, topToBottom };
    uint8_t textOrientation = leftToRight;
    uint8_t textAlignment = 0; // 0 to 2 at the top: left, centred, right; 3 to 5 in the middle, 6 to 8 at the bottom
    uint8_t horizontalSpacing = 1, verticalSpacing = 1; // between characters and lines

    // The part that the front panel shows.
    int columns() const { return width ? std::min<int>(width, Panel::width) : Panel::width; }
    int rows() const { return height ? std::min<int>(height, Panel::height) : Panel::height; }

    void SetPixel(int x, int y, uint16_t colour);
    uint16_t GetPixel(int x, int y) const;
    void FillRectangle(int x, int y, int width, int height, uint16_t colour);

    // What has been drawn is seen after a refresh, which a lock delays.
    uint8_t updateLocks() const { return updateLocks_; }
    void LockUpdates();
    void UnlockUpdates();
    void unlockAllUpdates();
    void RefreshIfUnlocked();

    Panel& panel;

private:
    uint8_t updateLocks_ = 0;
};
