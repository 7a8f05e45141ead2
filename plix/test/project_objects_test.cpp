#include "interfaces/plix.h"

#include "system/dispatch.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

class ProjectObjects : public testing::Test {
protected:
    Ref<IPlixItem> add(const char* type, const char* path) {
        Ref<IPlixItem> item;
        com::check(project->CreateItem(Bstr(type), item.put()));
        com::check(item->put_RelativePath(Bstr(path)));
        return item;
    }
    Ref<IPlixItem> find(const char* path) {
        Ref<IPlixItem> item;
        HRESULT result = project->FindItem(Bstr(path), item.put());
        EXPECT_EQ(result, item ? S_OK : S_FALSE);
        return item;
    }
    // The lines of the project's bookmarks, walked in either direction.
    std::vector<LONG> bookmarks(bool forwards = true) {
        std::vector<LONG> lines;
        Ref<IPlixBookmark> bookmark, next;
        for (forwards ? project->get_FirstBookmark(bookmark.put()) : project->get_LastBookmark(bookmark.put());
             bookmark; bookmark = next) {
            bookmark->get_Line(&lines.emplace_back());
            forwards ? bookmark->get_Next(next.put()) : bookmark->get_Prev(next.put());
        }
        return lines;
    }

    Ref<IPlixFile> project = com::create<IPlixFile>(u"plix.plixfile");
};

}

TEST_F(ProjectObjects, ItemsAreFoundByFileNameWithoutRegardToCaseOrFolder) {
    auto first = add("basic", "a/main.kbs"), second = add("basic", "b\\Main.kbs");
    EXPECT_EQ(find("/elsewhere/MAIN.KBS"), second);
    EXPECT_EQ(find("A/main.kbs"), first); // the file itself, if there is one
    EXPECT_EQ(project->RemoveItem(second.get()), S_OK);
    EXPECT_EQ(find("main.kbs"), first);
    first->put_RelativePath(Bstr("other.kbs"));
    EXPECT_FALSE(find("main.kbs"));
    EXPECT_EQ(find("other.kbs"), first);
}

TEST_F(ProjectObjects, ItemsCanLeaveTheirProject) {
    auto a = add("basic", "a.kbs"), b = add("basic", "b.kbs"), c = add("basic", "c.kbs");
    auto text = a.as<IPlixTextItem>();
    text->SetBookmark(5, VARIANT_TRUE, nullptr);
    EXPECT_EQ(project->RemoveItem(a.get()), S_OK);
    EXPECT_EQ(project->RemoveItem(a.get()), E_INVALIDARG);
    LONG index = 9;
    b->get_Idx(&index);
    EXPECT_EQ(index, 0);

    Ref<IPlixFile> owner;
    EXPECT_EQ(a->get_Project(owner.put()), S_FALSE);
    EXPECT_EQ(text->SetBookmark(6, VARIANT_TRUE, nullptr), E_UNEXPECTED);
    EXPECT_THAT(bookmarks(), ElementsAre(5));

    // What a client still holds stays usable after the project is gone.
    Ref<IPlixBookmark> bookmark, next;
    project->get_FirstBookmark(bookmark.put());
    a = nullptr;
    text = nullptr;
    project = nullptr;
    EXPECT_EQ(bookmark->get_Next(next.put()), S_FALSE);
    EXPECT_EQ(bookmark->get_File(text.put()), S_OK);
    EXPECT_EQ(text->SetBookmark(5, VARIANT_FALSE, nullptr), S_FALSE);
    EXPECT_EQ(c->put_RelativePath(Bstr("d.kbs")), S_OK);
    EXPECT_EQ(c->get_Project(owner.put()), S_FALSE);
}

TEST_F(ProjectObjects, BookmarksStayInTheOrderInWhichTheyWereSet) {
    auto a = add("basic", "a.kbs").as<IPlixTextItem>(), b = add("text", "b.txt").as<IPlixTextItem>();
    Ref<IPlixBookmark> bookmark, same;
    EXPECT_EQ(a->SetBookmark(10, VARIANT_TRUE, bookmark.put()), S_OK);
    EXPECT_EQ(a->SetBookmark(10, VARIANT_TRUE, same.put()), S_FALSE);
    EXPECT_EQ(bookmark, same);
    b->SetBookmark(1, VARIANT_TRUE, nullptr);
    a->SetBookmark(9, VARIANT_TRUE, nullptr);
    a->SetBookmark(13, VARIANT_TRUE, nullptr);
    EXPECT_THAT(bookmarks(), ElementsAre(10, 1, 9, 13));
    EXPECT_THAT(bookmarks(false), ElementsAre(13, 9, 1, 10));

    a->ShiftBookmarks(10, 3);
    EXPECT_THAT(bookmarks(), ElementsAre(13, 1, 9, 16));
    VARIANT_BOOL set = VARIANT_TRUE;
    a->get_IsBookmarkSet(10, &set);
    EXPECT_EQ(set, VARIANT_FALSE);

    EXPECT_EQ(a->SetBookmark(9, VARIANT_FALSE, nullptr), S_OK);
    EXPECT_EQ(a->SetBookmark(9, VARIANT_FALSE, nullptr), S_FALSE);
    EXPECT_EQ(bookmark->get_NextInFile(same.put()), S_OK);
    a->DeleteAllBookmarks();
    EXPECT_THAT(bookmarks(), ElementsAre(1));
    project->DeleteAllBookmarks();
    EXPECT_THAT(bookmarks(), ElementsAre());
}

