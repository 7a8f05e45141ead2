#include "modra/parts/index.h"
#include "modra/parts/search.h"
#include "system/text.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>
#include <ranges>

using namespace modra;

TEST(NameIndex, FindsTheLatestSpellingAtEverySizeAndAfterClearing) {
    Arena memory;
    NameIndex<int> index;
    std::deque<int> entries;
    const auto add = [&](const std::u16string& name) {
        index.add(memory, Text(memory, name), &entries.emplace_back());
        return &entries.back();
    };
    for (int round = 0; round < 2; ++round) {
        add(u"count");
        const int* lower = add(u"count");
        const int* upper = add(u"COUNT");
        for (int i = 0; i < 300; ++i) {
            const std::u16string name = text::formatWide("name%d", i);
            ASSERT_EQ(index.find({name}), nullptr);
            const int* added = add(name);
            ASSERT_EQ(index.find({name}), added);
            ASSERT_EQ(index.find({u"count"}), lower);
            ASSERT_EQ(index.find({u"Count"}), nullptr);
            ASSERT_EQ(index.find({u"count", Case::ignored}), upper);
        }
        index.clear();
        ASSERT_EQ(index.find({u"count"}), nullptr);
    }
}

TEST(Sequence, WhatItOutgrewIsReadableUntilTheArenaFreesIt) {
    Arena memory;
    Sequence<uint32_t> numbers;
    const auto fillUpTo = [&](uint32_t count) {
        while (numbers.size() < count)
            numbers.add(memory, numbers.size());
    };
    fillUpTo(50'000);
    const std::span before(numbers.begin(), numbers.end());
    fillUpTo(500'000);
    EXPECT_EQ(before.back(), 49'999u);

    memory.freeRetired();
    fillUpTo(600'000);
    EXPECT_TRUE(std::ranges::equal(numbers, std::views::iota(0u, 600'000u)));
}

TEST(FirstAbove, AgreesWithHalvingHoweverUnevenlyTheNumbersRise) {
    std::mt19937_64 random(1);
    for (int round = 0; round < 500; ++round) {
        std::vector<int64_t> numbers(random() % 50);
        for (int64_t& number : numbers)
            number = int64_t(random()) >> (round % 2 ? 60 : 1 + random() % 63);
        std::ranges::sort(numbers);
        std::vector<int64_t> wanted{INT64_MIN, 0, INT64_MAX};
        for (int64_t number : numbers)
            wanted.insert(wanted.end(), {number - 1, number, number + 1});
        for (int64_t number : wanted)
            ASSERT_EQ(firstAbove(numbers, number), std::to_address(std::ranges::upper_bound(numbers, number)));
    }
}

TEST(Arena, WhatIsOutgrownInAReservedBlockTakesNothingWithIt) {
    Arena memory;
    memory.reserve(3 << 20);
    Sequence<uint32_t> numbers;
    numbers.makeRoom(memory, 50'000);
    const Text neighbour(memory, u"neighbour");
    while (numbers.size() < 1'000'000)
        numbers.add(memory, numbers.size());
    memory.freeRetired();
    EXPECT_TRUE(neighbour.view() == u"neighbour");
    EXPECT_EQ(numbers.back(), 999'999u);
}
