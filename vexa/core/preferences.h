#pragma once
// The settings that the whole IDE goes by. Those of single panes lie with them.

#include "interfaces/modra.h"
#include "vexa/core/languages.h"
#include "vexa/core/page_setup.h"
#include "vexa/core/platform_paths.h"
#include "vexa/core/settings_helper.h"
#include "vexa/core/start_options.h"

namespace vexa {

struct CodeAssistSettings {
    enum Delimiters { always, never, smart };

    bool QuickInfo = true, ArgumentHint = true, AutoComplete = true, AutoCompleteOverwrite = true, Snippets = true;
    Delimiters ProcedureDelimiters = smart;

    void exchange(CSettingsHelper preferences);
};

struct CEditorFontSettings {
    std::string EditorFont = "Consolas";
    int EditorFontSize = 10;           // points
    int ExcludedCodeTransparency = 80; // per cent

    void exchange(CSettingsHelper& preferences);
};

// The search bar's, which the editor's marks follow.
struct SearchOptions {
    enum Mode { beginning, substring, wholeWord };
    Mode mode = substring;
    bool matchCase = false;
    int UstResultMinWidth = 50; // per cent of the screen
};

struct Preferences {
    explicit Preferences(const StartOptions& options);
    void Load(); // also notes this version as the last one that ran
    void Save();

    CodeAssistSettings& codeAssist(EKvLang language) { return codeAssist_[codeLanguageOf(language)]; }

    const bool isAdvanced;
    const std::string defaultProjectsPath, defaultPlatformsPath;
    uint32_t storedVersion = 0; // that ran before

    std::string ProjectsPath;
    CPlatformPaths platforms;
    bool ShowFindMessage = true;
    bool UsePlatformsFromCurrentProject = true;
    LONG WatchValueFormat = EKvFormat_Hex | EKvFormat_Dec;
    bool CanClearOutput = true;
    bool ShowCompilerWarnings = true;
    bool FileExtensionInTab = false;
    bool CanUseDebugTraceFile = false;
    std::string DebugTraceFilePath;
    bool ReopenLastProject = true;
    bool TrackExternalChanges = true;
    bool CornerButtons = true;
    bool pcmtrace = false, pcmtracepolling = false;
    CEditorFontSettings font;
    SearchOptions search;
    PageSetup pageSetup;

private:
    void exchange(CSettingsHelper preferences);

    std::string startPlatformsPath_; // what the command line named, until the user's own choice; else the default
    CodeAssistSettings codeAssist_[2];
};

// "VersionFile", "DownloadPage", "SupportPage" and the like; empty unless the user has set it.
std::string webSetting(std::string_view name);

}
