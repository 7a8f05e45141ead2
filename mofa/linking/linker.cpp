#include "mofa/linking/linker.h"

#include "mofa/model/dependencies.h"
#include "mofa/model/failure.h"
#include "system/bytes.h"

#include <algorithm>
#include <cstring>

namespace mofa {

namespace {

constexpr size_t longestFileName = 128;
constexpr DWORD widthFlags = MOFA_FLAG_CODE24 | MOFA_FLAG_DATA32;

template <class Entries> NameIndex indexNames(const Entries& entries) {
    NameIndex index;
    for (Index i = 0; i < entries.size(); ++i)
        index[entries[i].name] = i;
    return index;
}

}

Linker::Linker(Model& output)
    : output_(output), file_(*output.file), readOnlyPool_(output), objects_(indexNames(output.objects)),
      syscalls_(indexNames(output.syscalls)) {
    for (Index i = 0; i < output.addresses.size(); ++i)
        if (!isAnonymous(output.addresses[i].name) && output.addresses[i].base == none)
            addresses_[output.addresses[i].name] = i;
    for (Index i = 0; i < output.types.size(); ++i)
        if (!isAnonymous(output.types[i].name)) types_[output.types[i].name] = i;
    for (Index i = 0; i < output.functions.size(); ++i)
        if (!(output.functions[i].flags & MOFA_FUN_STATIC)) functions_[output.functions[i].name] = i;
    for (Index i = 0; i < output.libraryNames.size(); ++i)
        libraryNames_[output.libraryNames[i]] = i;
}

Linker::Places Linker::link(const Model& object) {
    if (output_.isRelocated || object.isRelocated) fail(E_INVALIDARG, "object file is already relocated");
    source_ = output_.keep(object.file->sourcePath.value_or(""));
    adoptHeader(object);
    codeStart_ = DWORD(file_.bytes(MOFA_SECTION_CODE).size());
    initStart_ = DWORD(file_.bytes(MOFA_SECTION_INIT).size());
    fileDataStart_ = DWORD(file_.bytes(MOFA_SECTION_FILE_DATA).size());
    output_.nameTexts.insert(output_.nameTexts.end(), object.nameTexts.begin(), object.nameTexts.end());
    sourceFilePlaces_.clear();
    for (Name file : object.sourceFiles)
        sourceFilePlaces_.push_back(output_.sourceFile(file));

    linkAddresses(object);
    linkTypes(object);
    linkFunctions(object);
    linkScopes(object);
    linkVariables(object);
    linkObjects(object);
    linkSyscalls(object);
    linkLines(object);
    linkReadOnlyItems(object);
    linkLibraryNames(object);
    linkResourceFiles(object);
    appendBytes(file_.bytes(MOFA_SECTION_CODE), object.file->bytes(MOFA_SECTION_CODE));
    appendBytes(file_.bytes(MOFA_SECTION_INIT), object.file->bytes(MOFA_SECTION_INIT));
    return std::move(places_);
}

// The first object with a platform area decides about platform and flags. Objects without one may come before it, but
// once there are addresses in the output their widths count. What was compiled for debugging and what was not go
// together.
void Linker::adoptHeader(const Model& object) {
    const container::File& header = *object.file;
    if (header.configuration.value_or("").size() > file_.configuration.value_or("").size())
        file_.configuration = header.configuration;

    DWORD& platformSize = file_.allocation.m_dwPlatformSize;
    const DWORD compared = platformSize != 0 ? ~DWORD(MOFA_FLAG_DEBUG) : holdsAddresses() ? widthFlags : 0;
    if ((header.flags ^ file_.flags) & compared) fail(errors::invalidData, "object file flags mismatch");
    if (platformSize != 0 && header.allocation.m_dwPlatformSize != platformSize)
        fail(errors::invalidData, "object file platform mismatch");
    if (platformSize != 0) return;
    platformSize = header.allocation.m_dwPlatformSize;
    file_.flags = header.flags;
}

bool Linker::holdsAddresses() const {
    auto isReferenced = [](const auto& entry) { return !entry.references.empty(); };
    return !file_.bytes(MOFA_SECTION_CODE).empty() || !file_.bytes(MOFA_SECTION_INIT).empty() ||
           std::ranges::any_of(output_.addresses, isReferenced) || std::ranges::any_of(output_.types, isReferenced) ||
           std::ranges::any_of(output_.readOnlyItems, isReferenced);
}

// Named addresses are one in all objects; one object defines them. An address with a base is fixed by base and offset,
// and its name says nothing: compilers write the offset in different ways.
void Linker::linkAddresses(const Model& object) {
    places_.addresses.clear();
    addressSources_.resize(output_.addresses.size() + object.addresses.size());
    for (const Address& address : object.addresses) {
        bool isNamed = !isAnonymous(address.name) && address.base == none;
        Index place = isNamed ? find(addresses_, address.name) : none;
        if (place == none) {
            place = Index(output_.addresses.size());
            output_.addresses.push_back({address.flags, address.name, address.value, none, {}});
            if (isNamed) addresses_[address.name] = place;
        } else if (address.isDefined()) {
            Address& known = output_.addresses[place];
            if (known.isDefined())
                fail(errors::invalidData, "address '%s' is already defined%s", address.name,
                     inBoth(addressSources_[place]));
            known.flags |= address.flags & (MOFA_ADDR_DEFINED | MOFA_ADDR_INIT);
            known.value = address.value;
        }
        Address& target = output_.addresses[place];
        appendReferences(address.references, target.references);
        if (address.isDefined()) addressSources_[place] = source_;
        if (address.isDefined() && address.isCode() && address.base == none)
            target.value += address.isInit() ? initStart_ : codeStart_;
        places_.addresses.push_back(place);
    }
    for (size_t i = 0; i < object.addresses.size(); ++i)
        if (Index base = object.addresses[i].base; base != none)
            output_.addresses[places_.addresses[i]].base = places_.addresses[base];
}

void Linker::linkTypes(const Model& object) {
    const size_t firstNew = output_.types.size();
    std::vector<Index> order;
    orderByContent(object.types, order);
    typePlaces_.assign(object.types.size(), none);
    for (Index i : order)
        typePlaces_[i] = placeOf(object.types[i]);
    for (Index i : order) {
        const TypeDescription& type = object.types[i];
        TypeDescription& linked = output_.types[typePlaces_[i]];
        if (type.isPointer() && typePlaces_[i] >= firstNew) linked.element = moved(type.element);
        appendReferences(type.references, linked.references);
    }
}

// Objects share a type by its name. Two that describe it in different ways, with the same size, each keep their own.
Index Linker::placeOf(const TypeDescription& type) {
    const Index known = isAnonymous(type.name) ? none : find(types_, type.name);
    if (known != none) {
        const TypeDescription& linked = output_.types[known];
        if (linked.kind != type.kind) refuseType("link type mismatch", known);
        if (linked.size != type.size) refuseType("link size mismatch", known);
        if (isSame(linked, type)) return known;
    }
    const auto place = Index(output_.types.size());
    typeSources_.resize(place);
    typeSources_.push_back(source_);
    TypeDescription& added = output_.types.emplace_back(type);
    added.references.clear();
    if (type.isArray()) added.element = moved(type.element);
    for (Member& member : added.members)
        member.type = moved(member.type);
    if (!isAnonymous(type.name)) types_[type.name] = place;
    return place;
}

void Linker::refuseType(const char* reason, Index linked) const {
    const Name first = linked < typeSources_.size() ? typeSources_[linked] : Name();
    fail(errors::invalidData, "%s for '%s'%s", reason, output_.types[linked].name, inBoth(first));
}

std::string Linker::inBoth(Name first) const {
    if (first.empty() || source_.empty()) return "";
    return text::format(first == source_ ? " in '%s'" : " in '%s' and '%s'", first, source_);
}

// A pointer is the same by its name: what it points to may not have its place yet.
bool Linker::isSame(const TypeDescription& linked, const TypeDescription& type) const {
    auto sameType = [&](const MOFA_DATA_TYPE& linked, const MOFA_DATA_TYPE& type) {
        const MOFA_DATA_TYPE place = moved(type);
        return !std::memcmp(&linked, &place, sizeof place);
    };
    auto sameMember = [&](const Member& linked, const Member& member) {
        return linked.value == member.value && sameType(linked.type, member.type) &&
               text::sameName(linked.name, member.name);
    };
    return type.isPointer() || (linked.elementCount == type.elementCount && sameType(linked.element, type.element) &&
                                std::ranges::equal(linked.members, type.members, sameMember));
}

MOFA_DATA_TYPE Linker::moved(MOFA_DATA_TYPE type) const {
    if (hasDescription(type.m_Type)) type.m_TypeDesc = typePlaces_[type.m_TypeDesc];
    return type;
}

void Linker::linkFunctions(const Model& object) {
    places_.functions.clear();
    for (const Function& function : object.functions) {
        bool isShared = !(function.flags & MOFA_FUN_STATIC);
        Index place = isShared ? find(functions_, function.name) : none;
        if (place == none) {
            place = Index(output_.functions.size());
            output_.functions.push_back({function.flags,
                                         function.name,
                                         places_.addresses[function.address],
                                         function.event,
                                         {},
                                         function.frameBase,
                                         function.frameSize});
            if (isShared) functions_[function.name] = place;
        } else if (object.addresses[function.address].isDefined()) {
            Function& declared = output_.functions[place];
            declared.flags = function.flags;
            declared.event = function.event;
            declared.frameBase = function.frameBase;
            declared.frameSize = function.frameSize;
        }
        places_.functions.push_back(place);
    }
    for (size_t i = 0; i < object.functions.size(); ++i) {
        const Function& function = object.functions[i];
        if (function.callees.empty() || !object.addresses[function.address].isDefined()) continue;
        std::vector<Index>& callees = output_.functions[places_.functions[i]].callees;
        callees.clear();
        for (Index callee : function.callees)
            callees.push_back(places_.functions[callee]);
    }
}

Anchor Linker::moved(Anchor anchor) const {
    anchor.file = sourceFilePlaces_[anchor.file];
    anchor.address += codeStart_;
    return anchor;
}

void Linker::linkScopes(const Model& object) {
    auto firstScope = Index(output_.scopes.size());
    for (const Scope& scope : object.scopes)
        output_.scopes.push_back({moved(scope.begin), moved(scope.end),
                                  scope.parent == none ? none : firstScope + scope.parent,
                                  places_.functions[scope.function]});
}

// Globals and statics go behind those of the objects before.
void Linker::linkVariables(const Model& object) {
    auto firstScope = Index(output_.scopes.size() - object.scopes.size());
    const DWORD start = file_.allocation.m_dwGlobalAllocSize;
    uint64_t end = start;
    std::vector<bool> isPlaced(object.addresses.size());
    for (const Variable& variable : object.variables) {
        Variable linked = variable;
        linked.address = places_.addresses[variable.address];
        linked.type = moved(variable.type);
        if (variable.scope != none) linked.scope += firstScope;
        output_.variables.push_back(linked);

        const Address& own = object.addresses[variable.address];
        bool isGlobal = variable.scope == none || variable.isStatic();
        if (!isGlobal || !own.isDefined() || own.base != none) continue;
        if (!isPlaced[variable.address]) output_.addresses[linked.address].value += start;
        isPlaced[variable.address] = true;
        end = std::max(end, uint64_t(start) + own.value + object.storageOf(variable));
    }
    if (end > UINT32_MAX) fail(errors::invalidData, "This program requires too much memory");
    file_.allocation.m_dwGlobalAllocSize = DWORD(end);
}

void Linker::linkObjects(const Model& object) {
    for (const PlatformObject& platformObject : object.objects) {
        if (!objects_.try_emplace(platformObject.name, Index(output_.objects.size())).second) continue;
        PlatformObject linked = platformObject;
        for (Property& property : linked.properties)
            property.type = moved(property.type);
        output_.objects.push_back(std::move(linked));
    }
}

void Linker::linkSyscalls(const Model& object) {
    for (const Syscall& syscall : object.syscalls)
        if (syscalls_.try_emplace(syscall.name, Index(output_.syscalls.size())).second)
            output_.syscalls.push_back(syscall);
}

void Linker::linkLines(const Model& object) {
    for (const Line& line : object.lines)
        output_.lines.push_back({sourceFilePlaces_[line.file], line.line, line.address + codeStart_});
}

void Linker::linkReadOnlyItems(const Model& object) {
    for (const ReadOnlyItem& item : object.readOnlyItems) {
        Index place = readOnlyPool_.add(object.bytesAt(MOFA_SECTION_RDATA, item.offset, item.size));
        appendReferences(item.references, output_.readOnlyItems[place].references);
    }
}

void Linker::linkLibraryNames(const Model& object) {
    for (Name name : object.libraryNames)
        if (libraryNames_.try_emplace(name, Index(output_.libraryNames.size())).second)
            output_.libraryNames.push_back(name);
}

void Linker::linkResourceFiles(const Model& object) {
    for (const LinkedFile& file : object.resourceFiles)
        appendFile(output_, output_.resourceFiles, file.name,
                   object.bytesAt(MOFA_SECTION_FILE_DATA, file.offset, file.size));
}

void Linker::appendReferences(const References& references, References& target) const {
    for (MOFA_REFERENCE_ENTRY reference : references) {
        switch (reference.m_Type) {
        case MOFA_REF_CODE: shift(reference, codeStart_); break;
        case MOFA_REF_INIT: shift(reference, initStart_); break;
        case MOFA_REF_HTML: shift(reference, fileDataStart_); break;
        default: fail(errors::invalidData, "unsupported reference type '%d'", reference.m_Type);
        }
        target.push_back(reference);
    }
}

void appendFile(Model& model, std::vector<LinkedFile>& list, Name name, std::span<const uint8_t> bytes) {
    if (text::widen(name).size() > longestFileName)
        fail(errors::labelTooLong, "path name '%s' is too long (128 characters max)", name);
    std::vector<uint8_t>& data = model.file->bytes(MOFA_SECTION_FILE_DATA);
    list.push_back({name, DWORD(data.size()), DWORD(bytes.size())});
    appendBytes(data, bytes);
}

}
