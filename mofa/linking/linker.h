#pragma once
// Merges object files into one output, which relocation then turns into a program.

#include "mofa/linking/read_only_pool.h"
#include "mofa/model/name_index.h"

namespace mofa {

class Linker {
public:
    explicit Linker(Model& output);

    // Where the entries of an object stand in the output, by their positions in the object.
    struct Places {
        std::vector<Index> addresses;
        std::vector<Index> functions;
    };
    // Appends the object's code and data and merges its names with those linked before. When it fails, part of the
    // object has been merged and this linker is of no more use.
    Places link(const Model& object);

private:
    void adoptHeader(const Model& object);
    bool holdsAddresses() const;
    void linkAddresses(const Model& object);
    void linkTypes(const Model& object);
    Index placeOf(const TypeDescription& type);
    [[noreturn]] void refuseType(const char* reason, Index linked) const;
    std::string inBoth(Name first) const; // that source and this one
    bool isSame(const TypeDescription& linked, const TypeDescription& type) const;
    MOFA_DATA_TYPE moved(MOFA_DATA_TYPE type) const;
    Anchor moved(Anchor anchor) const;
    void linkFunctions(const Model& object);
    void linkScopes(const Model& object);
    void linkVariables(const Model& object);
    void linkObjects(const Model& object);
    void linkSyscalls(const Model& object);
    void linkLines(const Model& object);
    void linkReadOnlyItems(const Model& object);
    void linkLibraryNames(const Model& object);
    void linkResourceFiles(const Model& object);
    void appendReferences(const References& references, References& target) const;

    Model& output_;
    container::File& file_;
    ReadOnlyPool readOnlyPool_;
    NameIndex addresses_, types_, functions_, objects_, syscalls_, libraryNames_;
    std::vector<Name> typeSources_, addressSources_; // the sources that have brought the types, and the addresses

    // For the object that is being linked: its source, the sizes before it, and the new places of its entries.
    DWORD codeStart_ = 0, initStart_ = 0, fileDataStart_ = 0;
    Places places_;
    Name source_;
    std::vector<Index> typePlaces_, sourceFilePlaces_;
};

// Adds a file's bytes to FILE_DATA and lists it; names have at most 128 characters.
void appendFile(Model& model, std::vector<LinkedFile>& list, Name name, std::span<const uint8_t> bytes);

}
