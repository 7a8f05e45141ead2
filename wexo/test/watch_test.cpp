#include "wexo/test/watch_fixture.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using Watch = WatchFixture;

constexpr HRESULT invalidData = HRESULT(0x8007000D), invalidState = HRESULT(0x8007139F),
                  cancelled = HRESULT(0x800704C7);

// "Address i2 at 10 of i = 1"
std::string described(IKvModule& module, IKvWatchValue& value) {
    constexpr const char* kinds[] = {"Unknown",  "Type",   "Const",   "Function",
                                     "Property", "Object", "Address", "Dynamic"};
    const ULONG_PTR address = com::get(value, &IKvWatchValue::get_Address);
    std::string text = kinds[com::get(value, &IKvWatchValue::get_Kind)];
    if (const auto type = com::get(value, &IKvWatchValue::get_Type))
        text += type.as<IKvPropertyType>() ? " property" : " " + com::get(*type, &IKvType::get_Signature);
    if (address != KV_NONE) text += text::format(" at %d", address);
    if (const auto item = com::get(value, &IKvWatchValue::get_SrcItem))
        text += " of " + com::get(*item, &IKvSrcItem::get_Name);
    if (const auto constant = com::get(value, &IKvWatchValue::get_Value)) text += " = " + valueText(module, *constant);
    return text;
}

TEST_F(Watch, DescribesItsResultAndReadsOnlyWhatItMust) {
    const struct {
        const char *words, *prepared, *reads, *fetched;
    } rows[] = {
        {"2 3 4 * +", "Const i2 = 14", "", "Const i2 = 14"},
        {"i &", "Const ?Pi2 = &10", "", "Const ?Pi2 = &10"},
        {"i", "Address i2 at 10 of i", "10:2 ", "Address i2 at 10 of i = 1"},
        {"m 1 [] 2 []", "Address i2 at 130", "130:2 ", "Address i2 at 130 = 23"},
        {"count", "Type i2", "152:2 104:2 ", "Address i2 at 104 of count = 30"},
        {"center .y", "Type i2", "150:2 142:2 ", "Address i2 at 142 = 4"},
        {"a i 1 + []", "Type i2", "10:2 104:2 ", "Address i2 at 104 = 30"},
        {"i 1 +", "Dynamic i2", "10:2 ", "Dynamic = 2"},
        {"sys .timer", "Property property of timer", "0:1 ", "Property property at 0 of timer = 50"},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(described(*module, *prepare(row.words)), row.prepared);
        for (int stop = 0; stop < 2; ++stop) {
            std::string reads;
            sink->results.clear();
            EXPECT_EQ(fetch(), S_OK);
            while (!reader->pending.empty()) {
                reads += text::format("%d:%d ", reader->pending[0].address, reader->pending[0].size);
                EXPECT_TRUE(sink->results.empty());
                EXPECT_EQ(answer(), S_OK);
            }
            EXPECT_EQ(reads, row.reads);
            ASSERT_THAT(sink->results, ElementsAre(S_OK));
            EXPECT_EQ(described(*module, *sink->value), row.fetched);
        }
    }
}

TEST_F(Watch, FetchesOnlyWhatWasPrepared) {
    EXPECT_EQ(fetch(), invalidState);
    prepare("1");
    watch.as<IKvWatchProgram>()->AddPushIdentifier(nullptr);
    EXPECT_EQ(fetch(), S_OK);
    EXPECT_EQ(watch->Prepare(module.get(), 0, nullptr), invalidData);
    EXPECT_EQ(fetch(), invalidState);
    prepare("1");
    watch.as<IKvWatchProgram>()->Clear();
    EXPECT_EQ(fetch(), invalidState);
    EXPECT_THAT(sink->results, ElementsAre(S_OK));

    Ref<IKvLangFormatter> formatter;
    compile("1");
    watch->put_LangFormatter(nullptr);
    EXPECT_EQ(watch->get_LangFormatter(formatter.put()), S_FALSE);
    EXPECT_EQ(watch->Prepare(module.get(), 0, nullptr), invalidData);
}

