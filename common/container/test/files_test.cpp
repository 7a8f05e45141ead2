#include "common/container/file.h"

#include "system/files.h"
#include "system/host.h"
#include "testing/files/temporary_folder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

using namespace container;
using Bytes = std::vector<uint8_t>;

class SummerInBerlin : public Host {
public:
    int64_t time() override { return int64_t(1'751'373'296) * 1'000'000'000; } // 1 July 2025, 12:34:56 UTC
    std::tm localTime(int64_t time) override {
        std::time_t seconds = time / 1'000'000'000;
        bool summer = seconds > 1'700'000'000;
        seconds += summer ? 7200 : 3600;
        std::tm local{};
        gmtime_r(&seconds, &local);
        local.tm_isdst = summer;
        local.tm_gmtoff = summer ? 7200 : 3600;
        return local;
    }
};

File sample() {
    File file;
    file.flags = MOFA_FLAG_CODE24;
    file.allocation = {1, 2, 3, 4};
    file.projectName = "lamp";
    file.sourcePath = "lamp.kbs";
    for (size_t i = 0; i < file.sections.size(); ++i)
        if (i != MOFA_SECTION_SYMBOLS) file.sections[i].bytes.assign(i, uint8_t(i));
    file.bytes(MOFA_SECTION_INIT) = {1, 2, 3};
    return file;
}

MOFA_HEADER headerOf(const Bytes& bytes) {
    MOFA_HEADER header;
    std::memcpy(&header, bytes.data(), sizeof header);
    return header;
}

Bytes withMendedChecksum(Bytes bytes) {
    bytes[6] = bytes[7] = 0;
    uint16_t sum = uint16_t(-wordSum(bytes));
    std::memcpy(&bytes[6], &sum, 2);
    return bytes;
}

}

TEST(Container, SumsWordsAndAnOddLastByte) {
    EXPECT_EQ(wordSum({}), 0);
    EXPECT_EQ(wordSum(Bytes{1, 2}), 0x0201);
    EXPECT_EQ(wordSum(Bytes{1, 2, 3}), 0x0204);
    EXPECT_EQ(wordSum(Bytes{0xFF, 0xFF, 2, 0}), 1);
}

TEST(Container, FilesComeBackAsTheyWereSaved) {
    for (Kind kind : {Kind::object, Kind::image, Kind::database}) {
        File file = sample(), loaded;
        Bytes bytes = file.save(kind);
        ASSERT_EQ(loaded.load(bytes).defect, Defect::none);
        EXPECT_EQ(loaded.flags, file.flags);
        EXPECT_EQ(loaded.allocation.m_dwLocalAllocSize, 4u);
        EXPECT_EQ(loaded.projectName, "lamp");
        EXPECT_EQ(loaded.sourcePath, "lamp.kbs");
        EXPECT_EQ(loaded.buildId, std::nullopt);
        for (int i = 0; i < MOFA_SECTION_COUNT_OBJ; ++i) {
            bool stored = kind != Kind::image || (i < MOFA_SECTION_COUNT_BIN && i != MOFA_SECTION_INIT);
            EXPECT_EQ(loaded.sections[i].bytes, stored ? file.sections[i].bytes : Bytes()) << "section " << i;
        }
    }
}

TEST(Container, SectionsLieInTheFilesOwnOrder) {
    File loaded;
    loaded.load(sample().save(Kind::object));
    std::vector<int> order;
    for (int i = 0; i < MOFA_SECTION_COUNT_OBJ; ++i)
        if (!loaded.sections[i].bytes.empty()) order.push_back(i);
    std::ranges::sort(order, {}, [&](int i) { return loaded.sections[i].fileOffset; });
    EXPECT_EQ(order, (std::vector{8, 6, 4, 5, 7, 3, 2, 1, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19}));
}

TEST(Container, ImagesFillUnitsOf128BytesAndRepeatTheirSizeAtTheEnd) {
    File empty;
    size_t unpadded = 48 + 9 * 8 + 8 + sizeof(MOFA_EXTRA);
    empty.save(Kind::image);
    unpadded += empty.bytes(MOFA_SECTION_SYMBOLS).size(); // the time of writing
    for (auto [codeSize, fileSize] :
         {std::pair(size_t(0), size_t(256)), {256 - unpadded, 256}, {257 - unpadded, 384}}) {
        empty.bytes(MOFA_SECTION_CODE).assign(codeSize, 0x1F);
        empty.clearSymbols();
        Bytes image = empty.save(Kind::image);
        ASSERT_EQ(image.size(), fileSize);
        MOFA_BIN_TERMINATOR end;
        std::memcpy(&end, &image[image.size() - 8], 8);
        EXPECT_EQ(end.m_dwFileSize, fileSize);
        EXPECT_EQ(end.m_dwSignature, MOFA_SIGNATURE_BIN);
        EXPECT_EQ(wordSum(image), 0);
    }
}

