#pragma once
// All that a file holds, one line for each thing, as a loaded module tells it and as the object-file library does.

#include "interfaces/modra.h"
#include "interfaces/mofa.h"
#include "system/properties.h"

// GET(function, Name), GET(list, Item, 3)
#define GET(object, name, ...)                                                                                         \
    com::get(*(object), &std::remove_reference_t<decltype(*(object))>::get_##name __VA_OPT__(, ) __VA_ARGS__)

std::vector<std::string> contentsOf(IKvModule* module);
std::vector<std::string> contentsOf(IMofaFile* file);

Ref<IKvObjFile> loadedFile(const std::string& path);
Ref<IKvModule> loadedModule(const Ref<IKvObjFile>& file);

// "8007000D checksum mismatch in file 'a.obj'"
std::string failureText(HRESULT result);