TEST_F(Watch, PassesFailuresOn) {
    prepare("count");
    reader->refusal = E_ABORT;
    EXPECT_EQ(fetch(), E_ABORT);
    com::ErrorObject error;
    EXPECT_TRUE(com::takeErrorObject(error) && error.description == u"no device");
    EXPECT_EQ(sink->reason, "no device");

    reader->refusal = S_OK;
    fetch();
    answer();
    EXPECT_EQ(reader->answer({}, E_UNEXPECTED), S_FALSE);
    EXPECT_THAT(sink->results, ElementsAre(E_ABORT, E_UNEXPECTED));
    EXPECT_FALSE(sink->value);
}

TEST_F(Watch, TakesWhatFitsOfAnAnswer) {
    prepare("i");
    for (const auto& [bytes, expected] : {std::pair<std::vector<BYTE>, const char*>{{1, 1, 9, 9}, "257"}, {{5}, "5"}})
        EXPECT_EQ(fetchedText(*watch, *module, *reader, [&](const auto&) { return bytes; }), expected);
}

TEST_F(Watch, IgnoresTheAnswerToWhatWasCancelled) {
    const std::function<void()> changes[] = {[&] { watch->Cancel(); }, [&] { watch.as<IKvWatchProgram>()->Clear(); },
                                             [&] { watch->Prepare(module.get(), 0, nullptr); }, [&] { fetch(); }};
    for (const auto& change : changes) {
        prepare("a i []");
        sink->results.clear();
        fetch();
        const ULONG_PTR handle = reader->reads;
        change();
        EXPECT_THAT(std::exchange(reader->cancelled, {}), ElementsAre(handle));
        EXPECT_EQ(answer(), S_FALSE);
        EXPECT_THAT(sink->results, ElementsAre(cancelled));
    }
    while (!reader->pending.empty()) // of the second Fetch
        answer();
    EXPECT_EQ(watch->Cancel(), S_OK);
    EXPECT_THAT(sink->results, ElementsAre(cancelled, S_OK));
}

TEST_F(Watch, LetsItsSinkFetchAgain) {
    prepare("5 a i [] -");
    sink->onComplete = [&] {
        if (sink->results.size() == 1) fetch();
    };
    fetch();
    while (!reader->pending.empty())
        answer();
    EXPECT_THAT(sink->results, ElementsAre(S_OK, S_OK));
    EXPECT_EQ(described(*module, *sink->value), "Dynamic = -15");

    sink->results.clear();
    sink->onComplete = [&] { fetch(); };
    fetch();
    watch.as<IKvWatchProgram>()->Clear();
    while (!reader->pending.empty())
        EXPECT_EQ(answer(), S_FALSE);
    EXPECT_THAT(sink->results, ElementsAre(cancelled, cancelled));
}

TEST_F(Watch, LetsItsSinkReleaseIt) {
    using Ending = std::function<void(IKvWatch*)>;
    const Ending endings[] = {[&](IKvWatch* last) { last->Cancel(); },
                              [&](IKvWatch* last) { last->Prepare(module.get(), 0, nullptr); },
                              [&](IKvWatch* last) { last->Fetch(nullptr, nullptr); }};
    sink->onComplete = [&] { watch = nullptr; };
    for (const Ending& end : endings) {
        watch = com::create<IKvWatch>(CLSID_KvWatch);
        speak(EKvLang_C);
        prepare("i");
        fetch();
        reader->pending.clear();
        end(watch.get());
    }
    EXPECT_THAT(sink->results, ElementsAre(cancelled, cancelled, cancelled));
}

// The device object tells what is new from within any call, and so the reader may.
TEST_F(Watch, BearsWhatHappensInsideTheReader) {
    prepare("count");
    fetch();
    reader->onCall = [&] { EXPECT_EQ(reader->answer({}, cancelled), S_FALSE); };
    watch->Cancel();
    reader->onCall = [&] { answer(); };
    fetch();
    reader->onCall = [&] { watch.as<IKvWatchProgram>()->Clear(); };
    EXPECT_EQ(fetch(), S_OK);
    EXPECT_EQ(answer(), S_FALSE);
    EXPECT_THAT(sink->results, ElementsAre(cancelled, S_OK, cancelled));
}

TEST_F(Watch, HasNoProgId) {
    GUID clsid;
    EXPECT_EQ(com::classOfProgId(u"", clsid), CO_E_CLASSSTRING);
    EXPECT_EQ(com::classOfProgId(u".1", clsid), CO_E_CLASSSTRING);
}

}
