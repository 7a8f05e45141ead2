#include "sybra/test/browser_fixture.h"

#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

struct Scheduling : BrowserTest {
    bool runUntil(const std::string& event) {
        return BrowserTest::runUntil([&] { return std::ranges::count(events, event) != 0; });
    }
    void runFor(loop::Milliseconds time) {
        BrowserTest::runUntil([] { return false; }, time);
    }
    // The end of any job makes the browser look at its queues, as its timer does.
    void haveQueuesLookedAt() {
        Ref<IKvQuickInfo> info;
        browser->GetQuickInfo(EKvLang_C, Bstr(""), 0, 0, info.put());
    }
    void dropDelays() {
        browser->put_ParseDelay(EKvParse_Module, 0);
        browser->put_ParseDelay(EKvParse_Delimiters, 0);
    }
};

TEST_F(Scheduling, ABurstOfEditsCostsOneParseAfterTheDelay) {
    const auto file = add("a.kc", "int a;\n");
    settle();
    Clock::time_point lastEdit;
    for (int edit = 0; edit < 5; ++edit) {
        runFor(60ms);
        lastEdit = Clock::now();
        file->Invalidate(0);
    }
    ASSERT_TRUE(runUntil("module a.kc"));
    const auto delay = Clock::now() - lastEdit;
    EXPECT_GE(delay, 999ms);
    EXPECT_LT(delay, 2500ms); // the second tick at the latest, and some time for a busy machine
    EXPECT_THAT(settle(), UnorderedElementsAre("module a.kc", "delimiters a.kc", "complete"));
}

TEST_F(Scheduling, NoTimerRunsAtRest) {
    add("a.kc", "int a;\n");
    settle();
    std::this_thread::sleep_for(1100ms);
    EXPECT_FALSE(loop::MessageLoop::current().dispatchWaiting());
}

TEST_F(Scheduling, OneThreadParsesTheFilesInTheOrderOfTheirChanges) {
    dropDelays();
    browser->put_MaxThreadCount(1);
    const auto first = add("a.kc", "int a;\n");
    add("b.kc", "int b;\n");
    add("c.kc", "int c;\n");
    first->Invalidate(0);
    haveQueuesLookedAt();
    ASSERT_TRUE(runUntil("delimiters a.kc"));
    std::erase(events, "complete");
    EXPECT_THAT(events, ElementsAre("module b.kc", "module c.kc", "module a.kc", "delimiters b.kc", "delimiters c.kc",
                                    "delimiters a.kc"));
}

TEST_F(Scheduling, WithoutThreadsNothingStartsUntilItIsAskedFor) {
    dropDelays();
    browser->put_MaxThreadCount(0);
    const auto a = add("a.kc", "int a;\n"), b = add("b.kc", "int b;\n");
    haveQueuesLookedAt();
    runFor(50ms);
    EXPECT_THAT(events, IsEmpty());

    EXPECT_TRUE(moduleOf(a));
    com::get(*b, &IKvBrowserFile::get_DelimiterList);
    runFor(50ms);
    EXPECT_THAT(std::exchange(events, {}), ElementsAre("module a.kc", "delimiters b.kc"));
    EXPECT_THAT(settle(), UnorderedElementsAre("module b.kc", "delimiters a.kc", "complete"));
}

TEST_F(Scheduling, ARoundEndsWhenTheFileThatItWaitedForIsRemoved) {
    browser->put_MaxThreadCount(0);
    const auto a = add("a.kc", "int a;\n"), b = add("b.kc", "int b;\n");
    moduleOf(a);
    b->Remove();
    EXPECT_TRUE(runUntil("complete"));
}

TEST_F(Scheduling, AParseThatIsOvertakenByAnEditLeavesNoTrace) {
    write("h.kh", "int h;\n");
    const auto file = add("a.kc", "#include \"h.kh\"\n#include \"h.kh\"\nint stale;\n");
    VARIANT_BOOL isIdle = VARIANT_TRUE;
    EXPECT_EQ(browser->Wait(0, &isIdle), S_FALSE);
    EXPECT_EQ(isIdle, VARIANT_FALSE);

    write("a.kc", "int fresh;\n");
    file->Invalidate(0);
    EXPECT_THAT(modulesIn(settle()), ElementsAre("a.kc"));
    EXPECT_THAT(globalNames(), ElementsAre("fresh"));
}

using Handlers = BrowserTest;

TEST_F(Handlers, SeeTheirModuleInTheSuperModule) {
    add("a.kc", "int a;\n");
    Events names;
    onEvent = [&](const std::string& event) {
        if (event == "module a.kc") names = globalNames();
    };
    EXPECT_THAT(settle(), UnorderedElementsAre("module a.kc", "delimiters a.kc", "complete"));
    EXPECT_THAT(names, ElementsAre("a"));
}

TEST_F(Handlers, MayRemoveAndReleaseTheFileThatIsWaitedFor) {
    IKvBrowserFile* file = add("a.kc", "int a;\n").get();
    onEvent = [&](const std::string& event) {
        if (event == "module a.kc") file->Remove();
    };
    EXPECT_TRUE(com::get(*file, &IKvBrowserFile::get_Module));
    EXPECT_THAT(globalNames(), IsEmpty());
}

TEST_F(Handlers, ThatInvalidateEachTimeDontKeepAGetterWaiting) {
    const auto file = add("a.kc", "int a;\n");
    onEvent = [&](const std::string&) { file->Invalidate(0); };
    EXPECT_TRUE(moduleOf(file));
}

TEST_F(Handlers, ThatCallOffTheParseOfAGetterHaveItStartedAgain) {
    write("h.kh", "");
    const auto file = add("a.kc", "#include \"h.kh\"\nint old;\n");
    const auto target = loop::Target(com::get(*browser, &IKvBrowser::get_WorkerWindow));
    loop::MessageLoop::current().post(target, [&] {
        write("a.kc", "int fresh = unknown;\n");
        file->Invalidate(0);
    });
    EXPECT_THAT(markedLines(file), ElementsAre(0));
}

TEST(Handler, MayReleaseTheBrowser) {
    TemporaryFolder folder;
    for (const bool isInsideWait : {false, true}) {
        auto browser = com::create<IKvBrowser>(CLSID_KvBrowser);
        std::optional<com::Subscription> events;
        events.emplace(browser.get(), _IKvBrowserEvents::iid, [&](DISPID, const com::Arguments&) {
            browser = nullptr;
            events.reset();
        });
        browser->AddFile(EKvLang_C, Bstr(folder / "a.kc"), 0, nullptr);
        browser->AsyncCodeAssist(EKvLang_C, EKvCodeAssist_QuickInfo, Bstr("int a;"), 0, 0, Variant());

        const auto target = loop::Target(com::get(*browser, &IKvBrowser::get_WorkerWindow));
        if (isInsideWait) browser->Wait(-1, nullptr);
        EXPECT_TRUE(loop::MessageLoop::current().waitFor(target, [&] { return !browser; }, 60s));
        EXPECT_FALSE(loop::MessageLoop::current().dispatchWaiting());
    }
}
