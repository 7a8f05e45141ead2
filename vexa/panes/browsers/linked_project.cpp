#include "vexa/panes/browsers/linked_project.h"

#include "common/model/lists.h"
#include "vexa/shell/application.h"

namespace vexa {

bool isParseDue() {
    return app().project && std::ranges::any_of(app().project->items(), [](const Ref<IPlixItem>& item) {
               const Ref<IKvBrowserFile> file = browserFileOf(*item);
               return file && !com::get(*file, &IKvBrowserFile::get_IsModuleReady);
           });
}

Ref<IKvSuperModule> linkedProject() {
    bool isOpen = app().project;
    Listening meanwhile;
    app().projectEvents.closing.listen(meanwhile, [&] { isOpen = false; });
    const Ref<IKvSuperModule> linked = com::get(*app().browser, &IKvBrowser::get_SuperModule);
    return isOpen ? linked : nullptr;
}

std::vector<Ref<IKvSrcItem>> globalItemsOf(IKvSuperModule& project) {
    return itemsOf(com::get(project, &IKvSuperModule::get_GlobalItemList));
}

}
