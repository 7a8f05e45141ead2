#include "plix/item.h"
#include "plix/project.h"

#include <algorithm>

namespace {

// The bookmark before or after this one, or none at the list's ends; a deleted bookmark has no neighbours.
template <class List> IPlixBookmark* neighbour(const List& bookmarks, CPlixBookmark* bookmark, ptrdiff_t distance) {
    auto found = std::find(bookmarks.begin(), bookmarks.end(), bookmark);
    ptrdiff_t position = found - bookmarks.begin() + distance;
    if (found == bookmarks.end() || position < 0 || position >= ptrdiff_t(bookmarks.size())) return nullptr;
    return &*bookmarks[size_t(position)];
}

}

IPlixBookmark* CPlixBookmark::inProject(ptrdiff_t distance) {
    return project ? neighbour(project->bookmarks(), this, distance) : nullptr;
}

HRESULT CPlixBookmark::get_Prev(IPlixBookmark** bookmark) { return returnObject(inProject(-1), bookmark); }
HRESULT CPlixBookmark::get_Next(IPlixBookmark** bookmark) { return returnObject(inProject(1), bookmark); }
HRESULT CPlixBookmark::get_PrevInFile(IPlixBookmark** bookmark) {
    return returnObject(neighbour(item->bookmarks, this, -1), bookmark);
}
HRESULT CPlixBookmark::get_NextInFile(IPlixBookmark** bookmark) {
    return returnObject(neighbour(item->bookmarks, this, 1), bookmark);
}

std::span<const com::Member<CPlixBookmark>> CPlixBookmark::members() {
    static const com::Member<CPlixBookmark> table[] = {
        com::getter<CPlixBookmark, &IPlixBookmark::get_Prev>(0x18E9),
        com::getter<CPlixBookmark, &IPlixBookmark::get_Next>(0x18EA),
        com::getter<CPlixBookmark, &IPlixBookmark::get_PrevInFile>(0x18EB),
        com::getter<CPlixBookmark, &IPlixBookmark::get_NextInFile>(0x18EC),
        com::getter<CPlixBookmark, &IPlixBookmark::get_File>(0x18ED),
        com::getter<CPlixBookmark, &IPlixBookmark::get_Line>(0x18EE),
    };
    return table;
}
