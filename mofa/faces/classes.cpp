#include "mofa/faces/data_type.h"
#include "mofa/faces/file.h"
#include "mofa/faces/file_info.h"

std::span<const com::ComponentClass> componentClasses() {
    static const com::ComponentClass classes[] = {
        {CLSID_MofaFile, "Mofa.MofaFile", 1, "MofaFile Class", com::createObject<CMofaFile>},
        {CLSID_MofaFileBase, "Mofa.MofaFileBase", 1, "MofaFileBase Class", com::createObject<CMofaFileBase>},
        {CLSID_MofaDataType, "Mofa.MofaDataType", 1, "MofaDataType Class", com::createObject<CMofaDataType>},
        {CLSID_MofaFileInfo, "Mofa.MofaFileInfo", 1, "MofaFileInfo Class", com::createObject<CMofaFileInfo>},
        {CLSID_MofaDataTypeFactory, "Mofa.MofaDataTypeFactory", 1, "MofaDataTypeFactory Class",
         com::createObject<CMofaDataTypeFactory>},
    };
    return classes;
}
