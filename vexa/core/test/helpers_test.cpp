#include "system/host.h"
#include "testing/files/temporary_folder.h"
#include "vexa/core/code_pages.h"
#include "vexa/core/commands.h"
#include "vexa/core/navigation_history.h"
#include "vexa/core/output.h"
#include "vexa/core/preferences.h"
#include "vexa/core/recent_projects.h"
#include "vexa/core/running/state.h"
#include "vexa/core/version.h"

#include <gmock/gmock.h>
#include <set>

using namespace vexa;

TEST(Commands, NoKeyHasTwoMeanings) {
    std::set<std::string> keys;
    for (const CommandInfo& info : allCommands())
        for (const std::string& key : text::split(info.keys, ';'))
            EXPECT_TRUE(key.empty() || keys.insert(key).second) << key;
}

TEST(StartOptions, AreWholeArguments) {
    const auto parse = [](std::vector<std::string> arguments) {
        const StartOptions options = parseStartOptions(arguments);
        return text::format("%d %s %s", options.isAdvanced, options.platformsFolder, options.project);
    };
    EXPECT_EQ(parse({"/advanced", "/tmp/a.kpr"}), "1  /tmp/a.kpr");
    EXPECT_EQ(parse({"/tmp/my-advanced/a.kpr"}), "0  /tmp/my-advanced/a.kpr");
    EXPECT_EQ(parse({"-pdir", "/p q", "-advanced"}), "1 /p q ");
    EXPECT_EQ(parse({"/pdir/p"}), "0 /p ");
    EXPECT_EQ(parse({"-pdir"}), "0  ");
}

TEST(Output, LinesNameTheirPlaceAndKind) {
    const auto parse = [](std::string_view line) {
        const auto place = ParseOutputLocation(line);
        return place ? text::format("%s|%d|%s|%d", place->file, place->line, place->text, categoryOf(line)) : "none";
    };
    EXPECT_EQ(parse("x.kbs(12): error C1"), "x.kbs|12| error C1|4");
    EXPECT_EQ(parse("C:\\x.kc(3) : Warning"), "C:\\x.kc|3| Warning|5");
    EXPECT_EQ(parse("  /a:b (1)/x.kbs(7): message: (8): no"), "  /a:b (1)/x.kbs|7| message: (8): no|6");
    EXPECT_EQ(parse("x.kbs():  Dim error"), "x.kbs|0|  Dim error|0");
    for (const char* line : {"x.kbs: text (1): error", "", ":", "):", "Linking..."})
        EXPECT_EQ(parse(line), "none") << line;
}

TEST(CodePages, ConvertAndLoseNoByte) {
    EXPECT_EQ(decodeText("\xDE\xFD\r\n", 1254), "Şı\r\n");
    EXPECT_EQ(encodeText("ğ", 1254).bytes, "\xF0");
    const EncodedText lacking = encodeText("a€ж", 1252);
    EXPECT_EQ(lacking.bytes, "a\x80?");
    EXPECT_FALSE(lacking.isComplete);

    const auto test = [](int page, bool isConverted) {
        std::string bytes;
        for (int byte = 0; byte < 256; ++byte)
            bytes += {char(byte), '\n'};
        const std::string text = decodeText(bytes, page);
        EXPECT_EQ(text != bytes, isConverted) << page;
        const EncodedText back = encodeText(text, page);
        EXPECT_TRUE(back.isComplete && back.bytes == bytes) << page;
    };
    for (const CodePage& page : codePages())
        test(page.number, page.number != 65001);
    constexpr int ebcdic = 37, utf16 = 1200, utf7 = 65000;
    for (const int page : {-1, 0, 1, ebcdic, utf16, utf7})
        test(page, false);
    const std::tuple<int, const char*, const char*> others[] = {
        {437, "\x81\xB0", "ü░"},  {850, "\x9B", "ø"},        {865, "\x9B", "ø"},
        {1250, "\xB9\x9C", "ąś"}, {28592, "\xB1\xB6", "ąś"}, {932, "\x82\xA0\\", "あ\\"},
    };
    for (const auto& [page, bytes, text] : others) {
        EXPECT_EQ(decodeText(bytes, page), text);
        test(page, true);
    }

    for (const int page : {932, 936, 949, 950, 51949}) { // in some of which two codes have one letter
        std::string bytes;
        for (int code = 0x8000; code < 0x10000; ++code)
            bytes += {char(code >> 8), char(code), '\n'};
        const EncodedText back = encodeText(decodeText(bytes, page), page);
        EXPECT_TRUE(back.isComplete && back.bytes == bytes) << page;
    }
    EXPECT_EQ(decodeText("\x81\xE0\x87\x90\x82\xA0", 932), "≒\U0010FF87\U0010FF90あ");
}

TEST(PageHeaders, ExpandTheirCodes) {
    struct Midnight : Host {
        std::tm localTime(int64_t) override { return {5, 4, 0, 3, 1, 126, 2, 0, 0, 0, nullptr}; }
    } host;
    const HostOverride fixed(host);
    EXPECT_EQ(FormatPageHeader("%f%r%p", "/a/main.kbs", 3), (PageHeader{"main.kbs", "", "3"}));
    EXPECT_EQ(FormatPageHeader("%c%W %D %N %Y-%M%r%h:%m:%s %H%t%T%l%F 5%%%", "/a", 1),
              (PageHeader{"/a 5%", "Tue 03 Feb 2026-02", "00:04:05 12aA"}));
}

