#pragma once
// The IDE with all its rooms, the real tools and the real simulator, from an empty home folder.

#include "vexa/panes/output/output_window.h"
#include "vexa/rooms.h"
#include "vexa/testing/form.h"
#include "vexa/testing/shown_list.h"

#include <gmock/gmock.h>

namespace vexa {

inline const bool isInOwnNetwork = hasOwnNetwork(); // before any thread is there

struct Story : testing::Test, Demo {
    Story() : Demo(allRooms()) {}

    static std::string output() { return outputWindow().text(); }
    static bool awaitOutput(std::string_view text) {
        return eventually([=] { return output().find(text) != std::string::npos; });
    }

    DialogAnswers dialogs;
};

}
