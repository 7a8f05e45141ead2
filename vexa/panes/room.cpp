#include "vexa/panes/room.h"

#include "vexa/panes/bookmarks/bookmark_view.h"
#include "vexa/panes/browsers/browser_pages.h"
#include "vexa/panes/browsers/file_browser.h"
#include "vexa/panes/browsers/project_browser.h"
#include "vexa/panes/files/file_view.h"
#include "vexa/panes/hex/binary_document.h"
#include "vexa/panes/output/output_pages.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/panes/page_setup/page_setup_dialog.h"
#include "vexa/panes/searching/find_in_files.h"
#include "vexa/panes/searching/unused_items.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

void installPanes(CVEXAApp& application) {
    CMainFrame& frame = application.frame();
    frame.pane(Command::outputPane).setContent(new COutput);
    frame.pane(Command::filesPane).setContent(new CFileView);
    frame.pane(Command::projectBrowserPane).setContent(new CBrowserView);
    frame.pane(Command::fileBrowserPane).setContent(new CActiveBrowserView);
    frame.pane(Command::bookmarksPane).setContent(new CBookmarkView);
    addOutputPages(application.preferencePages);
    addBrowserPages(application.preferencePages);

    application.documents.GetTemplateByKind("binary").createDocument = [](IPlixItem& item) {
        return std::make_unique<CBinaryDoc>(item);
    };

    CommandRouter& commands = application.commands;
    commands.on(Command::findInFiles, CFindInFilesDlg::RunFindInFilesDialog).byState();
    commands.on(Command::findUnusedItems, CFindUnusedItemsDlg::DoModal).enabledIf([] { return app().project; });
    commands.on(Command::pageSetup, runPageSetup);
}

}
