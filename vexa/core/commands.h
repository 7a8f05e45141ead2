#pragma once
// The one table of commands, and the menus. Whatever shows a command takes its text, keys and icon from here.

#include <span>
#include <vector>

namespace vexa {

enum class Command {
    none = 0,

    newProject = 32833,
    openProject = 32832,
    closeProject = 32776,
    save = 57603,
    saveAll = 32814,
    closeFile = 57602,
    pageSetup = 57605,
    printSetup = 57606,
    print = 57607,
    exit = 57665,

    undo = 57643,
    redo = 57644,
    cut = 57635,
    copy = 57634,
    paste = 57637,
    selectAll = 33506,
    find = 57636,
    findNext = 33504,
    findPrevious = 33505,
    findNextSelection = 33077,
    findPreviousSelection = 33079,
    replace = 57641,
    findInFiles = 33502,
    nextResult = 33042,
    goToLine = 33511,
    goToDefinition = 32922,
    goBack = 33018,
    goForward = 33017,
    toggleBookmark = 33294,
    nextBookmark = 33295,
    previousBookmark = 33296,
    comment = 33513,
    uncomment = 33514,
    autoComplete = 33507,
    autoCompleteList = 33509,
    quickInfoTip = 33508,
    argumentTip = 33510,
    showInBrowser = 33227,
    showCallTree = 33291,
    matchCase = 33038,
    searchMode = 33120,
    searchBeginning = 33124,
    searchSubstring = 33125,
    searchWholeWord = 33127,

    filesPane = 32937,
    projectBrowserPane = 32938,
    fileBrowserPane = 33249,
    outputPane = 32787,
    localsPane = 33269,
    watchPane = 32823,
    callStackPane = 32830,
    breakpointsPane = 33184,
    bookmarksPane = 33233,
    memoryPane = 32843,
    registersPane = 32822,
    disassemblyPane = 32793,
    chatPane = 33256,
    projectBar = 32948,
    debugBar = 32838,
    searchBar = 32983,
    keyBar = 33072,
    statusBar = 59393,
    clearOutput = 32870,
    resetLayout = 33224,

    addNewFile = 32914,
    addExistingFile = 32915,
    removeFile = 32864,
    renameFile = 32867,
    lockFile = 32920,
    fileCondition = 32921,
    changeFileType = 32931,
    build = 32780,
    rebuildAll = 32781,
    buildAndUpload = 32859,
    rebuildAllAndUpload = 32861,
    openProjectFolder = 33229,
    projectSettings = 32778,
    buildMode = 33159,

    selectTarget = 32901,
    startSimulator = 33288,
    run = 32796,
    pause = 32799,
    restart = 32801,
    stop = 32869,
    syncDebug = 32858,
    stepInto = 32797,
    stepOver = 32798,
    stepOut = 32825,
    stepInstruction = 32854,
    runToCursor = 32824,
    jumpToCursor = 32876,
    toggleBreakpoint = 32820,
    removeAllBreakpoints = 32878,
    addMemoryBreakpoint = 32848,
    addToWatch = 32821,
    removeFromWatch = 32840,
    dumpMemory = 32844,

    findUnusedItems = 33182,
    resetBrowser = 33129,
    preferences = 32790,
    closeAll = 57655,
    closeAllButThis = 33174,
    showFileExtension = 33258,
    manual = 57667,
    contextHelp = 57670,
    onlineSupport = 32896,
    whatsNew = 33260,
    checkForUpdates = 33063,
    about = 57664,
    refreshOnlineContent = 33207,

    clearHighlighting = 33261,
    goToBreakpoint = 33191,
    removeBreakpoint = 33192,
    goToCallTreeItem = 33066,
    jumpToLocation = 33024,
    stickToBottom = 33025,
    showShortPath = 32934,
    goToBookmark = 33238,
    removeBookmark = 33239,
    removeAllBookmarks = 33240,
    goToFileItem = 33247,
    watchFileItem = 33263,
    fileItemsInOrder = 33242,
    fileItemsByName = 33243,
    fileItemsReversed = 33253,
    openWithEditor = 33266,
    goToProjectItem = 33041,
    watchProjectItem = 32907,
    projectItemsByName = 33147,
    projectItemsByFile = 33148,
    projectItemsByMemory = 33149,
    projectItemsReversed = 33150,
    displayFileNames = 33141,
    displayMemoryUsage = 33142,
    clearMessages = 33268,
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
