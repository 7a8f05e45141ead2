#pragma once
// The ways into the manual.

#include "interfaces/modra.h"

#include <string>

class QWidget;

namespace vexa {

class CVEXAApp;

// The pages of the manual that panes and dialogs lead to.
enum class HelpTopic {
    contents,
    output,
    deviceExplorer,
    addNewFile,
    addExistingFile,
    changeType,
    watch,
    bookmarks,
    breakpoints,
    callStack,
    projectBrowser,
    locals,
    condition,
    files,
    newProject,
    projectSettings,
    fileBrowser,
    definitions,
    forms,
};

// "pane_output.htm"
std::string pageOf(HelpTopic topic);

// Where the manual lies: "docs" beside the programs' folder, unless a test says otherwise.
std::string& helpFolder();

void installHelp(CVEXAApp& application);

void ShowPaneHelp(HelpTopic topic);
// "C1006", "sock.write". C's own meaning of it comes first where the word is from C.
void ShowHelpKeyword(const std::string& keyword, EKvLang language = EKvLang_Basic);
// F1 in this view or dialog opens the topic.
void setHelpTopic(QWidget* window, HelpTopic topic);

}
