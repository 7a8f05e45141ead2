#include "vexa/panes/trees/project_captions.h"

#include "common/look/qt_text.h"
#include "system/properties.h"
#include "vexa/project/platforms/library_sets.h"
#include "vexa/shell/application.h"

namespace vexa {

QString projectCaption() {
    const std::string name = com::get(app().project->file(), &IPlixFile::get_ProjectName);
    return toQt(text::format("%s (%s)", name, app().project->platformVersion()));
}

QString librariesCaption() {
    const auto version = ParseVersionDigits(com::get(app().project->file(), &IPlixFile::get_SrcLibVersion));
    return version ? toQt(text::format("Libraries (%s)", FormatVersion(*version))) : "Libraries";
}

}
