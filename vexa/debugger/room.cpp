#include "vexa/debugger/room.h"

#include "vexa/debugger/machine/breakpoint_view.h"
#include "vexa/debugger/machine/call_stack_view.h"
#include "vexa/debugger/machine/disassembly_view.h"
#include "vexa/debugger/machine/memory_view.h"
#include "vexa/debugger/machine/range_dialogs.h"
#include "vexa/debugger/machine/register_view.h"
#include "vexa/debugger/values/format_page.h"
#include "vexa/debugger/variables/locals_view.h"
#include "vexa/debugger/variables/watch_view.h"
#include "vexa/shell/application.h"
#include "vexa/shell/frame/main_frame.h"

namespace vexa {

void installDebugger(CVEXAApp& application) {
    const CMainFrame& frame = application.frame();
    frame.pane(Command::watchPane).setContent(new CWatchView);
    frame.pane(Command::localsPane).setContent(new CLocalsView);
    frame.pane(Command::breakpointsPane).setContent(new CBreakpointView);
    frame.pane(Command::callStackPane).setContent(new CCallStackView);
    frame.pane(Command::disassemblyPane).setContent(new CDisassemblyView);
    frame.pane(Command::memoryPane).setContent(new CMemoryView);
    frame.pane(Command::registersPane).setContent(new CRegisterView);
    application.commands.on(Command::addMemoryBreakpoint, askForMemoryBreakpoint).byState();
    application.preferencePages[PreferencesPage::watch] = [] { return new CPreferencesPageWatch; };
}

}
