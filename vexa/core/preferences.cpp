#include "vexa/core/preferences.h"

#include "common/tools/projects_folder.h"
#include "vexa/core/version.h"

#include <climits>

namespace vexa {

void CodeAssistSettings::exchange(CSettingsHelper preferences) {
    preferences("AutoComplete", AutoComplete);
    preferences("AutoCompleteOverwrite", AutoCompleteOverwrite);
    preferences("QuickInfo", QuickInfo);
    preferences("ArgumentHint", ArgumentHint);
    preferences("Snippets", Snippets);
    preferences("ProcedureDelimiters", ProcedureDelimiters);
}

void CEditorFontSettings::exchange(CSettingsHelper& preferences) {
    preferences("EditorFont", EditorFont);
    preferences("EditorFontSize", EditorFontSize, 2, 500);
    preferences("ExcludedCodeTransparency", ExcludedCodeTransparency, 0, INT_MAX);
}

Preferences::Preferences(const StartOptions& options)
    : isAdvanced(options.isAdvanced), defaultProjectsPath(defaultProjectsFolder()),
      defaultPlatformsPath(CPlatformPaths::asFolder(files::programFolder() + "../platforms")),
      ProjectsPath(defaultProjectsPath),
      startPlatformsPath_(options.platformsFolder.empty() ? defaultPlatformsPath
                                                          : CPlatformPaths::asFolder(options.platformsFolder)) {
    platforms.SetConfigured(startPlatformsPath_);
    platforms.ResetCurrent();
}

void Preferences::Load() {
    settings::Key root = settingsKey();
    storedVersion = uint32_t(root.number("ver").value_or(0));
    if (storedVersion != ownVersion)
        storeSettings([&] {
            root.set("ver", int32_t(ownVersion));
            root.set("version", ownVersionText);
        });
    exchange(CSettingsHelper(CSettingsHelper::load));
    platforms.ResetCurrent();
    if (storedVersion <= packVersion({5, 2, 11}) && font.EditorFont == "Courier") font.EditorFont = "Consolas";
}

void Preferences::Save() { exchange(CSettingsHelper(CSettingsHelper::saveChanges)); }

void Preferences::exchange(CSettingsHelper preferences) {
    font.exchange(preferences);
    preferences("ProjectsPath", ProjectsPath);

    // Stored only while it is the user's own choice, so that the default moves with the program.
    std::string platformsPath = platforms.GetConfigured();
    if (platformsPath == startPlatformsPath_ || platformsPath == defaultPlatformsPath) platformsPath.clear();
    preferences.orNone("PlatformsPath", platformsPath);
    if (!platformsPath.empty()) {
        platforms.SetConfigured(platformsPath);
        startPlatformsPath_ = defaultPlatformsPath;
    }

    preferences("ShowFindMessage", ShowFindMessage);
    preferences("UsePlatformsFromCurrentProject", UsePlatformsFromCurrentProject);
    preferences("WatchValueFormat", WatchValueFormat);
    preferences("CanClearOutput", CanClearOutput);
    preferences("ShowCompilerWarnings", ShowCompilerWarnings);
    preferences("FileExtensionInTab", FileExtensionInTab);
    codeAssist(EKvLang_Basic).exchange(preferences.subSection("CodeAssist/Kavor Basic"));
    codeAssist(EKvLang_C).exchange(preferences.subSection("CodeAssist/Kavor C"));
    preferences("CanUseDebugTraceFile", CanUseDebugTraceFile);
    preferences("DebugTraceFilePath", DebugTraceFilePath);
    preferences("ReopenLastProject", ReopenLastProject);
    preferences("TrackExternalChanges", TrackExternalChanges);
    preferences("CornerButtons", CornerButtons);
    preferences("UstResultMinWidth", search.UstResultMinWidth, 10, 90);
    if (isAdvanced) {
        preferences("pcmtrace", pcmtrace);
        preferences("pcmtracepolling", pcmtracepolling);
    }
    pageSetup.exchange(preferences.section("PageSetup"));
}

std::string webSetting(std::string_view name) { return settingsKey("Web").text(name).value_or(""); }

}