TEST_F(ProjectObjects, AnItemsTypeChoosesItsInterface) {
    struct {
        const char* type;
        bool text, source, graphics;
    } cases[] = {
        {"Basic", true, true, false}, {"htmlc", true, true, false},     {"CHEADER", true, true, false},
        {"text", true, false, false}, {"Graphics", false, false, true}, {"bin", false, false, false},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.type);
        auto item = add(expected.type, "x");
        EXPECT_EQ(bool(item.as<IPlixTextItem>()), expected.text);
        EXPECT_EQ(bool(item.as<IPlixSourceItem>()), expected.source);
        EXPECT_EQ(bool(item.as<IPlixGraphicsItem>()), expected.graphics);
        EXPECT_EQ(item.as<ISupportErrorInfo>()->InterfaceSupportsErrorInfo(IPlixFile::iid), S_FALSE);
    }
    Ref<IPlixItem> none;
    EXPECT_EQ(project->get_Item(-1, none.put()), E_INVALIDARG);
    EXPECT_EQ(project->get_Item(6, none.put()), E_INVALIDARG);
}

TEST_F(ProjectObjects, SetsKeepEachNumberOnceInItsOrder) {
    Ref<IPlixIntSet> set;
    add("basic", "a.kbs").as<IPlixSourceItem>()->get_Breakpoints(set.put());
    for (LONG value : {5, 2, 5, 9})
        set->SetItem(value, VARIANT_TRUE);
    auto numbers = [&] {
        SAFEARRAY* array = nullptr;
        set->get_Items(&array);
        auto span = safeArrayNumbers(array);
        std::vector<LONG> result(span.begin(), span.end());
        SafeArrayDestroy(array);
        return result;
    };
    EXPECT_THAT(numbers(), ElementsAre(5, 2, 9));
    EXPECT_EQ(set->SetItem(2, VARIANT_FALSE), S_OK);
    EXPECT_EQ(set->SetItem(2, VARIANT_FALSE), E_INVALIDARG);
    EXPECT_THAT(numbers(), ElementsAre(5, 9));
    const LONG replacement[] = {3, 3, 1};
    SAFEARRAY* array = safeArrayOf(replacement);
    EXPECT_EQ(set->put_Items(array), S_OK);
    SafeArrayDestroy(array);
    EXPECT_THAT(numbers(), ElementsAre(3, 1));
    EXPECT_EQ(set->put_Items(nullptr), S_OK);
    EXPECT_THAT(numbers(), ElementsAre());
}

TEST_F(ProjectObjects, ScriptsReachMembersByNumber) {
    auto item = add("basic", "a.kbs");
    Variant name, bookmark, line, none;
    EXPECT_EQ(invoke(project.get(), 0x1911, DISPATCH_PROPERTYPUT, {Variant(u"Demo")}), S_OK);
    EXPECT_EQ(invoke(project.get(), 0x1911, DISPATCH_PROPERTYGET, {}, &name), S_OK);
    EXPECT_EQ(bstrUtf8(name.bstrVal), "Demo");
    EXPECT_EQ(invoke(item.get(), 0x1902, DISPATCH_METHOD, {Variant(LONG(4)), Variant(true)}, &bookmark), S_OK);
    EXPECT_EQ(bookmark.vt, VT_DISPATCH);
    EXPECT_EQ(invoke(bookmark.pdispVal, 0x18EE, DISPATCH_PROPERTYGET, {}, &line), S_OK);
    EXPECT_EQ(line.lVal, 4);
    EXPECT_EQ(invoke(project.get(), 0x1925, DISPATCH_METHOD, {Variant(item.get())}), S_OK);
    EXPECT_EQ(invoke(project.get(), 0x1922, DISPATCH_PROPERTYGET, {Variant(LONG(0))}, &none), E_INVALIDARG);
    EXPECT_EQ(invoke(project.get(), 0x1922, DISPATCH_PROPERTYGET, {Variant(u"x")}, &none), DISP_E_TYPEMISMATCH);
}