TEST(Versions, AreThreeNumbers) {
    EXPECT_EQ(ParseVersionTriple("5..4.50beta.7"), (VersionTriple{5, 4, 50}));
    EXPECT_EQ(ParseVersionTriple("6"), (VersionTriple{6, 0, 0}));
}

TEST(StatusTexts, TellWhyTheMachineStands) {
    const auto status = [](State state, LONG error, DWORD ticks, bool isRelease = false) {
        const StatusText text = statusTextOf(state, {KPCM_MODE_UNKNOWN, error, {}, ticks}, isRelease);
        return text::format("%s|%s|%s|%06x", text.shortText, text.longText, text.extraText,
                            text.background.value_or(1));
    };
    EXPECT_EQ(status(State::stopped, 1, 0xFFFE), "BREAK|Target is paused in user code| 655.34 sec|ffff00");
    EXPECT_EQ(status(State::paused, 2, 0xFFFF), "ABORT(DIV0)|Division by zero.| >655.35 sec|ff0000");
    EXPECT_EQ(status(State::stopped, 12, 5), "ABORT(12)|Unknown STOP CODE 12| 0.05 sec|ff0000");
    EXPECT_EQ(status(State::editing, 2, 5, true), "Edit|Release||ffde82");
}

struct Navigation : testing::Test {
    // What it shows until there is nothing further; "gone" can't be shown.
    std::vector<int> all(void (CNavigationHistory::*go)(), bool (CNavigationHistory::*can)() const) {
        for (shown.clear(); (history.*can)();)
            (history.*go)();
        return shown;
    }
    std::vector<int> back() { return all(&CNavigationHistory::GoBack, &CNavigationHistory::CanGoBack); }
    std::vector<int> forward() { return all(&CNavigationHistory::GoForward, &CNavigationHistory::CanGoForward); }

    std::vector<int> shown; // positions
    CNavigationHistory history{[this](const CNavigationHistory::Place& place) {
        if (place.path != "gone") shown.push_back(place.position);
        return place.path != "gone";
    }};
};

TEST_F(Navigation, LeadsToWhereOneJumpedFromHoweverNear) {
    constexpr int visible = 30;
    history.Follow({"a", 1000, 100}, visible);
    history.Follow({"a", 1050, 105}, visible); // on foot
    history.Add({"a", 1070, 107});
    history.Add({"gone", 0, 0});
    history.Add({"a", 20, 2});
    history.Follow({"a", 5000, 500}, visible); // not on foot
    EXPECT_THAT(back(), testing::ElementsAre(20, 1070, 1050));
    history.Add({"a", 1075, 107}); // which lies just ahead
    EXPECT_THAT(forward(), testing::ElementsAre(20, 5000));

    history.TextChanged("a", 1000, 10);
    history.TextChanged("a", 0, -15);
    EXPECT_THAT(back(), testing::ElementsAre(5, 1070, 1045));
}

TEST_F(Navigation, RemembersTheLastTwentyPlaces) {
    for (int line = 100; line < 400; line += 10)
        history.Add({"a", line, line});
    const std::vector<int> places = back();
    EXPECT_EQ(places.size(), 19);
    EXPECT_EQ(places.back(), 200);
}

TEST(Preferences, ComeBackButLeaveTheDefaultFolderFreeToMove) {
    const TemporaryFolder home;
    settings::useFolder(home / "");
    const auto runOnce = [](const std::string& folderOption, const std::function<void(Preferences&)>& use) {
        Preferences preferences({false, folderOption, ""});
        preferences.Load();
        use(preferences);
        preferences.Save();
    };
    runOnce("/option", [](Preferences& first) {
        EXPECT_EQ(first.storedVersion, 0);
        EXPECT_EQ(first.platforms.GetSourceLibraryFolder(), "/option/src/");
        first.codeAssist(EKvLang_HtmlC).Snippets = false;
        first.pageSetup.margins[2] = 30;
    });
    EXPECT_EQ(settingsKey().number("ver"), 328754);
    EXPECT_EQ(settingsKey("Preferences").number("WatchValueFormat"), 48);
    EXPECT_EQ(settingsKey("Preferences/CodeAssist/Kavor C").number("Snippets"), 0);
    EXPECT_EQ(settingsKey("PageSetup").text("FooterFormat"), "%f%r%p");
    EXPECT_FALSE(settingsKey("Preferences").number("pcmtrace"));
    runOnce("", [](Preferences& second) {
        EXPECT_EQ(second.platforms.GetCurrent(), second.defaultPlatformsPath);
        EXPECT_EQ(second.pageSetup.margins[2], 30);
        second.platforms.SetConfigured("/chosen");
        settingsKey("Preferences").set("CanClearOutput", 0); // by another IDE
    });
    EXPECT_EQ(settingsKey("Preferences").number("CanClearOutput"), 0);
    runOnce("/chosen", [](Preferences&) {});
    runOnce("/option", [](Preferences& third) {
        EXPECT_EQ(third.platforms.GetCurrent(), "/chosen/");
        settingsKey("Preferences").removeValue("PlatformsPath"); // likewise
    });
    EXPECT_FALSE(settingsKey("Preferences").text("PlatformsPath"));

    for (const char* path : {"1", "2", "3", "4", "5", "3"})
        addRecentProject(path);
    EXPECT_THAT(recentProjects(), testing::ElementsAre("3", "5", "4", "2"));
}
