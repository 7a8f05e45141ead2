#include "mofa/faces/file.h"

#include "common/container/listed_name.h"
#include "mofa/linking/relocation.h"
#include "mofa/model/reader.h"
#include "mofa/model/writer.h"
#include "system/host.h"

using namespace mofa;

namespace {

// "0a1b2c3d-4e5f-6071-8293-a4b5c6d7e8f9"
std::string newBuildId() {
    std::string text = text::lower(com::guidText(Host::current().newGuid()));
    return text.substr(1, text.size() - 2);
}

}

HRESULT CMofaFile::Load(BSTR strName) {
    return com::guard([&] {
        linker_.reset();
        tables_ = std::make_shared<Tables>(Model(file_));
        std::string path = bstrUtf8(strName);
        load(*file_, path);
        auto tables = std::make_shared<Tables>(readTables(file_, path));
        tables->model.isRelocated = file_->loadedKind != container::Kind::object;
        tables_ = std::move(tables);
    });
}

HRESULT CMofaFile::Save(BSTR strName, MOFA_SAVE_OPTIONS Options) {
    return com::guard([&] {
        container::Kind kind = kindOf(Options);
        if (kind != container::Kind::object && !model().isRelocated) relocate();
        if (kind == container::Kind::image) file_->buildId = newBuildId();
        writeTables(model(), kind);
        save(*file_, bstrUtf8(strName), Options);
    });
}

HRESULT CMofaFile::Clear() {
    linker_.reset(); // it knows the sections' bytes
    return FileBase::Clear();
}

HRESULT CMofaFile::LinkObjFile(IMofaFile* pFile) {
    if (!pFile) return com::fail(E_POINTER);
    auto object = ownObject<CMofaFile>(pFile);
    if (!object || object.get() == this) return com::fail(E_INVALIDARG);
    return com::guard([&] { link(*object); });
}

void CMofaFile::link(CMofaFile& object) {
    if (!linker_) linker_ = std::make_unique<Linker>(tables_->model);
    tables_->changed();
    Linker::Places places;
    try {
        places = linker_->link(object.model());
    } catch (...) {
        linker_.reset();
        throw;
    }
    auto linksTo = [&](const std::vector<Index>& indices) {
        std::vector<Link> links;
        links.reserve(indices.size());
        for (Index index : indices)
            links.push_back({tables_, index});
        return links;
    };
    object.tables_->addressLinks = linksTo(places.addresses);
    object.tables_->functionLinks = linksTo(places.functions);
}

HRESULT CMofaFile::LinkResourceFile(BSTR strName) {
    return com::guard([&] { linkFile(bstrUtf8(strName), tables_->model.resourceFiles); });
}
HRESULT CMofaFile::LinkLibFile(BSTR strName) {
    return com::guard([&] { linkFile(bstrUtf8(strName), tables_->model.libraryFiles); });
}

void CMofaFile::linkFile(const std::string& path, std::vector<LinkedFile>& list) {
    const Name name = tables_->model.keep(container::listedName(path));
    appendFile(tables_->model, list, name, readFile(path, "unable to read file '%s'"));
}

HRESULT CMofaFile::RelocateAndFixup() {
    if (model().isRelocated) return S_FALSE;
    return com::guard([&] { relocate(); });
}

void CMofaFile::relocate() {
    linker_.reset();
    tables_->changed();
    mofa::relocate(tables_->model);
}
