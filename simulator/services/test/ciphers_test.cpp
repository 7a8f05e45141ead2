#include "common/protocol/messages.h"
#include "testing/devices/test_device.h"

#include <gtest/gtest.h>

namespace {

std::string hex(std::string_view bytes) { return protocol::hexText(bytesOf(bytes)); }

struct Ciphers : testing::Test {
    TestDevice device;

    std::string digest(uint32_t number, const std::string& data, const std::string& previous, bool isLast,
                       size_t total) {
        return device.text(number, device.stringVariable(data), device.stringVariable(previous), uint8_t(isLast),
                           uint16_t(total));
    }
    std::string cipher(uint32_t number, const std::string& key, const std::string& data) {
        return device.text(number, device.stringVariable(key), device.stringVariable(data));
    }
};

constexpr uint32_t md5 = 290, sha1 = 291, encrypt = 463, decrypt = 464, exclusiveOr = 467;

TEST_F(Ciphers, DigestsAreThePublishedOnes) {
    EXPECT_EQ(hex(digest(md5, "abc", "", true, 3)), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(hex(digest(sha1, "abc", "", true, 3)), "a9993e364706816aba3e25717850c26c9cd0d89d");
}

TEST_F(Ciphers, LongTextsAreDigestedPieceByPiece) {
    std::string text(202, 'x'), first = text.substr(0, 128), rest = text.substr(128);
    for (uint32_t number : {md5, sha1}) {
        std::string state = digest(number, first, "", false, 0);
        EXPECT_EQ(digest(number, rest, state, true, 202), digest(number, text, "", true, 202));
        EXPECT_EQ(digest(number, rest, state.substr(1), true, 202), "");
        EXPECT_EQ(digest(number, rest, "", false, 0), ""); // no whole blocks
        EXPECT_EQ(digest(number, "", state, true, 128), "");
    }
}

TEST_F(Ciphers, BlocksAreEncryptedForThemselves) {
    std::string key, plain;
    for (int i = 0; i < 16; ++i) {
        key += char(i);
        plain += char(i * 0x11);
    }
    std::string secret = cipher(encrypt, key, plain);
    EXPECT_EQ(hex(secret), "69c4e0d86a7b0430d8cdb78070b4c55a");
    EXPECT_EQ(cipher(decrypt, key, secret), plain);
    EXPECT_EQ(cipher(encrypt, key, plain + plain), secret + secret);
    secret = cipher(encrypt, key, "seventeen letters");
    EXPECT_EQ(cipher(decrypt, key, secret), "seventeen letters" + std::string(15, 0));
    EXPECT_EQ(cipher(encrypt, key + "x", plain), "");
    EXPECT_EQ(cipher(decrypt, key, secret + "x"), "");

    uint32_t shortResult = device.stringVariable("", 20);
    device.call(encrypt, device.stringVariable(key), device.stringVariable(plain + "x"), shortResult);
    EXPECT_EQ(device.memory.string(shortResult).size(), 20u);
}

TEST_F(Ciphers, StreamBeginsBehindTheSkippedBytes) {
    auto stream = [&](const std::string& key, uint16_t skip, const std::string& data) {
        return hex(device.text(579, device.stringVariable(key), skip, device.stringVariable(data)));
    };
    EXPECT_EQ(stream("\1\2\3\4\5", 0, std::string(8, 0)), "b2396305f03dc027");
    EXPECT_EQ(stream("\1\2\3\4\5", 16, std::string(8, 0)), "6982944f18fc82d5");
    EXPECT_EQ(stream("", 0, "abc"), "616263");
}

TEST_F(Ciphers, ExclusiveOrIsAsLongAsTheLongerText) {
    EXPECT_EQ(cipher(exclusiveOr, "abc", "   de"), "ABCde");
    EXPECT_EQ(cipher(exclusiveOr, "   de", "abc"), "ABCde");
}

}
