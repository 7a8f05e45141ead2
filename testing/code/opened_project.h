#pragma once
// A project in the code browser, set up as the IDE does it.

#include "interfaces/plix.h"
#include "system/text.h"
#include "testing/code/browsed_project.h"

// It makes the project's folder the current one, too. The platform's header, then the sources and headers in their
// order. A test may open tests/many_files, a program of both languages whose files have names in common, or a copy of
// it: openProject(*this, copy.file())
inline std::vector<Ref<IKvBrowserFile>> openProject(BrowsedProject& browsed, const std::string& path) {
    const auto project = com::create<IPlixFile>(u"plix.plixfile");
    com::check(project->put_PlatformDirectory(Bstr(sourcePath("platforms"))));
    com::check(project->Load(Bstr(path)));

    files::changeFolder(com::get(*project, &IPlixFile::get_ProjectDirectory));
    browsed.browser->Reset();
    const LONG library = com::get(*project, &IPlixFile::get_SrcLibVersionNumber);
    browsed.browser->put_ProjectDefines(
        Bstr(text::format("%s /dSRC_LIB_VER=%d", com::get(*project, &IPlixFile::get_Defines), library)));
    browsed.includeFolders()->Add(Bstr(com::get(*project, &IPlixFile::get_SrcLibDirectory)));
    browsed.includeFolders()->Add(Bstr(com::get(*project, &IPlixFile::get_ProjectDirectory)));
    browsed.usePlatform();

    const std::map<std::string, EKvLang> languages{{"basic", EKvLang_Basic}, {"header", EKvLang_Basic},
                                                   {"c", EKvLang_C},         {"cheader", EKvLang_C},
                                                   {"html", EKvLang_Html},   {"htmlc", EKvLang_HtmlC}};
    std::vector<Ref<IKvBrowserFile>> files{browsed.add(sourcePath("platforms/simulator/simulator.kph"))};
    for (LONG index = 0; index < com::get(*project, &IPlixFile::get_ItemCount); ++index) {
        const Ref<IPlixItem> item = com::get(*project, &IPlixFile::get_Item, index);
        const auto language = languages.find(com::get(*item, &IPlixItem::get_Type));
        if (language == languages.end()) continue;
        browsed.browser->AddFile(language->second, Bstr(com::get(*item, &IPlixItem::get_FullPath)), 0,
                                 files.emplace_back().put());
    }
    return files;
}
