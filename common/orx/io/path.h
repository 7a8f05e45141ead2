#pragma once
// Paths, and the search for an included file. "\" and "/" both separate; what is made here has "/".

#include "common/orx/sl/list.h"
#include "common/orx/sl/string.h"

namespace orx::io {

bool FileExists(std::string_view path); // a file or folder, in any case; a missing one is no error
sl::String GetFullPath(std::string_view path);
sl::String JoinPath(std::string_view folder, std::string_view name); // an absolute name stands alone

// The full path, spelled as on the disk, of the first that exists: the name in the folder (unless that is empty), the
// name as it is given, the name in each folder of the list (which may be null). Empty when there is none.
sl::String SearchFile(std::string_view name, std::string_view folder, const sl::List<sl::String>* folders,
                      bool tryAsGiven);

}