TEST(Container, StampsLocalTimeAsTextAndStandardTimeAsNumbers) {
    SummerInBerlin host;
    HostOverride fixed(host);
    File file;
    MOFA_HEADER header = headerOf(file.save(Kind::object));
    EXPECT_EQ(header.m_wFileTimeD, 9313);
    EXPECT_EQ(header.m_wFileTimeM, 13 * 60 + 34);
    EXPECT_EQ(file.symbol(0), "Tue, 01-Jul-25 14:34:56 250701143456");
}

TEST(Container, DamagedFilesAreRefusedAtTheFirstDefect) {
    const Bytes good = sample().save(Kind::object);
    auto patched = [&](size_t at, uint32_t value, size_t width) {
        Bytes bytes = good;
        std::memcpy(&bytes[at], &value, width);
        return withMendedChecksum(bytes);
    };
    Bytes flipped = good, cutInDescriptors(good.begin(), good.begin() + 48 + 8 * 3 + 5);
    flipped.back() ^= 1;
    uint32_t cutSize = uint32_t(cutInDescriptors.size());
    std::memcpy(&cutInDescriptors[8], &cutSize, 4);

    struct {
        const char* what;
        Bytes bytes;
        Defect defect;
        int section = 0;
    } cases[] = {
        {"nothing", {}, Defect::tooSmall},
        {"47 bytes", Bytes(47, 1), Defect::checksum},
        {"a flipped bit", flipped, Defect::checksum},
        {"a wrong size", patched(8, 1, 4), Defect::fileSize},
        {"a newer version", patched(4, 0x0504, 2), Defect::version},
        {"another signature", patched(0, 'X', 1), Defect::signature},
        {"a section behind the end", patched(48 + 8 * 5, uint32_t(good.size()) + 1, 4), Defect::section, 5},
        {"a size that wraps around", patched(48 + 8 * 7 + 4, 0xFFFFFFFF, 4), Defect::section, 7},
        {"an end inside the descriptors", withMendedChecksum(cutInDescriptors), Defect::section, 0},
    };
    for (auto& [what, bytes, defect, section] : cases) {
        File file;
        file.projectName = "old";
        Diagnosis diagnosis = file.load(bytes);
        EXPECT_EQ(diagnosis.defect, defect) << what;
        EXPECT_EQ(diagnosis.section, section) << what;
        EXPECT_EQ(file.projectName, "old") << what;
    }
}

// Nothing but the bytes tells when the disk has lost them.
TEST(Container, OnlyAWholeFileTellsWhichLinkItIsFrom) {
    const TemporaryFolder folder;
    File file = sample();
    file.buildId = "0a1b2c3d-4e5f-6071-8293-a4b5c6d7e8f9";
    file.bytes(MOFA_SECTION_CODE).assign(200'001, 7); // more than is read at once
    const Bytes whole = file.save(Kind::image);
    const auto idIn = [&](Bytes bytes) {
        files::replace(folder / "file", bytes);
        return buildIdOf(folder / "file", Kind::image);
    };
    EXPECT_EQ(idIn(whole), file.buildId);
    EXPECT_FALSE(buildIdOf(folder / "file", Kind::database));
    EXPECT_FALSE(buildIdOf(folder / "none", Kind::image));
    Bytes damaged = whole;
    damaged[150'000] = 0;
    EXPECT_FALSE(idIn(damaged));
    EXPECT_FALSE(idIn({whole.begin(), whole.end() - 128}));
    EXPECT_FALSE(idIn(Bytes(whole.size())));
    EXPECT_FALSE(idIn({}));
    Bytes signedOne = whole;
    signedOne.push_back(1);
    EXPECT_EQ(idIn(signedOne), file.buildId);
}

TEST(Container, StoresEachNameOnce) {
    File file;
    EXPECT_EQ(file.addSymbol("a"), 0u);
    EXPECT_EQ(file.addSymbol("bc"), 2u);
    EXPECT_EQ(file.addSymbol("A"), 5u);
    EXPECT_EQ(file.addSymbol("a"), 0u);
    EXPECT_EQ(file.addSymbol(""), MOFA_NONE);
    EXPECT_EQ(file.symbol(3), "c");
    EXPECT_EQ(file.symbol(7), std::nullopt);

    File loaded;
    loaded.load(file.save(Kind::object));
    EXPECT_EQ(loaded.addSymbol("bc"), 2u);
    loaded.clearSymbols();
    EXPECT_EQ(loaded.addSymbol("bc"), 0u);
}
