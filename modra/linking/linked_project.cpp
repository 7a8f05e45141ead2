#include "modra/linking/linked_project.h"

#include "modra/items/objects.h"

namespace modra {

namespace {

bool matches(TextView name, TextView text, LONG flags) {
    const bool ignoresCase = flags & EKvSearch_CaseInsensitive;
    const auto same = [&](char16_t a, char16_t b) {
        return a == b || (ignoresCase && text::lowerLetter(a) == text::lowerLetter(b));
    };
    if (flags & EKvSearch_Prefix) return std::ranges::equal(name.substr(0, text.size()), text, same);
    if (flags & EKvSearch_Substring) return text.empty() || !std::ranges::search(name, text, same).empty();
    return std::ranges::equal(name, text, same);
}

}

SrcItem& LinkedProject::add(SrcItem& item) {
    SrcItem* listed = &item;
    if (const CKvFunction* function = item.as<CKvFunction>()) {
        CKvFunction& link = make<CKvFunction>(Text(), nullptr);
        link.CopyFrom(*function);
        listed = &link;
    }
    items.add(listed);
    return *listed;
}

std::vector<Ref<IKvSrcItem>> LinkedProject::search(TextView text, LONG flags, size_t limit) const {
    if (!(flags & EKvSearch_AllItems)) flags |= EKvSearch_AllItems;
    std::vector<Ref<IKvSrcItem>> found;
    const auto fillsList = [&](SrcItem* item) {
        if (!(flags & 1 << item->kind) || !matches(item->name, text, flags)) return false;
        found.emplace_back(item->face());
        return found.size() == limit;
    };
    for (SrcItem* item : items) {
        if (fillsList(item)) break;
        const CKvObject* object = flags & EKvSearch_Members ? item->as<CKvObject>() : nullptr;
        if (object && std::ranges::any_of(object->members, fillsList)) break;
    }
    return found;
}

}
