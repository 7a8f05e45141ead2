#pragma once
// The one table of commands, and the menus. Whatever shows a command takes its text, keys and icon from here.

#include <span>
#include <vector>

namespace vexa {

enum class Command {
    none,

    newProject,
    openProject,
    closeProject,
    save,
    saveAll,
    closeFile,
    pageSetup,
    printSetup,
    print,
    exit,

    undo,
    redo,
    cut,
    copy,
    paste,
    selectAll,
    find,
    findNext,
    findPrevious,
    findNextSelection,
    findPreviousSelection,
    replace,
    findInFiles,
    nextResult,
    goToLine,
    goToDefinition,
    goBack,
    goForward,
    toggleBookmark,
    nextBookmark,
    previousBookmark,
    comment,
    uncomment,
    autoComplete,
    autoCompleteList,
    quickInfoTip,
    argumentTip,
    showInBrowser,
    showCallTree,
    matchCase,
    searchMode,
    searchBeginning,
    searchSubstring,
    searchWholeWord,

    filesPane,
    projectBrowserPane,
    fileBrowserPane,
    outputPane,
    localsPane,
    watchPane,
    callStackPane,
    breakpointsPane,
    bookmarksPane,
    memoryPane,
    registersPane,
    disassemblyPane,
    chatPane,
    projectBar,
    debugBar,
    searchBar,
    keyBar,
    statusBar,
    clearOutput,
    resetLayout,

    addNewFile,
    addExistingFile,
    removeFile,
    renameFile,
    lockFile,
    fileCondition,
    changeFileType,
    build,
    rebuildAll,
    buildAndUpload,
    rebuildAllAndUpload,
    openProjectFolder,
    projectSettings,
    buildMode,

    selectTarget,
    startSimulator,
    run,
    pause,
    restart,
    stop,
    syncDebug,
    stepInto,
    stepOver,
    stepOut,
    stepInstruction,
    runToCursor,
    jumpToCursor,
    toggleBreakpoint,
    removeAllBreakpoints,
    addMemoryBreakpoint,
    addToWatch,
    removeFromWatch,
    dumpMemory,

    findUnusedItems,
    resetBrowser,
    preferences,
    closeAll,
    closeAllButThis,
    showFileExtension,
    manual,
    contextHelp,
    onlineSupport,
    whatsNew,
    checkForUpdates,
    about,
    refreshOnlineContent,

    clearHighlighting,
    goToBreakpoint,
    removeBreakpoint,
    goToCallTreeItem,
    jumpToLocation,
    stickToBottom,
    showShortPath,
    goToBookmark,
    removeBookmark,
    removeAllBookmarks,
    goToFileItem,
    watchFileItem,
    fileItemsInOrder,
    fileItemsByName,
    fileItemsReversed,
    openWithEditor,
    goToProjectItem,
    watchProjectItem,
    projectItemsByName,
    projectItemsByFile,
    projectItemsByMemory,
    projectItemsReversed,
    displayFileNames,
    displayMemoryUsage,
    clearMessages,

    afterLast
};

struct CommandInfo {
    Command command;
    const char* text;
    const char* keys; // "F11;F8"
    const char* icon; // its name in the theme
    const char* hint; // for the status bar
    const char* keyBarName = "";
    bool isAdvanced = false; // exists in advanced mode only
};
std::span<const CommandInfo> allCommands();
const CommandInfo& infoOf(Command command);

// A command, perhaps under a text of its own; a submenu; or, empty, a separator.
struct MenuEntry {
    enum Filling { none, recentProjects, openDocuments };

    MenuEntry() = default;
    MenuEntry(Command command, const char* text = nullptr) : command(command), text(text) {}
    MenuEntry(const char* text, std::vector<MenuEntry> entries) : text(text), entries(std::move(entries)) {}
    MenuEntry(Filling filling) : filling(filling) {}

    Command command = Command::none;
    const char* text = nullptr;
    std::vector<MenuEntry> entries;
    Filling filling = none; // stands for entries that change
};
using Menu = std::vector<MenuEntry>;

const Menu& mainMenu();
const Menu& barsMenu();
const Menu& documentTabMenu();
const Menu& editorMenu(bool isDebugging);

}
