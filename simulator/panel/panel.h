#pragma once
// The device's front: display, lamps, keys and buttons as plain state. Device threads write and read it, a window shows
// it; without a window it works all the same.

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class Panel {
public:
    static constexpr int width = 320, height = 240, keys = 16;
    static constexpr uint8_t noKey = 255;

    struct Colour {
        uint8_t red = 0, green = 0, blue = 0;
        bool operator==(const Colour&) const = default;
    };

    // Drawing happens out of sight until RefreshLcd(). Coordinates beyond the display mean its last column and row.
    void SetLcdPixel(int x, int y, Colour colour) { drawn_[place(x, y)] = colour; }
    Colour GetLcdPixel(int x, int y) const { return drawn_[place(x, y)]; }
    void RefreshLcd();
    void clearLcd(); // what is shown, not what is drawn

    // The shown picture, row by row, if it has changed since `version`, which then becomes the new one.
    bool readLcd(uint32_t& version, std::vector<Colour>& picture) const;

    std::atomic<bool> greenLamp = false, redLamp = false; // lit
    std::atomic<bool> mdButton = false;                   // held down
    std::atomic<uint8_t> key = noKey;                     // held down

    void SetKeypadLabel(unsigned key, std::string_view text);
    void resetKeypadLabels();
    std::array<std::string, keys> keypadLabels() const;

    Panel() { resetKeypadLabels(); }

private:
    static size_t place(int x, int y);

    std::vector<Colour> drawn_ = std::vector<Colour>(width * height);
    mutable std::mutex mutex_;
    std::vector<Colour> shown_ = std::vector<Colour>(width * height);
    uint32_t version_ = 1;
    std::array<std::string, keys> labels_;
};
