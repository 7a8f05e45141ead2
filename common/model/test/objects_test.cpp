#include "common/model/buffer.h"
#include "common/model/file_name_list.h"
#include "common/model/lists.h"
#include "common/model/source_position.h"

#include <gtest/gtest.h>

using Bytes = std::vector<BYTE>;

TEST(Buffer, GrowsWithZerosAndIsReadFromItsStart) {
    auto buffer = com::make<CKvBuffer>(Bytes{9, 9, 9, 9});
    buffer->Write("\1\2\3", 3);
    buffer->put_Size(4);
    buffer->Append(nullptr, 1);
    buffer->Append("\4", 1);
    EXPECT_EQ(buffer->bytes(), (Bytes{1, 2, 3, 0, 0, 4}));

    for (auto [room, expected] : {std::pair{2u, 2u}, {100, 6}}) {
        Bytes target(room, 7);
        ULONG_PTR copied = 0;
        EXPECT_EQ(buffer->Read(target.data(), room, &copied), S_OK);
        EXPECT_EQ(copied, expected);
        EXPECT_EQ(target[1], 2);
    }
}

TEST(Buffer, TakesItsOwnBytes) {
    auto buffer = com::make<CKvBuffer>(Bytes{1, 2, 3});
    buffer->Append(buffer->bytes().data() + 1, 2);
    EXPECT_EQ(buffer->bytes(), (Bytes{1, 2, 3, 2, 3}));
    buffer->Write(buffer->bytes().data() + 2, 3);
    EXPECT_EQ(buffer->bytes(), (Bytes{3, 2, 3}));
}

TEST(Buffer, KeepsItsBytesWhenItCantGrow) {
    auto buffer = com::make<CKvBuffer>(Bytes{1, 2});
    EXPECT_EQ(buffer->Append(nullptr, ULONG_PTR(-1)), E_OUTOFMEMORY);
    EXPECT_EQ(buffer->bytes(), (Bytes{1, 2}));
}

TEST(FileNameList, KeepsTheFirstSpellingOfEachName) {
    Ref<IKvFileNameList> list = com::make<CKvFileNameList>();
    for (auto [name, result] : {std::pair{"Main.h", S_OK}, {"a.h", S_OK}, {"MAIN.H", S_FALSE}})
        EXPECT_EQ(list->Add(Bstr(name)), result) << name;
    EXPECT_EQ(itemsOf(list), (std::vector<std::string>{"Main.h", "a.h"}));
    VARIANT_BOOL isPresent = 0;
    list->Find(Bstr("main.h"), &isPresent);
    EXPECT_EQ(isPresent, 1);
    EXPECT_EQ(list->get_Item(2, Bstr().put()), E_INVALIDARG);

    list->Clear();
    EXPECT_EQ(list->Add(Bstr("a.h")), S_OK);
    EXPECT_EQ(itemsOf(list).size(), 1u);
}

TEST(Lists, TellAMissingItemFromAWrongIndex) {
    auto list = com::make<CKvListRefT<IKvSrcPosList, IKvSrcPos>>();
    Ref<IKvSrcPos> item;
    EXPECT_EQ(list->get_Head(item.put()), S_FALSE);
    EXPECT_EQ(list->get_Tail(item.put()), S_FALSE);
    list->items = {nullptr, com::make<CKvSrcPos>(u"a.kc", 7, 2)};
    EXPECT_EQ(list->get_Item(0, item.put()), S_FALSE);
    EXPECT_EQ(list->get_Item(2, item.put()), E_INVALIDARG);
    EXPECT_EQ(list.as<IKvSrcPosList>()->get_Tail(item.put()), S_OK);
    list = nullptr;
    EXPECT_EQ(com::get(*item, &IKvSrcPos::get_FilePath), "a.kc");

    auto numbers = com::make<CKvListT<IKvIntegerListImpl>>();
    LONG number = 0;
    EXPECT_EQ(numbers->get_Tail(&number), E_INVALIDARG);
    numbers->items = {5, 12};
    EXPECT_EQ(com::get(*numbers, &IKvIntegerList::get_Tail), 12);
}

TEST(Lists, OfValuesTakeAdditions) {
    Ref<IKvValueList> list = com::make<CKvListNoRefT<IKvValueList, IKvValue>>();
    EXPECT_EQ(list->Add(nullptr), S_OK);
    EXPECT_EQ(itemsOf(list).size(), 1u);
}

TEST(ReportError, TurnsAWin32CodeIntoAResultAndLeavesTheText) {
    EXPECT_EQ(ReportError(E_INVALIDARG, "no"), E_INVALIDARG);
    EXPECT_EQ(ReportError(errors::invalidData, "member '%S' of %s", u"x", "point"), HRESULT(0x8007000D));
    com::ErrorObject error;
    ASSERT_TRUE(com::takeErrorObject(error));
    EXPECT_EQ(error.description, u"member 'x' of point");
}
