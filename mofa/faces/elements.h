#pragma once
// The entries of a file's tables as component objects: thin views that keep the tables alive. Each make function gives
// none for an entry that is `none`.

#include "mofa/faces/results.h"
#include "mofa/model/failure.h"
#include "mofa/model/lookup.h"
#include "system/object.h"

#include <memory>

namespace mofa {

struct Tables;
using SharedTables = std::shared_ptr<Tables>;

// The entry of another file that stands for an entry after linking. It doesn't keep that file alive.
struct Link {
    std::weak_ptr<Tables> tables;
    Index index = none;
};

// What a file object shares with the views on its entries.
struct Tables {
    explicit Tables(Model model) : model(std::move(model)) {}

    Model model;
    std::vector<Link> addressLinks, functionLinks;

    const Lookup& lookup() {
        if (!lookup_) lookup_ = std::make_unique<Lookup>(model);
        return *lookup_;
    }
    void changed() { lookup_.reset(); }

private:
    std::unique_ptr<Lookup> lookup_;
};

Ref<IMofaReference> makeReference(const MOFA_REFERENCE_ENTRY& reference);
Ref<IMofaAddress> makeAddress(const SharedTables& tables, Index index);
Ref<IMofaScope> makeScope(const SharedTables& tables, Index index);
Ref<IMofaFunction> makeFunction(const SharedTables& tables, Index index);
Ref<IMofaVariable> makeVariable(const SharedTables& tables, Index index);
Ref<IMofaObject> makeObject(const SharedTables& tables, Index index);
Ref<IMofaSyscall> makeSyscall(const SharedTables& tables, Index index);
Ref<IMofaTypeDesc> makeTypeDesc(const SharedTables& tables, Index index);
Ref<IMofaDataType> makeDataType(const SharedTables& tables, const MOFA_DATA_TYPE& type);
Ref<IMofaRData> makeRData(const SharedTables& tables, Index index);
Ref<IMofaLineInfo> makeLineInfo(const SharedTables& tables, Index index);
Ref<IMofaLinkedFile> makeLinkedFile(const SharedTables& tables, const LinkedFile& file, Index index);

// An object that supports error information for its interface.
template <class Face> using Element = com::Object<Face, com::ErrorInfoFor<Face>>;

// The object behind an interface, or none when this library did not make it.
template <class Own> Ref<Own> ownObject(IUnknown* object) {
    void* found = nullptr;
    if (object) object->QueryInterface(Own::ownId, &found);
    return Ref<Own>::adopt(static_cast<Own*>(found));
}

// One entry of a table.
template <class Face> class Entry : public Element<Face> {
public:
    Entry(SharedTables tables, Index index) : tables_(std::move(tables)), index_(index) {}

protected:
    const Model& model() const { return tables_->model; }

    // The entry that stands for this one after linking.
    Ref<Face> linkedEntry(const std::vector<Link>& links, Ref<Face> (*make)(const SharedTables&, Index)) const {
        auto tables = index_ < links.size() ? links[index_].tables.lock() : nullptr;
        return tables ? make(tables, links[index_].index) : nullptr;
    }
    template <class Own> HRESULT linkTo(Face* entry, std::vector<Link>& links, size_t entryCount) {
        auto linked = ownObject<Own>(entry);
        if (entry && !linked) return com::fail(E_INVALIDARG);
        return com::guard([&] {
            links.resize(entryCount);
            links[index_] = linked ? Link{linked->tables_, linked->index_} : Link();
        });
    }

    SharedTables tables_;
    Index index_;
};

template <class View, class Face> Ref<Face> makeEntry(const SharedTables& tables, Index index) {
    return index == none ? Ref<Face>() : Ref<Face>(com::make<View>(tables, index));
}

}
