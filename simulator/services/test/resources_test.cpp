#include "simulator/services/resources.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

class Resources : public testing::Test {
protected:
    TestDevice device;
    OpenResourceFile& file = device.part<OpenResourceFile>();

    void startWith(std::map<std::string, std::string> files) {
        device.startWith(TestImage{.code = {pcode::RET}, .files = std::move(files)});
    }
    std::string read(uint8_t most, uint8_t capacity = 255) {
        uint32_t variable = device.stringVariable("", capacity);
        device.call(57, most, variable);
        return device.memory.string(variable);
    }
    template <class Position>
    Position find(uint32_t number, uint32_t start, std::string_view pattern, uint16_t occurrence) {
        return device.result<Position>(number, start, device.stringVariable(pattern), occurrence);
    }
};

TEST_F(Resources, FileIsReadToItsEnd) {
    startWith({{"a.txt", "0123456789"}, {"b.txt", ""}});
    device.call(52, device.stringVariable("A.TXT"));
    EXPECT_EQ(device.result<uint32_t>(54), 10u);
    EXPECT_EQ(device.result<uint32_t>(61), file.file().address);
    EXPECT_EQ(read(3), "012");
    EXPECT_EQ(device.result<uint16_t>(55), 4);
    EXPECT_EQ(read(9, 2), "34");
    device.call(508, uint32_t(7));
    EXPECT_EQ(read(10), "6789");
    EXPECT_EQ(device.result<uint32_t>(507), 11u);
    EXPECT_EQ(read(10), "");

    device.call(508, uint32_t(0));
    EXPECT_EQ(device.result<uint32_t>(507), 1u);
    device.call(508, uint32_t(99));
    EXPECT_EQ(device.result<uint32_t>(507), 11u);

    for (auto name : {"b.txt", "c.txt", ""}) {
        file.open(name);
        device.call(508, uint32_t(5));
        EXPECT_EQ(device.result<uint32_t>(507), 0u) << name;
        EXPECT_EQ(read(10), "") << name;
    }
}

TEST_F(Resources, PatternIsFoundWhereverItLies) {
    std::string text(70000, '.');
    text.replace(253, 4, "abab"); // position 254
    text.replace(69000, 2, "ab");
    startWith({{"long.txt", text}});
    file.open("long.txt");
    struct {
        uint32_t start;
        std::string_view pattern;
        uint16_t occurrence;
        uint32_t position;
    } cases[] = {{1, "abab", 1, 254},    {0, "ab", 0, 254}, {1, "ab", 2, 256},      {255, "ab", 1, 256},
                 {1, "ab", 3, 69001},    {1, "ab", 4, 0},   {1, "", 1, 0},          {70001, ".", 1, 0},
                 {70000, ".", 1, 70000}, {1, "..", 2, 2},   {0xFFFFFFFF, ".", 1, 0}};
    for (auto& [start, pattern, occurrence, position] : cases) {
        EXPECT_EQ(find<uint32_t>(509, start, pattern, occurrence), position) << start << pattern << occurrence;
        EXPECT_EQ(find<uint16_t>(53, start, pattern, occurrence), std::min(position, 65535u));
    }
}

TEST_F(Resources, NamesMatchAsAWhole) {
    startWith({{"img\\logo.png", "logo"}, {"page", "page"}, {"page.html", "html"}, {"big", std::string(65536, 'x')}});
    auto lookup = [&](auto search, std::string_view name) {
        auto found = search(device.image, name);
        return found ? std::string(textOf(found->bytes)) : "none";
    };
    EXPECT_EQ(lookup(ResourceFileLookup, "PAGE"), "page");
    EXPECT_EQ(lookup(ResourceFileLookup, "page.html"), "html");
    EXPECT_EQ(lookup(ResourceFileLookup, "pag"), "none");
    EXPECT_EQ(lookup(ResourceFileLookup, "img/logo.png"), "none");
    EXPECT_EQ(lookup(ResourceFileFind, "img/logo.png"), "logo");
    EXPECT_EQ(lookup(ResourceFileFind, "img\\logo/png"), "logo");
    EXPECT_EQ(lookup(ResourceFileLookup, "big").size(), 65536u);
    EXPECT_EQ(lookup(ResourceFileFind, "big").size(), 65534u);
    auto page = ResourceFileLookup(device.image, "page");
    EXPECT_EQ(device.image.bytes()[page->address], 'p');
}

}
