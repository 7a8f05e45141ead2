#pragma once

#include "vexa/core/user.h"

namespace vexa {

// The last part of a path; a bare "." is no extension.
std::string GetFileNameFromPath(std::string_view path, bool withExtension);

bool mayOverwrite(User& user, const std::string& path); // asks

// Makes an empty file, or tells why not. One that is there stays as it is or, after the question, is emptied.
bool CreateNewFileChecked(User& user, const std::string& path, bool ask);

}
