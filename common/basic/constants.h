#pragma once
// Values of constants, read as whatever an operation needs, and the arithmetic on them.

#include "common/basic/operators.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace basic {

// A string's text is as it stands between the quotes, with its escapes.
using Constant = std::variant<int64_t, float, std::string>;

int64_t ConstantAsInteger(const Constant& constant);
double ConstantAsReal(const Constant& constant);

// `AB` is 0x4142.
uint32_t characterValue(std::string_view characters);

// A division by zero gives nothing, and so does an operator that is not for reals.
std::optional<int64_t> foldIntegers(Operator operation, int64_t left, int64_t right);
std::optional<double> foldReals(Operator operation, double left, double right);
bool foldComparison(Operator operation, const Constant& left, const Constant& right);
int64_t foldPrefix(Operator operation, int64_t value);
// Some calls with one constant argument need no device: chr(65) is "A". Nothing for the others.
std::optional<Constant> foldCall(std::string_view procedure, const Constant& argument);

// A string constant's text, and the bytes that it means. False for an escape that doesn't exist.
bool UnescapeString(std::string_view text, std::string& bytes);
std::string EscapeString(std::string_view bytes);

}
