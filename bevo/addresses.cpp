#include "bevo/addresses.h"

#include "interfaces/mofa.h"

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

bool ADDRESS::isCode() const { return flags & MOFA_ADDR_CODE; }
bool ADDRESS::isDefined() const { return flags & MOFA_ADDR_DEFINED; }

static std::string hexadecimal(uint32_t value) {
    std::string digits;
    for (; value || digits.size() < 2; value >>= 4)
        digits += "0123456789abcdef"[value & 15];
    std::reverse(digits.begin(), digits.end());
    return digits;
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
        appendTag(*static_cast<const DATA_ADDRESS&>(address).base, text);
        if (!text.empty()) add("+", hexadecimal(address.value));
        break;
    }
}

void StorageArea::add(DATA_ADDRESS& address, uint32_t size, bool isTemporary) {
    uint32_t offset = last_ ? last_->value + last_->size : 0;
    if (!isTemporary) offset = std::max(offset, temporariesEnd_);
    if (isTemporary && !reusesTemporaries_) temporariesEnd_ = std::max(temporariesEnd_, offset + size);

    address.value = offset;
    address.size = size;
    address.area = this;
    address.previousInArea = last_;
    address.nextInArea = nullptr;
    if (last_) last_->nextInArea = &address;
    last_ = &address;
}

void StorageArea::remove(DATA_ADDRESS& address) {
    StorageArea* area = std::exchange(address.area, nullptr);
    if (!area) return;
    if (address.previousInArea) address.previousInArea->nextInArea = address.nextInArea;
    if (address.nextInArea)
        address.nextInArea->previousInArea = address.previousInArea;
    else
        area->last_ = address.previousInArea;
}
