#pragma once
// The compilers' options of a project or platform, which the make utility and the editor must read alike.

#include <string>
#include <string_view>
#include <vector>

// Options written as one text: /dNAME=\"a\" "/dTITLE=My Demo" gives /dNAME="a" and /dTITLE=My Demo.
std::vector<std::string> splitOptions(std::string_view text);

// What a project and its platforms, which come from anywhere, may tell the compilers: names to define (-d), and what
// any source could include: headers (-p in BASIC, -f in C), from folders of their own (-i). All other options are
// dropped, for they name files to write. The letters choose some of these.
std::vector<std::string> harmlessOptions(const std::vector<std::string>& options, std::string_view letters = "dpfi");
