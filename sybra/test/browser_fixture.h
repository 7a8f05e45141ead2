#pragma once

#include "testing/code/browsed_project.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::UnorderedElementsAre;

using Events = std::vector<std::string>;

struct BrowserTest : testing::Test, BrowsedProject {
    // Of the files whose modules were parsed, in that order.
    static Events modulesIn(const Events& events) {
        Events names;
        for (const std::string& event : events)
            if (event.starts_with("module ")) names.push_back(event.substr(7));
        return names;
    }
    static Ref<IKvModule> moduleOf(const Ref<IKvBrowserFile>& file) {
        return com::get(*file, &IKvBrowserFile::get_Module);
    }
    static auto importsOf(const Ref<IKvModule>& module) {
        return itemsOf(com::get(*module, &IKvModule::get_ImportList));
    }
    static bool isReady(const Ref<IKvBrowserFile>& file) { return com::get(*file, &IKvBrowserFile::get_IsModuleReady); }
    static std::vector<LONG> markedLines(const Ref<IKvBrowserFile>& file) {
        std::vector<LONG> lines;
        for (const Ref<IKvError>& error : itemsOf(com::get(*file, &IKvBrowserFile::get_ErrorList)))
            lines.push_back(com::get(*error, &IKvError::get_Line));
        return lines;
    }

    // A parse with an include can't end before the client's loop has run. This starts all that is queued, and stops
    // short of that.
    void startWithoutServing() { EXPECT_EQ(browser->Wait(0, nullptr), S_FALSE); }
};
