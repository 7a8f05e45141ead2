#include "vexa/project/room.h"

#include "vexa/project/commands/commands.h"
#include "vexa/project/document/project_template.h"
#include "vexa/shell/application.h"

namespace vexa {

void installProject(CVEXAApp& application) {
    application.projects = &application.one<CProjectDocTemplate>();
    addProjectCommands(application.commands);
    addFileCommands(application.commands);
}

}
