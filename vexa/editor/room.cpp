#include "vexa/editor/room.h"

#include "vexa/editor/dialogs/assistance_pages.h"
#include "vexa/editor/dialogs/editor_pages.h"
#include "vexa/editor/views/documents.h"
#include "vexa/editor/views/printing.h"
#include "vexa/shell/application.h"

namespace vexa {

void installEditor(CVEXAApp& application) {
    installTextDocuments(application);
    installEditorPages(application);
    installAssistancePages(application);
    application.commands.on(Command::printSetup, showPrintSetup);
}

}
