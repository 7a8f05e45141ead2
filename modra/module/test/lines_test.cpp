#include "modra/test/test_module.h"

using com::get;

namespace {

struct Lines : testing::Test, TestModule {
    Ref<IKvLineInfo> add(const char* path, LONG line, ULONG_PTR address) {
        return resultOf(*lines, &IKvLineInfoMgr::CreateLineInfo, Bstr(path), line, 0, address);
    }
    Ref<IKvLineInfo> atAddress(ULONG_PTR address) {
        return resultOf(*lines, &IKvLineInfoMgr::FindLineInfoByAddress, address);
    }
    Ref<IKvLineInfo> atLine(const char* path, LONG line) {
        return resultOf(*lines, &IKvLineInfoMgr::FindLineInfoBySrcPos, Bstr(path), line, 0);
    }
};

}

TEST_F(Lines, AreFoundByAddressAndByLine) {
    const auto first = add("a.kc", 3, 0x10), other = add("b.kc", 5, 0x18), second = add("A.KC", 7, 0x20),
               third = add("a.kc", 12, 0x30);
    EXPECT_FALSE(atAddress(0x0F));
    EXPECT_EQ(atAddress(0x10), first);
    EXPECT_EQ(atAddress(0x25), second);
    EXPECT_EQ(atAddress(-1), third);
    EXPECT_EQ(atLine("a.kc", 0), first);
    EXPECT_EQ(atLine("a.KC", 5), second);
    EXPECT_EQ(atLine("a.kc", 7), second);
    EXPECT_EQ(atLine("a.kc", 20), third);
    EXPECT_FALSE(atLine("c.kc", 1));
    EXPECT_EQ(get(*other, &IKvLineInfo::get_Prev), first);
    EXPECT_EQ(get(*other, &IKvLineInfo::get_Next), second);
    EXPECT_FALSE(get(*third, &IKvLineInfo::get_Next));
}

// As of a loop whose step stands behind its body.
TEST_F(Lines, ThatDontAscendAreMetInTheOrderOfTheList) {
    const auto head = add("a.kc", 1, 0x10), body = add("a.kc", 9, 0x40), step = add("a.kc", 2, 0x20),
               last = add("a.kc", 3, 0x30);
    EXPECT_EQ(atLine("a.kc", 2), body);
    EXPECT_EQ(atLine("a.kc", 10), last);
    EXPECT_EQ(atAddress(0x35), head);
    EXPECT_EQ(atAddress(0x40), last);
}

TEST_F(Lines, AreFoundWhereTheyWereMovedTo) {
    const auto first = add("a.kc", 3, 0x10), last = add("a.kc", 7, 0x20);
    get(*last, &IKvLineInfo::get_SrcPos)->Setup(Bstr("b.kc"), 1, 0);
    EXPECT_EQ(atLine("a.kc", 7), first);
    EXPECT_EQ(atLine("b.kc", 1), last);
    get(*first, &IKvLineInfo::get_SrcPos)->Setup(Bstr("b.kc"), 2, 0);
    EXPECT_FALSE(atLine("a.kc", 0));
    EXPECT_EQ(atLine("b.kc", 1), first);
    first->put_Address(4);
    EXPECT_EQ(atAddress(5), first);
}
