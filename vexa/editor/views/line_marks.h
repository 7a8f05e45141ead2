#pragma once
// Keeps the bookmarks and breakpoints of a source and the markers of its editor in step, whichever of them changes.

#include "interfaces/plix.h"
#include "vexa/editor/control/edit_ctrl_base.h"

#include <map>

namespace vexa {

class LineMarks {
public:
    LineMarks(CSourceEditCtrlBase& editor, IPlixTextItem& item);

    // The marks stay on their line numbers while `load` replaces the text.
    void keepThrough(const std::function<void()>& load);
    void ToggleBookmark(int line);

private:
    void LoadBookmarkMarkers();
    void LoadBreakpointMarkers();
    void dropMarksIn(TextRange deleted);
    void storeBookmarks();
    void setBookmark(int line, bool isSet);

    CSourceEditCtrlBase& editor_;
    IPlixTextItem& item_;
    std::map<int, long> bookmarks_; // the marker's handle for each line that the item has
    bool isLoading_ = false;
    Listening listening_;
};

}
