#pragma once
// Finding a place among ascending lines or addresses. They rise evenly enough for a guess to land near it, so a large
// program takes hardly more steps than a small one; at worst it takes twice as many as halving.

#include <algorithm>
#include <cstdint>
#include <functional>

namespace modra {

// The first element whose number is above the wanted one, else the end.
template <class Range, class Number = std::identity>
auto* firstAbove(const Range& ascending, int64_t wanted, Number number = {}) {
    auto* const first = std::to_address(ascending.begin());
    const int64_t last = ascending.end() - ascending.begin() - 1;
    const auto numberAt = [&](int64_t index) -> int64_t { return std::invoke(number, first[index]); };
    if (last < 0 || wanted < numberAt(0)) return first;
    if (wanted >= numberAt(last)) return first + last + 1;

    const auto distance = [](int64_t from, int64_t to) { return double(to) - double(from); };
    const double elementsPerUnit = double(last) / std::max(distance(numberAt(0), numberAt(last)), 1.0);
    int64_t low = 0;
    for (int guess = 0; guess < 2; ++guess)
        low = int64_t(std::clamp(double(low) + distance(numberAt(low), wanted) * elementsPerUnit, 0.0, double(last)));

    // In growing steps, until the wanted number lies between the two.
    int64_t high = low;
    for (int64_t step = 1; numberAt(low) > wanted; step *= 2)
        high = low, low = std::max<int64_t>(low - step, 0);
    for (int64_t step = 1; numberAt(high) <= wanted; step *= 2)
        low = high, high = std::min(high + step, last);
    return std::ranges::upper_bound(first + low + 1, first + high, wanted, std::less(), number);
}

}
