#include "forj/libraries.h"

#include "common/tools/files.h"
#include "interfaces/mofa.h"
#include "system/properties.h"
#include "system/text.h"

#include <set>

LookAtObjects lookAt(const std::vector<std::string>& objects) {
    LookAtObjects found;
    std::set<std::string, text::NameOrder> names;
    auto object = com::create<IMofaFileBase>(u"mofa.mofafilebase");
    found.pageSizes.resize(objects.size());
    for (size_t index = 0; index < objects.size(); ++index) {
        if (FAILED(object->Load(Bstr(objects[index])))) {
            found.damaged.push_back(index);
            continue;
        }
        auto page = com::get(*object, &IMofaFileBase::get_Section, MOFA_SECTION_FILE_DATA).as<IMofaSection>();
        found.pageSizes[index] = com::get(*page, &IMofaSection::GetSize);
        auto section = com::get(*object, &IMofaFileBase::get_Section, MOFA_SECTION_LIB_NAME_DIR).as<IMofaSection>();
        std::vector<LONG> symbols(size_t(com::get(*section, &IMofaSection::GetSize)) / sizeof(LONG));
        com::check(section->Read(symbols.data(), LONG(symbols.size() * sizeof(LONG))));
        for (LONG symbol : symbols)
            names.insert(com::get(*object, &IMofaFileBase::get_Symbol, symbol));
    }
    found.libraries = text::join({names.begin(), names.end()}, "\t");
    return found;
}

std::vector<std::string> findLibraries(std::string_view libraries, const std::vector<std::string>& folders) {
    std::vector<std::string> paths;
    if (!libraries.empty())
        for (const std::string& name : text::split(libraries, '\t'))
            paths.push_back(FindFileInDirs(name, {}, folders));
    return paths;
}
