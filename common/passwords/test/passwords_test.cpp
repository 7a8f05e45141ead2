#include "common/passwords/password_cache.h"
#include "common/passwords/secrets.h"
#include "system/bytes.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using testing::HasSubstr;
using testing::Not;

class Passwords : public testing::Test {
protected:
    Passwords() {
        settings::useFolder(folder / "kavor");
        cache.Open(CPasswordCache::devices);
    }

    TemporaryFolder folder;
    const std::string keyFile = folder / "kavor/secrets.key";
    CPasswordCache cache;
};

TEST_F(Passwords, AreWrittenRenamedAndRemoved) {
    EXPECT_TRUE(cache.IsEmpty());
    EXPECT_TRUE(cache.Write("0.1.2.3.4.5", "abc"));
    EXPECT_TRUE(cache.Write("10.0.0.7", "grüß @ \xFF"));
    EXPECT_EQ(cache.Read("0.1.2.3.4.5"), "abc");
    EXPECT_EQ(cache.Read("10.0.0.7"), "grüß @ \xFF");
    EXPECT_EQ(cache.Read("10.0.0.8"), "");

    cache.Rename("2.0.0.0.0.100", "0.1.2.3.4.5");
    cache.Rename("2.0.0.0.0.100", "2.0.0.0.0.100");
    EXPECT_EQ(cache.Read("0.1.2.3.4.5"), "");
    EXPECT_EQ(cache.Read("2.0.0.0.0.100"), "abc");
    cache.Rename("10.0.0.7", "10.0.0.8"); // the address now belongs to a device without password
    EXPECT_EQ(cache.Read("10.0.0.7"), "");

    EXPECT_FALSE(cache.IsEmpty());
    EXPECT_TRUE(cache.Write("2.0.0.0.0.100", ""));
    EXPECT_FALSE(cache.Write("2.0.0.0.0.100", ""));
    EXPECT_FALSE(cache.Write("", "abc"));
    EXPECT_TRUE(cache.IsEmpty());
}

TEST_F(Passwords, BelongToTheirStore) {
    CPasswordCache other;
    EXPECT_FALSE(other.Write("a", "closed"));
    EXPECT_TRUE(other.IsEmpty());
    other.Open("Other");
    other.Write("a", "other");
    cache.Write("a", "one");
    cache.Write("b", "two");
    EXPECT_TRUE(settings::Key("Kavor/Passwords/Devices").binary("a"));
    cache.Clear();
    EXPECT_TRUE(cache.IsEmpty());
    EXPECT_EQ(other.Read("a"), "other");
}

TEST_F(Passwords, AreInNoFileAndTheKeyIsPrivate) {
    cache.Write("0.1.2.3.4.5", "s3cret-pw");
    for (const std::string& name : files::list(folder / "kavor"))
        for (const char* form : {"s3cret-pw", "7333637265742d7077", "czNjcmV0LXB3", "NjcmV0LXB3", "zY3JldC1wd"})
            EXPECT_THAT(text::lower(files::readText(folder / ("kavor/" + name))), Not(HasSubstr(text::lower(form))));
    using std::filesystem::perms;
    EXPECT_EQ(std::filesystem::status(keyFile).permissions(), perms::owner_read | perms::owner_write);
}

TEST_F(Passwords, OfProgramsThatBeginTogetherHaveOneKey) {
    constexpr int programs = 8;
    for (int i = 0; i < programs; ++i)
        if (fork() == 0) _exit(secrets::encrypt("").empty() || !cache.Write(std::to_string(i), "s3cret-pw"));
    for (int i = 0; i < programs; ++i)
        wait(nullptr);
    for (int i = 0; i < programs; ++i)
        EXPECT_EQ(cache.Read(std::to_string(i)), "s3cret-pw");
}

TEST_F(Passwords, OfALostKeyAreEmptyUntilWrittenAgain) {
    for (std::string key : {std::string(32, 'k'), std::string("damaged")}) {
        cache.Write("a", "old");
        files::replace(keyFile, key);
        EXPECT_EQ(cache.Read("a"), "");
        EXPECT_TRUE(cache.Write("a", "new"));
        EXPECT_EQ(cache.Read("a"), "new");
    }
}

TEST_F(Passwords, ThatCannotBeStoredFailQuietly) {
    files::replace(folder / "kavor", "a file in place of the folder");
    EXPECT_FALSE(cache.Write("a", "abc"));
    cache.Rename("b", "a");
    EXPECT_EQ(cache.Read("a"), "");
}

TEST_F(Passwords, SecretsNeverLookAlikeAndEveryChangeIsNoticed) {
    EXPECT_EQ(secrets::decrypt(secrets::encrypt("")), "");
    const auto encrypted = secrets::encrypt("secret");
    EXPECT_NE(encrypted, secrets::encrypt("secret"));
    EXPECT_EQ(secrets::decrypt(encrypted), "secret");
    for (size_t i = 0; i < encrypted.size(); ++i) {
        auto changed = encrypted;
        changed[i] ^= 1;
        EXPECT_EQ(secrets::decrypt(changed), std::nullopt) << i;
        EXPECT_EQ(secrets::decrypt(std::span(encrypted).first(i)), std::nullopt) << i;
    }
}

}
