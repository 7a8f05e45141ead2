#pragma once
// The defines of a project or platform, which the make utility and the editor must read alike.

#include <string>
#include <string_view>
#include <vector>

// Options written as one text: /dNAME=\"a\" "/dTITLE=My Demo" gives /dNAME="a" and /dTITLE=My Demo.
std::vector<std::string> splitOptions(std::string_view text);

// A project comes from anywhere, with platforms of its own, and may only define names: all other options are dropped.
std::vector<std::string> definesOnly(const std::vector<std::string>& options);
