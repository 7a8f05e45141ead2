#include "common/orx/err/error.h"
#include "common/orx/sl/hash_table.h"
#include "common/orx/sl/horspool_find.h"

#include <gmock/gmock.h>

#include <numeric>
#include <random>

using namespace orx::sl;
using testing::ElementsAre;

namespace {

template <class T> std::vector<T> valuesOf(const Array<T>& array) { return {array.begin(), array.end()}; }

template <class T> std::vector<T> valuesOf(const List<T>& list) {
    std::vector<T> forwards, backwards;
    for (const T& value : list)
        forwards.push_back(value);
    for (auto* node = list.GetTail(); node; node = node->GetPrev())
        backwards.insert(backwards.begin(), node->value);
    EXPECT_EQ(forwards, backwards);
    EXPECT_EQ(forwards.size(), list.GetCount());
    return forwards;
}

}

TEST(Array, CopiesShareOneBufferUntilOneIsWritten) {
    const std::function<void(Array<int>&)> changes[] = {
        [](auto& array) { array.Edit()[0] = 9; },
        [](auto& array) { array.Append(9); },
        [](auto& array) { array.SetCount(1); },
        [](auto& array) { array.Insert(0, nullptr, 1); },
        [](auto& array) { array.Copy(std::array{7, 8, 9}.data(), 3); },
        [](auto& array) { array.Clear(); },
    };
    const Array<int> original{1, 2, 3};
    for (const auto& change : changes) {
        Array<int> copy = original;
        EXPECT_EQ(copy.GetData(), original.GetData());
        change(copy);
        EXPECT_NE(valuesOf(copy), valuesOf(original));
        EXPECT_THAT(valuesOf(original), ElementsAre(1, 2, 3));
    }
}

TEST(Array, NewElementsAreZeroEvenWhereOthersStood) {
    Array<char> bytes{1, 2, 3};
    const char* const buffer = bytes.GetData();
    bytes.SetCount(1);
    bytes.SetCount(3);
    EXPECT_EQ(bytes.Insert(0, nullptr, 1), 4);
    EXPECT_THAT(valuesOf(bytes), ElementsAre(0, 1, 0, 0));
    EXPECT_EQ(bytes.GetData(), buffer);
}

TEST(Array, TakesPartsOfItself) {
    Array<String> words{"a", "b", "c"};
    words.Insert(1, &words[1], 2);
    EXPECT_THAT(valuesOf(words), ElementsAre("a", "b", "c", "b", "c"));
    words.Copy(&words[2], 2);
    words.Append(words[0]);
    words.Insert(npos, &words[1], 1);
    EXPECT_THAT(valuesOf(words), ElementsAre("c", "b", "c", "b"));
}

TEST(Array, DestroysEachElementOnce) {
    const auto counted = std::make_shared<int>();
    Array<std::shared_ptr<int>> first;
    for (int i = 0; i < 100; ++i)
        first.Append(counted);
    auto second = first;
    second.SetCount(10);
    first.SetCount(5);
    EXPECT_EQ(counted.use_count(), 1 + 15);
    first.Release(), second.Clear();
    EXPECT_EQ(counted.use_count(), 1);

    Array<List<int>> lists; // can only be moved
    for (int i = 0; i < 9; ++i) {
        lists.Append({});
        lists.Edit()[i].InsertTail(i);
    }
    EXPECT_THAT(valuesOf(lists[0]), ElementsAre(0));
}

TEST(Array, TooLargeARequestFailsAndChangesNothing) {
    Array<int> array{1, 2};
    for (const size_t count : {size_t(1) << 30, size_t(1) << 62, npos}) {
        orx::err::SetError({});
        EXPECT_FALSE(array.SetCount(count));
        EXPECT_FALSE(array.Reserve(count));
        EXPECT_EQ(array.Insert(0, nullptr, count), -1);
        EXPECT_EQ(orx::err::GetLastError().GetCode(), 1450);
        EXPECT_THAT(valuesOf(array), ElementsAre(1, 2));
    }
}

