#include "vexa/panes/room.h"

#include "vexa/panes/hex/binary_document.h"
#include "vexa/panes/page_setup/page_setup_dialog.h"
#include "vexa/shell/application.h"

namespace vexa {

void installPanes(CVEXAApp& application) {
    application.documents.GetTemplateByKind("binary").createDocument = [](IPlixItem& item) {
        return std::make_unique<CBinaryDoc>(item);
    };
    application.commands.on(Command::pageSetup, runPageSetup);
}

}
