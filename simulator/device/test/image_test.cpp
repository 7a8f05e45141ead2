#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

struct LoadedImage {
    TestHost host;
    Storage storage{host};
    Image image{storage};

    ImageState load(const std::vector<uint8_t>& bytes) {
        std::ranges::copy(bytes, host.files.at("flash").begin() + Storage::applicationStart);
        storage.loadFlash();
        return image.load();
    }
    ImageState load(const TestImage& bytes) { return load(bytes.build()); }
};

TEST(Image, GivesNamesHandlersAndMemoryOfAGoodApplication) {
    LoadedImage loaded;
    TestImage application{.debug = true, .code = {pcode::RET, pcode::RET}};
    application.handlers[eventTimer] = 1;
    ASSERT_EQ(loaded.load(application), ImageState::loaded);
    Image& image = loaded.image;
    EXPECT_EQ(image.buildId, "build-1");
    EXPECT_EQ(image.projectName, "demo");
    EXPECT_EQ(image.buildTime.size(), 36);
    EXPECT_EQ(image.flashDiskSectors, 4096);
    EXPECT_TRUE(image.handlers[eventTimer].present);
    EXPECT_EQ(image.handlers[eventTimer].entry, 1);
    EXPECT_FALSE(image.handlers[eventStart].present);
    EXPECT_EQ(image.stackStart, 0x900);
    EXPECT_EQ(image.mailbox, 0x900 + 30 + 0x20);
    EXPECT_EQ(image.firstFreePage, 11); // 0x93E + 0x101 bytes are used
    EXPECT_EQ(image.freePages, 250);
}

TEST(Image, AnEmptyFlashHoldsNoApplication) {
    LoadedImage loaded;
    EXPECT_EQ(loaded.load(std::vector<uint8_t>()), ImageState::invalid);
}

TEST(Image, KeepsTheOldFactsWhenAnUploadIsBad) {
    LoadedImage loaded;
    TestImage good{.code = {pcode::RET}};
    good.handlers[eventTimer] = 0;
    ASSERT_EQ(loaded.load(good), ImageState::loaded);

    auto changed = [&](size_t offset, uint32_t value) {
        auto bytes = TestImage{.code = {pcode::RET}}.build();
        std::memcpy(&bytes[offset], &value, sizeof value);
        TestImage::seal(bytes);
        return bytes;
    };
    std::vector<uint8_t> damaged = good.build();
    damaged.back() ^= 1;
    constexpr size_t fileSize = 8, globalSize = 16, localSize = 24, codeOffset = 48, eventSize = 100;
    struct {
        const char* name;
        std::vector<uint8_t> bytes;
        ImageState state;
    } cases[] = {
        {"checksum", damaged, ImageState::invalid},
        {"no size", changed(fileSize, 0), ImageState::invalid},
        {"larger than the flash", changed(fileSize, 0xC0001), ImageState::invalid},
        {"section outside", changed(codeOffset, 0xFFFFFFF0), ImageState::invalid},
        {"events outside", changed(eventSize, 0x7FFFFFFF), ImageState::invalid},
        {"too much memory", changed(globalSize, 0x10500), ImageState::needsTooMuchMemory},
        {"sizes that wrap", changed(localSize, 0xFFFFFFFF), ImageState::needsTooMuchMemory},
    };
    for (auto& [name, bytes, state] : cases) {
        EXPECT_EQ(loaded.load(bytes), state) << name;
        EXPECT_TRUE(loaded.image.handlers[eventTimer].present) << name;
    }
}

TEST(Image, ReadsOnlyInsideTheApplicationArea) {
    LoadedImage loaded;
    std::array<uint8_t, 2> bytes{};
    EXPECT_TRUE(loaded.image.ImageRead(0xBFFFD, bytes));
    EXPECT_FALSE(loaded.image.ImageRead(0xBFFFE, bytes));
    EXPECT_FALSE(loaded.image.ImageRead(0xFFFFFFFF, bytes));
}

}
