#include "vexa/project/room.h"

#include "vexa/project/document/project_template.h"
#include "vexa/shell/application.h"

namespace vexa {

void installProject(CVEXAApp& application) { application.projects = &application.one<CProjectDocTemplate>(); }

}
