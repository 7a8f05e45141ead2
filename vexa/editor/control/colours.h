#pragma once

#include <QColor>
#include <algorithm>

namespace vexa {

// -100 gives black, 100 doubles each channel.
inline QColor AdjustColorBrightness(const QColor& colour, int percent) {
    const auto adjusted = [=](int channel) { return std::clamp(channel + percent * channel / 100, 0, 255); };
    return {adjusted(colour.red()), adjusted(colour.green()), adjusted(colour.blue())};
}

inline QColor BlendColors(const QColor& from, const QColor& to, float step, float steps) {
    const auto blended = [part = step / steps](int a, int b) { return int(float(a) + float(b - a) * part); };
    return {blended(from.red(), to.red()), blended(from.green(), to.green()), blended(from.blue(), to.blue())};
}

}
