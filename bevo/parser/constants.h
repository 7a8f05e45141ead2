#pragma once
// Values of constants, read as whatever an operation needs, and the arithmetic on them.

#include "bevo/code/operands.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

int64_t ConstantAsInteger(const Operand& constant);
double ConstantAsReal(const Operand& constant);

// "&H10", "&B101", " -12abc"; 0 when the text begins with no number. Clamped to 32 bits.
int32_t TextToInteger(std::string_view text);
double TextToReal(std::string_view text);

// How the calls that the compiler answers itself read their argument.
int32_t ConstantAsInt32(const Operand& constant);
double ConstantAsDouble(const Operand& constant);
std::string ConstantAsText(const Operand& constant);

int64_t truncate(double value); // towards zero; clamped to 64 bits

// Operators are named by their tokens. A division by zero gives nothing.
std::optional<int64_t> foldIntegers(int operation, int64_t left, int64_t right);
std::optional<double> foldReals(int operation, double left, double right);
bool foldComparison(int operation, const Operand& left, const Operand& right);

// A string constant's text as it stands between quotes, and the bytes that it means. False for an escape that doesn't
// exist.
bool UnescapeString(std::string_view text, std::string& bytes);
std::string EscapeString(std::string_view bytes);
