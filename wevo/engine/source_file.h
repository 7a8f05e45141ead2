#pragma once

#include <optional>
#include <string>

// The text of a template or a script, up to its first zero byte and without a byte-order mark: UTF-8, or byte for byte
// when it is not valid as that. None when the file can't be read.
std::optional<std::u16string> readSourceFile(std::string_view path);