TEST(List, NodesMoveBetweenListsInTheirOrder) {
    List<int> a, b;
    auto* two = a.InsertTail(2);
    a.InsertHead(1), a.InsertTail(4), a.InsertBefore(a.GetTail(), 3);
    b.InsertTail(5);
    b.TakeAsTail(a, two);
    EXPECT_THAT(valuesOf(a), ElementsAre(1, 3, 4));
    a.InsertListHead(b);
    a.InsertListTail(b);
    EXPECT_THAT(valuesOf(b), ElementsAre());
    EXPECT_THAT(valuesOf(a), ElementsAre(5, 2, 1, 3, 4));
    EXPECT_EQ(a.Remove(two), 2);
    a.Erase(a.GetHead());
    a.TakeAsHead(a, a.GetTail());
    b = std::move(a);
    EXPECT_THAT(valuesOf(b), ElementsAre(4, 1, 3));
}

TEST(HashTable, DoublesAtThe25thKeyAndKeepsItsOrder) {
    HashTable<int, int> table;
    EXPECT_EQ(table.Find(1), nullptr);
    for (int key = 1; key <= 1000; ++key) {
        EXPECT_EQ(table.FindOrInsert(key)->value, 0);
        if (key <= 48) {
            EXPECT_EQ(table.GetBucketCount(), key < 25 ? 32u : 64u) << key;
        }
    }
    for (int key = 1; key <= 1000; key += 2)
        table.Remove(table.Find(key));
    table.Rehash(7);
    int expected = 0;
    for (auto& entry : table) {
        EXPECT_EQ(entry.key, expected += 2);
        EXPECT_EQ(table.FindOrInsert(expected), &entry);
        EXPECT_EQ(table.Find(expected - 1), nullptr);
    }
    EXPECT_EQ(expected, 1000);
    table.Clear();
    table.FindOrInsert(1);
    EXPECT_EQ(table.GetBucketCount(), 32u);
}

TEST(HashTable, FindsTextsWithOrWithoutRegardToCase) {
    HashTable<String, int> exact;
    NoCaseHashTable<WString, int> anyCase;
    const String name = "Name";
    EXPECT_EQ(exact.Set(name, 1)->key.GetData(), name.GetData());
    exact.Set("name", 2), exact.Set(std::string("Name"), 3);
    anyCase.Set(u"Name", 1), anyCase.Set(u"NAME", 2);
    EXPECT_EQ(exact.FindValue("Name"), 3);
    EXPECT_EQ(exact.FindValue(StringRef("names").GetSubString(0, 4)), 2);
    EXPECT_EQ(exact.FindValue("NAME", -1), -1);
    EXPECT_EQ(anyCase.FindValue(u"name"), 2);
    EXPECT_EQ(anyCase.GetHead()->key, u"Name");

    EXPECT_EQ(HashStringIgnoreCase(u"A\u0102"), (((5381u * 33 + 'a') * 33 + 0) * 33 + 2) * 33 + 1);
    EXPECT_EQ(CompareStringIgnoreCase("ab", "AB"), 0);
    EXPECT_EQ(CompareStringIgnoreCase("ab", "ABC"), -1);
    EXPECT_EQ(CompareStringIgnoreCase("\xE9", "a"), -1);
    EXPECT_EQ(CompareStringIgnoreCase(u"\xE9", u"a"), 1);
}

TEST(HorspoolFind, AgreesWithAPlainSearch) {
    std::mt19937 random(1);
    const auto bytes = [&](size_t limit) {
        std::string text(random() % limit, 0);
        for (char& c : text)
            c = "aAzZ[{\xE9\xC9"[random() % 9];
        return text;
    };
    HorspoolFind finder;
    for (int i = 0; i < 5000; ++i) {
        const std::string pattern = bytes(5), text = bytes(80);
        const bool exact = i % 2;
        const size_t expected = exact ? text.find(pattern) : text::lower(text).find(text::lower(pattern));
        finder.SetPattern(pattern.data(), pattern.size(), exact);
        ASSERT_EQ(finder.Find(text.data(), text.size()), pattern.empty() ? -1 : ptrdiff_t(expected)) << i;
    }
}
