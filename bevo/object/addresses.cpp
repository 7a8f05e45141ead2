#include "bevo/object/addresses.h"

#include "system/text.h"

#include <algorithm>

void ReferenceList::append(Reference& reference) {
    reference.next = last_ ? std::exchange(last_->next, &reference) : &reference;
    last_ = &reference;
}

void ReferenceList::takeAll(ReferenceList& other) {
    if (other.empty()) return;
    if (last_) std::swap(last_->next, other.last_->next);
    last_ = std::exchange(other.last_, nullptr);
}

uint32_t ReferenceList::count() const {
    uint32_t count = 0;
    each([&](const Reference&) { ++count; });
    return count;
}

void appendTag(const ADDRESS& address, std::string& text) {
    const AddressTag& tag = address.tag;
    const auto add = [&](auto... parts) { (text.append(parts), ...); };
    switch (tag.kind) {
    case AddressTag::none: break;
    case AddressTag::label:
        add(tag.name);
        if (tag.number) add(std::to_string(tag.number));
        if (tag.procedure) add("@", *tag.procedure);
        break;
    case AddressTag::entry: add("?F:", tag.name); break;
    case AddressTag::argument: add("?A:", *tag.procedure, ":", std::to_string(tag.number)); break;
    case AddressTag::variable: add("?V:", tag.name); break;
    case AddressTag::local:
        add("?V:", tag.name, ":local(", *tag.procedure, ":", std::to_string(tag.number), ")");
        break;
    case AddressTag::temporary: add("!V:", tag.name, std::to_string(tag.number)); break;
    case AddressTag::element:
        appendTag(*address.base, text);
        if (!text.empty()) add("+", text::format("%02x", address.value));
        break;
    }
}

uint32_t StorageArea::take(Storage& storage, uint32_t size, bool isTemporary) {
    uint32_t offset = last_ ? last_->end_ : 0;
    if (!isTemporary) offset = std::max(offset, temporariesEnd_);
    if (isTemporary && !reusesTemporaries_) temporariesEnd_ = std::max(temporariesEnd_, offset + size);

    storage.area_ = this;
    storage.end_ = offset + size;
    storage.previous_ = last_;
    if (last_) last_->next_ = &storage;
    last_ = &storage;
    return offset;
}

void Storage::release() {
    if (previous_) previous_->next_ = next_;
    (next_ ? next_->previous_ : area_->last_) = previous_;
}
