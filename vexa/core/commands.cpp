#include "vexa/core/commands.h"

#include <algorithm>

namespace vexa {

using enum Command;

namespace {

constexpr bool advanced = true;

const CommandInfo table[] = {
    {newProject, "&New Project", "Ctrl+N", "project-development-new-template", "Create a new project"},
    {openProject, "&Open Project", "Ctrl+O", "document-open", "Open an existing project"},
    {closeProject, "&Close Project", "", "project-development-close", "Close the project"},
    {save, "&Save", "Ctrl+S", "document-save", "Save the active file"},
    {saveAll, "Save &All", "Ctrl+Shift+S", "document-save-all", "Save the project and all changed files"},
    {closeFile, "C&lose", "Ctrl+W;Ctrl+F4", "document-close", "Close the active file"},
    {pageSetup, "Page Set&up...", "", "document-properties", "Change margins, header and footer of printed pages"},
    {printSetup, "P&rint Setup...", "", "", "Choose the printer and its options"},
    {print, "&Print...", "Ctrl+P", "document-print", "Print the active file"},
    {Command::exit, "E&xit", "", "application-exit", "Quit VEXA"},

    {undo, "&Undo", "Ctrl+Z;Alt+Backspace", "edit-undo", "Undo the last change"},
    {redo, "&Redo", "Ctrl+Y;Ctrl+Shift+Z", "edit-redo", "Redo what was undone"},
    {cut, "Cu&t", "Ctrl+X;Shift+Del", "edit-cut", "Move the selection to the clipboard"},
    {copy, "&Copy", "Ctrl+C;Ctrl+Ins", "edit-copy", "Copy the selection to the clipboard"},
    {paste, "&Paste", "Ctrl+V;Shift+Ins", "edit-paste", "Insert what the clipboard holds"},
    {selectAll, "Select &All", "Ctrl+A", "edit-select-all", "Select everything"},
    {find, "&Find", "Ctrl+F", "edit-find", "Find a text, a file or a name"},
    {findNext, "Find &Next", "F3", "go-down-search", "Find next occurrence of specified text in the current file",
     "Find Next"},
    {findPrevious, "Find Pr&evious", "Shift+F3", "go-up-search",
     "Find previous occurrence of specified text in the current file", "Find Previous"},
    {findNextSelection, "Find Next (Selection)", "Ctrl+F3", "", "Find the selected text further down",
     "Find Next (Selection)"},
    {findPreviousSelection, "Find Prev (Selection)", "Ctrl+Shift+F3", "", "Find the selected text further up",
     "Find Prev (Selection)"},
    {replace, "&Replace", "Ctrl+H", "edit-find-replace",
     "Replace specific text with different text in the current file"},
    {findInFiles, "F&ind in Files", "Ctrl+Shift+F", "system-search", "Find a text in all files of the project"},
    {nextResult, "Ne&xt Result", "F4", "", "Go to the next error or match in the output", "Next Result"},
    {goToLine, "Go to Line", "Ctrl+G", "go-jump", "Go to a line by its number"},
    {goToDefinition, "Go to Definition", "F12", "go-jump-definition", "Go to where the name is defined",
     "Go to Definition"},
    {goBack, "Go Bac&k", "Alt+Left;Ctrl+PgDown", "go-previous", "Go back to the place before the last jump"},
    {goForward, "Go Forw&ard", "Alt+Right;Ctrl+PgUp", "go-next", "Go forward to the place of the next jump"},
    {toggleBookmark, "Toggle &Bookmark", "Ctrl+F2;Ctrl+B", "bookmark-new", "Set or clear a bookmark on this line",
     "Toggle Bookmark"},
    {nextBookmark, "Next Bookmark", "F2", "", "Go to the next bookmark", "Next Bookmark"},
    {previousBookmark, "Previous Bookmark", "Shift+F2", "", "Go to the previous bookmark", "Prev Bookmark"},
    {comment, "C&omment", "Ctrl+K", "", "Turn the selected lines into comments"},
    {uncomment, "Uncommen&t", "Ctrl+Shift+K", "", "Turn the selected comments into code"},
    {autoComplete, "Auto-Complete", "Ctrl+Space;Ctrl+Q", "", "Complete the word at the caret"},
    {autoCompleteList, "Auto-Complete List", "Ctrl+Alt+T", "", "List what may stand at the caret"},
    {quickInfoTip, "Quick Info Tip", "Ctrl+T", "", "Tell what the name at the caret is"},
    {argumentTip, "Argument Tip", "Ctrl+Shift+Space", "", "Show the arguments of the call at the caret"},
    {showInBrowser, "Show in Browser", "", "", "Select the name in the project's browser"},
    {showCallTree, "Show Call Tree", "", "", "Show who calls the procedure, and what it calls"},
    {matchCase, "Match Case", "", "format-text-capitalize", "Match case"},
    {searchMode, "Search Mode", "", "", "Choose which part of a word must match"},
    {searchBeginning, "Beginning", "", "", "Match the beginning of the word"},
    {searchSubstring, "Substring", "", "", "Match part of the word"},
    {searchWholeWord, "Whole Word", "", "", "Match the whole word"},

    {filesPane, "Files", "Alt+1", "folder", "Show or hide the project's files"},
    {projectBrowserPane, "Browser - Project", "Alt+2", "code-class", "Show or hide what the project declares"},
    {fileBrowserPane, "Browser - File", "Alt+9", "code-context", "Show or hide what the active file declares"},
    {outputPane, "Output", "Alt+3", "utilities-terminal", "Show or hide the output"},
    {localsPane, "Locals", "", "code-variable", "Show or hide the local variables"},
    {watchPane, "Watch", "Alt+4", "view-visible", "Show or hide the watch list"},
    {callStackPane, "Call Stack", "Alt+5", "view-list-tree", "Show or hide the call stack"},
    {breakpointsPane, "Breakpoints", "Alt+7", "media-record", "Show or hide the list of breakpoints"},
    {bookmarksPane, "Bookmarks", "Alt+8", "bookmarks", "Show or hide the list of bookmarks"},
    {memoryPane, "Memory Dump", "", "view-grid", "Show or hide the dump of memory", "", advanced},
    {registersPane, "Registers", "", "view-list-details", "Show or hide the registers", "", advanced},
    {disassemblyPane, "Disassembly", "", "format-list-ordered", "Show or hide the instructions", "", advanced},
    {chatPane, "Chat", "", "dialog-messages", "Show or hide the assistant"},
    {projectBar, "Project Bar", "", "", "Show or hide the project bar"},
    {debugBar, "Debug Bar", "", "", "Show or hide the debug bar"},
    {searchBar, "Search Bar", "", "", "Show or hide the search bar"},
    {keyBar, "F Bar", "", "", "Show or hide the bar of function keys"},
    {statusBar, "Status Bar", "", "", "Show or hide the status bar"},
    {clearOutput, "C&lear Output", "Ctrl+L", "edit-clear-history", "Empty the output"},
    {resetLayout, "Reset Layout", "", "", "Put all panes and bars back in their first places"},

    {addNewFile, "Add &New File", "", "document-new", "Create a file and add it to the project"},
    {addExistingFile, "&Add Existing File", "", "list-add", "Add files to the project"},
    {removeFile, "&Remove File", "", "list-remove", "Remove the selected files from the project"},
    {renameFile, "Rename", "", "edit-rename", "Rename the selected file"},
    {lockFile, "&Lock File", "", "object-locked", "Protect the selected files from changes, or allow them again"},
    {fileCondition, "&Condition", "", "", "Build the selected files only under a condition"},
    {changeFileType, "Chan&ge Type", "", "", "Change the type or the encoding of the selected file"},
    {build, "Build", "F7", "run-build", "Compile what has changed, and link", "Build"},
    {rebuildAll, "Rebuild All", "", "run-build-clean", "Compile everything, and link"},
    {buildAndUpload, "Build and Upload", "", "run-build-install", "Build, and put the application on the target"},
    {rebuildAllAndUpload, "Rebuild All and Upload", "", "",
     "Compile everything, and put the application on the target"},
    {openProjectFolder, "Open Project Folder", "", "document-open-folder",
     "Show the project's folder in the file manager"},
    {projectSettings, "Project &Settings", "", "configure", "Change platform, target and definitions of the project"},
    {buildMode, "Build Mode", "", "", "Build for debugging or for release"},

    {selectTarget, "Select/Manage Target", "", "network-wired", "Find devices, and choose the one to work with"},
    {startSimulator, "Start KvOS &Simulator", "", "computer", "Start a simulated device on this computer"},
    {run, "Run", "F5", "media-playback-start", "Build, upload and run the application, or let it go on", "Run"},
    {pause, "Pause", "", "media-playback-pause", "Stop the application where it is"},
    {restart, "Restart", "Ctrl+Shift+F5", "view-refresh", "Restart the target", "Restart"},
    {stop, "Stop Build/Upload/Debug", "Shift+F5;Esc;Ctrl+Pause", "media-playback-stop",
     "End the build, the upload or the debug session", "Stop"},
    {syncDebug, "Sync Debug", "", "", "Begin a debug session without running the application"},
    {stepInto, "Step Into", "F11;F8", "debug-step-into", "Run to the next line, also into a call", "Step Into"},
    {stepOver, "Step Over", "F10", "debug-step-over", "Run to the next line of this procedure", "Step Over"},
    {stepOut, "Step Out", "Shift+F11", "debug-step-out", "Run until this procedure returns", "Step Out"},
    {stepInstruction, "Step Instruction", "Ctrl+F12", "debug-step-instruction", "Run one instruction",
     "Step Instruction", advanced},
    {runToCursor, "Run to &Cursor", "Ctrl+F10", "debug-run-cursor", "Run to the caret's line", "Run to Cursor"},
    {jumpToCursor, "&Jump to Cursor", "Ctrl+F11", "debug-execute-to-cursor",
     "Go on at the caret's line, without running what lies before it", "Jump to Cursor"},
    {toggleBreakpoint, "Toggle &Breakpoint", "F9", "media-record", "Set or clear a breakpoint on this line",
     "Toggle Breakpoint"},
    {removeAllBreakpoints, "Remove All Breakpoints", "", "", "Clear every breakpoint of the project"},
    {addMemoryBreakpoint, "Add Memory Breakpoint", "", "", "Stop when a range of memory is used", "", advanced},
    {addToWatch, "Add to &Watch List", "Shift+F9", "view-visible", "Watch a variable or an expression",
     "Add to Watch List"},
    {removeFromWatch, "Remove from Watch List", "", "view-hidden", "Remove the selected watch"},
    {dumpMemory, "Dump memory", "", "", "Show a range of the target's memory", "", advanced},

    {findUnusedItems, "Find Unused Items", "", "", "List what the project declares and never uses"},
    {resetBrowser, "Reset Browser", "", "", "Parse all files again"},
    {preferences, "VEXA Pre&ferences...", "", "preferences-other", "Change how VEXA looks and behaves"},
    {closeAll, "Close A&ll", "", "", "Close all files"},
    {closeAllButThis, "Close &All But This", "Ctrl+Shift+W", "", "Close all other files"},
    {showFileExtension, "Show File Extension", "", "", "Show the extensions of files in their tabs"},
    {manual, "&Manual", "", "help-contents", "Open the manual"},
    {contextHelp, "C&ontext-Sensitive Help", "F1", "help-whatsthis", "Open the manual at the word or the pane in use",
     "Context Help"},
    {onlineSupport, "On&line Support", "", "", "Open the support page"},
    {whatsNew, "What's New", "", "", "Show what this release offers"},
    {checkForUpdates, "Check for &Updates...", "", "", "Ask whether there is a newer version"},
    {about, "&About VEXA...", "", "help-about", "Show the version of VEXA"},
    {refreshOnlineContent, "Refresh Online Content", "Ctrl+Shift+F1", "", "", "Refresh Online Content", advanced},

    {clearHighlighting, "Clear Highlighting", "", "", "Show no value as changed"},
    {goToBreakpoint, "Go to Breakpoint", "", "", "Show the breakpoint's line"},
    {removeBreakpoint, "Remove", "", "", "Clear the selected breakpoint"},
    {goToCallTreeItem, "Go to Definition", "", "", "Go to where the selected item is defined"},
    {jumpToLocation, "Jump To Location", "", "", "Show the line that this message is about"},
    {stickToBottom, "Stick to bottom", "", "", "Follow the end of the output"},
    {showShortPath, "Show Short Path", "", "", "Shorten the paths of the project and the library"},
    {goToBookmark, "Go to Bookmark", "", "", "Show the bookmark's line"},
    {removeBookmark, "Remove", "", "", "Clear the selected bookmark"},
    {removeAllBookmarks, "Remove All", "", "", "Clear every bookmark of the project"},
    {goToFileItem, "Go to Definition", "", "", "Go to where the selected item is defined"},
    {watchFileItem, "Add to Watch", "", "", "Watch the selected item"},
    {fileItemsInOrder, "Natural Order", "", "", "List the items as they stand in the file"},
    {fileItemsByName, "Sort by Name", "", "", "List the items by their names"},
    {fileItemsReversed, "Descending/Reverse Order", "", "", "List the items the other way round"},
    {openWithEditor, "Open with editor", "", "", "Open the picture in the desktop's program"},
    {goToProjectItem, "Go to Definition", "", "", "Go to where the selected item is defined"},
    {watchProjectItem, "Add to Watch", "", "", "Watch the selected item"},
    {projectItemsByName, "Sort by Name", "", "", "List the items by their names"},
    {projectItemsByFile, "Sort by File Name", "", "", "List the items by their files"},
    {projectItemsByMemory, "Sort by Memory Usage", "", "", "List the items by the memory that they take"},
    {projectItemsReversed, "Descending/Reverse Order", "", "", "List the items the other way round"},
    {displayFileNames, "Display File Names", "", "", "Show each item's file"},
    {displayMemoryUsage, "Display Memory Usage", "", "", "Show the memory that each item takes"},
    {clearMessages, "Clear Messages", "", "", "Empty the chat"},
};
static_assert(std::size(table) + 1 == size_t(Command::afterLast), "A command has no row here, or two.");

}

std::span<const CommandInfo> allCommands() { return table; }

const CommandInfo& infoOf(Command command) { return *std::ranges::find(table, command, &CommandInfo::command); }

// One group of entries on each line.
// clang-format off
const Menu& mainMenu() {
    static const Menu menu{
        {"&File", {newProject, openProject, closeProject, {},
                   save, saveAll, closeFile, {},
                   pageSetup, printSetup, print, {},
                   MenuEntry::recentProjects, {},
                   Command::exit}},
        {"&Edit", {undo, redo, {},
                   cut, copy, paste, selectAll, {},
                   find, findNext, findPrevious, replace, findInFiles, nextResult, {},
                   goToLine, goToDefinition, goBack, goForward, {},
                   toggleBookmark, nextBookmark, previousBookmark, {},
                   comment, uncomment, {},
                   autoComplete, autoCompleteList, quickInfoTip, argumentTip}},
        {"&View", {filesPane, projectBrowserPane, fileBrowserPane, outputPane, localsPane, watchPane, callStackPane,
                   breakpointsPane, bookmarksPane, memoryPane, registersPane, disassemblyPane, chatPane, {},
                   projectBar, debugBar, searchBar, keyBar, statusBar, {},
                   clearOutput, resetLayout}},
        {"&Project", {addNewFile, addExistingFile, removeFile, renameFile, lockFile, fileCondition, changeFileType, {},
                      build, rebuildAll, buildAndUpload, rebuildAllAndUpload, {},
                      openProjectFolder, projectSettings}},
        {"&Debug", {selectTarget, startSimulator, {},
                    run, Command::pause, restart, stop, syncDebug, {},
                    stepInto, stepOver, stepOut, stepInstruction, runToCursor, jumpToCursor, {},
                    toggleBreakpoint, removeAllBreakpoints, addMemoryBreakpoint, {},
                    addToWatch, removeFromWatch, dumpMemory}},
        {"&Tools", {findUnusedItems, resetBrowser, {},
                    preferences}},
        {"&Window", {closeAll, closeAllButThis, {},
                     showFileExtension, {},
                     MenuEntry::openDocuments}},
        {"&Help", {manual, contextHelp, onlineSupport, {},
                   whatsNew, checkForUpdates, {},
                   about}},
    };
    return menu;
}

const Menu& editorMenu(bool isDebugging) {
    static const Menu editing{
        goToDefinition, showInBrowser, showCallTree, {},
        find, findInFiles, goToLine, {},
        comment, uncomment, toggleBookmark, {},
        addToWatch, toggleBreakpoint, runToCursor, {},
        {"More...", {goBack, goForward, {},
                     undo, redo, {},
                     cut, copy, paste, selectAll}},
    };
    static const Menu debugging = [] {
        Menu menu{run, Command::pause, stepInto, stepOver, stepOut, jumpToCursor, {}};
        menu.insert(menu.end(), editing.begin(), editing.end());
        return menu;
    }();
    return isDebugging ? debugging : editing;
}
// clang-format on

const Menu& barsMenu() {
    static const Menu menu{projectBar, debugBar, searchBar, keyBar, statusBar};
    return menu;
}

const Menu& documentTabMenu() {
    static const Menu menu{save, saveAll, closeFile, closeAllButThis, showFileExtension};
    return menu;
}

}
