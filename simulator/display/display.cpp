#include "simulator/display/display.h"

#include "simulator/device/device.h"
#include "simulator/display/write_cursor.h"

#include <algorithm>

Panel::Colour widenColour(uint16_t colourWord) {
    auto red = colourWord & 31, green = colourWord >> 5 & 63, blue = colourWord >> 11;
    return {uint8_t(red * 8 + red / 4), uint8_t(green * 4 + green / 16), uint8_t(blue * 8 + blue / 4)};
}

uint16_t colourWord(Panel::Colour colour) {
    return uint16_t(colour.blue / 8 << 11 | colour.green / 4 << 5 | colour.red / 8);
}

Display::Display(Device& device) : panel(device.panel) {}

void Display::SetPixel(int x, int y, uint16_t colour) {
    if (x >= 0 && x < columns() && y >= 0 && y < rows()) panel.SetLcdPixel(x, y, widenColour(colour));
}

uint16_t Display::GetPixel(int x, int y) const { return colourWord(panel.GetLcdPixel(x, y)); }

void Display::FillRectangle(int x, int y, int width, int height, uint16_t colour) {
    int left = std::max(x, 0), right = std::min(x + width, columns());
    int top = std::max(y, 0), bottom = std::min(y + height, rows());
    if (left >= right || top >= bottom) return;
    WriteCursor cursor(panel);
    cursor.SetWriteWindow(left, top, right - 1, bottom - 1);
    Panel::Colour wide = widenColour(colour);
    for (int pixels = (right - left) * (bottom - top); pixels; --pixels)
        cursor.WritePixel(wide);
}

void Display::LockUpdates() {
    if (updateLocks_ < 255) ++updateLocks_;
}

void Display::UnlockUpdates() {
    if (updateLocks_ && !--updateLocks_) panel.RefreshLcd();
}

void Display::unlockAllUpdates() {
    updateLocks_ = 0;
    panel.RefreshLcd();
}

void Display::RefreshIfUnlocked() {
    if (!updateLocks_) panel.RefreshLcd();
}
