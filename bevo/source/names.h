#pragma once
// The names of a compilation. Every identifier and keyword has one Name, whatever the letter case it is written in, so
// names are compared by comparing pointers and need no further look-up.

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

struct Macro;
struct Symbol;

struct Name {
    std::string_view text;    // as it was written first
    int keyword = 0;          // token code; 0 for an identifier
    Macro* macros = nullptr;  // the macros of this name; they differ in letter case
    Symbol* symbol = nullptr; // what the innermost scope declares under this name; kept by the scopes
    uint32_t hash = 0;
};

class NameTable {
public:
    NameTable(); // holds the keywords
    // The text of a new name must live as long as the table.
    Name& find(std::string_view text);
    Name* findExisting(std::string_view text) const;

private:
    size_t slotOf(std::string_view text, uint32_t hash) const;
    void grow();
    std::deque<Name> names_;
    std::vector<Name*> slots_; // a power of two, open addressing
};
