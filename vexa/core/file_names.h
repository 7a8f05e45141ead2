#pragma once

#include "vexa/core/user.h"

#include <vector>

namespace vexa {

// The last part of a path; a bare "." is no extension.
std::string GetFileNameFromPath(std::string_view path, bool withExtension);

bool mayOverwrite(User& user, const std::string& path); // asks

// As many as a question has room for: "index.html\nmain.kbs\nand 7 more\n"
std::string listInQuestion(const std::vector<std::string>& names);

// Makes an empty file, or tells why not. One that is there stays as it is or, after the question, is emptied.
bool CreateNewFileChecked(User& user, const std::string& path, bool ask);

}
