#include "vexa/panes/browsers/file_items.h"

#include "common/model/lists.h"
#include "system/path.h"
#include "system/text.h"
#include "vexa/core/settings_helper.h"

namespace vexa {

void FileItemOrder::exchange(CSettingsHelper& preferences) {
    preferences("ActiveBrowserViewSortMode", mode);
    preferences("ActiveBrowserViewSortDescending", isDescending);
}

bool FileItemOrder::CompareRecords(const FileItem& first, const FileItem& second) const {
    const FileItem& lesser = isDescending ? second : first;
    const FileItem& greater = isDescending ? first : second;
    if (mode == byName) return text::compareNames(lesser.displayName, greater.displayName) < 0;
    return std::tie(lesser.place.line, lesser.place.column) < std::tie(greater.place.line, greater.place.column);
}

std::vector<FileItem> itemsOfFile(IKvModule& module) {
    std::vector<FileItem> found;
    const std::string path = com::get(module, &IKvModule::get_FilePath);
    const auto AddItemRecords = [&](IKvSrcItem& item) {
        if (isNameless(item)) return;
        const bool isType = KindOf(item) == EKvSrcItem_Type;
        bool isListed = isType && com::get(item, &IKvSrcItem::get_Definition);
        for (const Ref<IKvDecl>& declaration : itemsOf(com::get(item, &IKvSrcItem::get_DeclList))) {
            const auto place = placeOf(declaration.get());
            if (!place || !text::sameName(place->path, path)) continue;
            const bool isDefinition = com::get(*declaration, &IKvDecl::get_Kind) == EKvDecl_Definition;
            if (isType && !isDefinition && std::exchange(isListed, true)) continue; // each "struct box" declares it
            const std::string name = nameOf(item);
            found.push_back({isDefinition ? name : name + " (decl)", name, *place, KindOf(item), imageOf(item)});
        }
    };
    const auto listOf = [&](auto manager, auto list) { return itemsOf(com::get(*com::get(module, manager), list)); };

    for (const Ref<IKvFunction>& procedure : listOf(&IKvModule::get_FunctionMgr, &IKvFunctionMgr::get_FunctionList))
        AddItemRecords(*procedure);
    for (const Ref<IKvVariable>& variable : listOf(&IKvModule::get_VariableMgr, &IKvVariableMgr::get_VariableList))
        if (com::get(*variable, &IKvVariable::get_VariableKind) == EKvVariable_Global) AddItemRecords(*variable);
    for (const Ref<IKvConstItem>& constant : listOf(&IKvModule::get_ConstMgr, &IKvConstMgr::get_ConstItemList))
        AddItemRecords(*constant);
    for (const Ref<IKvSrcItem>& type : listOf(&IKvModule::get_TypeMgr, &IKvTypeMgr::get_TypeItemList))
        AddItemRecords(*type);
    return found;
}

}
