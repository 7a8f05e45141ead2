#include "vexa/panes/room.h"

#include "vexa/panes/hex/binary_document.h"
#include "vexa/panes/output/output_pages.h"
#include "vexa/panes/output/output_window.h"
#include "vexa/panes/page_setup/page_setup_dialog.h"
#include "vexa/panes/searching/find_in_files.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

void installPanes(CVEXAApp& application) {
    CMainFrame& frame = application.frame();
    frame.pane(Command::outputPane).setContent(new COutput);
    addOutputPages(application.preferencePages);
    application.commands.on(Command::findInFiles, CFindInFilesDlg::RunFindInFilesDialog).byState();

    application.documents.GetTemplateByKind("binary").createDocument = [](IPlixItem& item) {
        return std::make_unique<CBinaryDoc>(item);
    };
    application.commands.on(Command::pageSetup, runPageSetup);
}

}
