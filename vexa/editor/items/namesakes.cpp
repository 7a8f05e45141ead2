#include "vexa/editor/items/namesakes.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/text.h"

namespace vexa {

bool isStatic(IKvSrcItem& item) {
    if (const auto variable = Ref(&item).as<IKvVariable>()) return com::get(*variable, &IKvVariable::get_IsStatic);
    const auto procedure = Ref(&item).as<IKvFunction>();
    return procedure && com::get(*procedure, &IKvFunction::get_IsStatic);
}

static std::optional<SourcePlace> beginningOf(const Ref<IKvScope>& scope) {
    const Ref<IKvSrcAnchor> begin = scope ? com::get(*scope, &IKvScope::get_Begin) : nullptr;
    const Ref<IKvSrcPos> position = begin ? com::get(*begin, &IKvSrcAnchor::get_SrcPos) : nullptr;
    return position ? std::optional(placeOf(*position)) : std::nullopt;
}

std::optional<SourcePlace> bodyOf(IKvFunction& procedure) {
    return beginningOf(com::get(procedure, &IKvFunction::get_Scope));
}

Ref<IKvFunction> builtProcedure(IKvModule& built, IKvSrcItem& parsed) {
    const std::string name = nameOf(parsed);
    const auto place = isStatic(parsed) ? primaryPlaceOf(parsed) : std::nullopt;
    const auto isMeant = [&](IKvFunction& procedure) {
        if (!place || !isStatic(procedure)) return !place && !isStatic(procedure);
        const auto body = bodyOf(procedure);
        return body && text::sameName(body->path, place->path);
    };
    const Ref<IKvFunctionMgr> procedures = com::get(built, &IKvModule::get_FunctionMgr);
    const Ref<IKvFunction> latest = com::call(*procedures, &IKvFunctionMgr::FindFunctionByNameNoCase, Bstr(name));
    if (!latest || isMeant(*latest)) return latest;
    for (const Ref<IKvFunction>& procedure : itemsOf(com::get(*procedures, &IKvFunctionMgr::get_FunctionList)))
        if (text::sameName(nameOf(*procedure), name) && isMeant(*procedure)) return procedure;
    return nullptr;
}

// Any code of the file says whose private variables are meant.
Ref<IKvVariable> builtGlobal(IKvModule& built, IKvSrcItem& parsed) try {
    ULONG_PTR address = KV_NONE;
    if (const auto place = isStatic(parsed) ? primaryPlaceOf(parsed) : std::nullopt) {
        const auto line = com::call(*com::get(built, &IKvModule::get_LineInfoMgr),
                                    &IKvLineInfoMgr::FindLineInfoBySrcPos, Bstr(place->path), 0, 0);
        if (line) address = com::get(*line, &IKvLineInfo::get_Address);
    }
    const Ref<IKvDecl> decl = com::call(*com::get(built, &IKvModule::get_DeclMgr), &IKvDeclMgr::FindDeclByAddress,
                                        Bstr(nameOf(parsed)), address, variantBool(isStatic(parsed)));
    return decl ? com::get(*decl, &IKvDecl::get_SrcItem).as<IKvVariable>() : nullptr;
} catch (const com::ComError&) { // several files have one, but not this one
    return nullptr;
}

Ref<IKvFunction> parsedProcedure(IKvFunction& built) {
    return FindCodeItem(nameOf(built), isStatic(built) ? bodyOf(built) : std::nullopt).as<IKvFunction>();
}

// Each block of the procedure may have one of that name.
Ref<IKvSrcItem> parsedLocal(IKvVariable& built) {
    const Ref<IKvScope> block = com::get(built, &IKvVariable::get_Scope);
    const Ref<IKvFunction> procedure = block ? com::get(*block, &IKvScope::get_Function) : nullptr;
    const Ref<IKvFunction> parsed = procedure ? parsedProcedure(*procedure) : nullptr;
    if (!parsed) return nullptr;
    const std::string name = nameOf(built);
    const auto place = beginningOf(block);
    Ref<IKvSrcItem> first;
    for (const Ref<IKvVariable>& local : itemsOf(com::get(*parsed, &IKvFunction::get_LocalList))) {
        if (!text::sameName(nameOf(*local), name)) continue;
        const auto candidate = beginningOf(com::get(*local, &IKvVariable::get_Scope));
        if (place && candidate && candidate->line == place->line) return local;
        if (!first) first = local;
    }
    const auto heading = first ? std::nullopt : primaryPlaceOf(*parsed);
    return heading ? FindCodeItem(name, heading) : first;
}

}
