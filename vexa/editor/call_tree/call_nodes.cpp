#include "vexa/editor/call_tree/call_nodes.h"

#include "common/model/lists.h"
#include "system/calls.h"
#include "system/path.h"
#include "system/text.h"
#include "vexa/editor/items/namesakes.h"

namespace vexa {

namespace {

using Below = CallNode::Below;
constexpr const char* unusedNote = "This item is not used anywhere";

EKvVariable variableKindOf(IKvVariable& variable) { return com::get(variable, &IKvVariable::get_VariableKind); }

std::vector<Ref<IKvVariable>> localsOf(IKvFunction& function) {
    auto locals = itemsOf(com::get(function, &IKvFunction::get_LocalList));
    std::erase_if(locals, [](const Ref<IKvVariable>& local) {
        const bool isResult = com::get(*local, &IKvVariable::get_Name).find(':') != std::string::npos; // "f:2", of C
        return isResult || variableKindOf(*local) == EKvVariable_Temp;
    });
    return locals;
}

// The program database counts no use of a member, an element or a size.
bool isUnusedLocal(const Ref<IKvVariable>& local) {
    if (variableKindOf(*local) == EKvVariable_Arg) return false;
    const Ref<IKvVariable> parsed = builtModule() ? parsedLocal(*local).as<IKvVariable>() : local;
    return parsed && isUnused(*parsed);
}

bool hasUnusedLocals(IKvFunction& function) {
    const Ref<IKvFunction> parsed = builtModule() ? parsedProcedure(function) : &function;
    return parsed && !unusedLocalsOf(*parsed).empty();
}

std::vector<Ref<IKvFunction>> relativesOf(IKvFunction& function, Below which) {
    return itemsOf(
        com::get(function, which == Below::callers ? &IKvFunction::get_CallerList : &IKvFunction::get_CalleeList));
}

bool isLeftOut(const Ref<IKvFunction>& function) { return isSyscall(*function); }

// The program database has neither declarations nor the types of procedures.
Ref<IKvSrcItem> parsedItem(IKvSrcItem& item) {
    if (!builtModule()) return &item;
    if (const auto local = Ref(&item).as<IKvVariable>()) return parsedLocal(*local);
    const auto procedure = Ref(&item).as<IKvFunction>();
    return procedure ? parsedProcedure(*procedure) : nullptr;
}

std::optional<SourcePlace> definitionOf(IKvSrcItem& item) {
    if (const Ref<IKvSrcItem> parsed = parsedItem(item)) return primaryPlaceOf(*parsed);
    const auto page = Ref(&item).as<IKvFunction>();
    return page ? bodyOf(*page) : std::nullopt;
}

ItemLabel labelOf(IKvSrcItem& item, size_t memory) {
    const auto place = definitionOf(item);
    return {nameOf(item), place ? std::string(path::fileNameOf(place->path)) : "",
            builtModule() ? std::optional(memory) : std::nullopt};
}

CallNode procedureNode(IKvFunction& function, Below below) {
    const bool isPage = com::get(function, &IKvFunction::get_Flags) & EKvFuncFlags_Html;
    std::string note = !handlesEvent(function) && !isPage && isUnused(function) ? unusedNote : "";
    if (hasUnusedLocals(function))
        note += text::format("%sThis function contains unused variables", note.empty() ? "" : "\n\n");
    return {.below = below,
            .item = &function,
            .label = labelOf(function, com::get(function, &IKvFunction::get_StackFrameSize)),
            .image = !handlesEvent(function) ? CodeImage::procedure
                     : isDefined(function)   ? CodeImage::event
                                             : CodeImage::unhandledEvent,
            .isMarked = !note.empty(),
            .note = note};
}

CallNode localNode(const Ref<IKvVariable>& local) {
    const Ref<IKvType> type = com::get(*local, &IKvSrcItem::get_Type);
    const bool isMarked = isUnusedLocal(local);
    return {.below = Below::nothing,
            .item = local,
            .label = labelOf(*local, type ? com::get(*type, &IKvType::get_Size) : 0),
            .image = CodeImage::variable,
            .isMarked = isMarked,
            .note = isMarked ? unusedNote : ""};
}

// With all its callers, which the file that declares it doesn't know.
Ref<IKvFunction> linkedProcedure(IKvSrcItem& procedure) {
    if (KindOf(procedure) != EKvSrcItem_Function) return nullptr;
    if (builtModule()) return builtProcedure(*builtModule(), procedure);
    return FindCodeItem(nameOf(procedure), isStatic(procedure) ? primaryPlaceOf(procedure) : std::nullopt)
        .as<IKvFunction>();
}

}

std::vector<CallNode> callGroupsOf(IKvSrcItem& procedure) {
    const Ref<IKvFunction> function = linkedProcedure(procedure);
    if (!function) return {};
    const auto group = [&](Below below, const char* title, size_t count, CodeImage image, bool isMarked = false) {
        return CallNode{below, function, {text::format(title, count)}, image, true, isMarked};
    };
    return {
        group(Below::callers, "Called by (%d)", relativesOf(*function, Below::callers).size(), CodeImage::callers),
        group(Below::callees, "Calls (%d)", relativesOf(*function, Below::callees).size(), CodeImage::callees),
        group(Below::locals, "Locals (%d)", localsOf(*function).size(), CodeImage::variable,
              hasUnusedLocals(*function)),
    };
}

bool CallNode::canOpen() const {
    const auto function = item.as<IKvFunction>();
    if (!function) return false;
    return below == Below::locals ? !localsOf(*function).empty()
                                  : !std::ranges::all_of(relativesOf(*function, below), isLeftOut);
}

std::vector<CallNode> CallNode::children(const BrowserDisplayOptions& options) const {
    std::vector<CallNode> nodes;
    const auto function = item.as<IKvFunction>();
    if (below == Below::locals)
        std::ranges::transform(localsOf(*function), std::back_inserter(nodes), localNode);
    else if (function)
        for (const Ref<IKvFunction>& relative : relativesOf(*function, below))
            if (!isLeftOut(relative)) nodes.push_back(procedureNode(*relative, below));
    std::ranges::stable_sort(nodes, [&](const CallNode& first, const CallNode& second) {
        return comesBefore(first.label, second.label, options);
    });
    return nodes;
}

std::string CallNode::declaration(const LanguageDefinition& language) const {
    const Ref<IKvSrcItem> parsed = parsedItem(*item);
    return declarationTip(parsed ? *parsed : *item, language);
}

std::optional<SourcePlace> CallNode::definition() const { return definitionOf(*item); }

}
