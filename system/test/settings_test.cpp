#include "system/settings.h"
#include "testing/files/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

using settings::Key;
using testing::ElementsAre;

class Settings : public testing::Test {
protected:
    Settings() { settings::useFolder(folder_ / "new/"); }
    ~Settings() override { settings::useFolder(""); }

private:
    TemporaryFolder folder_;
};

TEST_F(Settings, ValuesKeepTheirTypeAndEveryByte) {
    Key key("Software\\Kavor\\Passwords [x]");
    const std::string text = " a=\"b\";\r\n%41\\ ";
    const std::vector<uint8_t> binary{0, 10, 255};
    key.set("0.1.2.3.4.200", binary);
    key.set("[=;%]", text);
    key.set("", "default");
    key.set("large", int64_t(1) << 40);
    key.set("small", -5);

    const Key same("/software/KAVOR/passwords [X]/");
    EXPECT_EQ(same.binary("0.1.2.3.4.200"), binary);
    EXPECT_EQ(same.text("[=;%]"), text);
    EXPECT_EQ(same.text(""), "default");
    EXPECT_EQ(same.number("LARGE"), int64_t(1) << 40);
    EXPECT_EQ(same.number("small"), -5);
    EXPECT_EQ(same.text("small"), std::nullopt);
    EXPECT_EQ(same.number("none"), std::nullopt);
    EXPECT_THAT(same.values(), ElementsAre("0.1.2.3.4.200", "[=;%]", "", "large", "small"));
}

TEST_F(Settings, KeysGoWithWhatIsBelowThem) {
    const Key root("Kavor");
    EXPECT_FALSE(root.exists());
    root.child("VEXA/IDE State/Panes").set("a", 1);
    root.child("VEXA/IDE State (Advanced)").set("a", 1);
    root.child("vexa").set("a", 1);
    EXPECT_TRUE(root.exists());
    EXPECT_THAT(root.children(), ElementsAre("VEXA"));
    root.child("VEXA\\IDE State").remove();
    EXPECT_THAT(root.child("VEXA").children(), ElementsAre("IDE State (Advanced)"));
    root.child("VEXA").removeValue("a");
    EXPECT_EQ(root.child("VEXA").number("a"), std::nullopt);
}

TEST_F(Settings, ProcessesSeeEachOthersChanges) {
    Key key("Kavor");
    key.set("count", 0);
    const auto countUp = [&] {
        for (int turn = 0; turn < 50; ++turn)
            settings::together([&] { key.set("count", *key.number("count") + 1); });
    };
    const pid_t other = fork();
    if (other == 0) {
        countUp();
        _exit(0);
    }
    countUp();
    waitpid(other, nullptr, 0);
    EXPECT_EQ(key.number("count"), 100);
}

TEST_F(Settings, AFailedGroupOfChangesChangesNothing) {
    Key key("Kavor");
    key.set("a", 1);
    EXPECT_THROW(settings::together([&] {
                     key.set("a", 2);
                     throw 0;
                 }),
                 int);
    EXPECT_EQ(key.number("a"), 1);
}
