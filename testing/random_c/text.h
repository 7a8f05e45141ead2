#pragma once

#include <string>

namespace random_c {

// A piece of a program in both languages.
struct Text {
    std::string dialect, standard;

    Text() = default;
    Text(const char* both) : dialect(both), standard(both) {}
    Text(const std::string& both) : dialect(both), standard(both) {}
    Text(std::string dialect, std::string standard) : dialect(std::move(dialect)), standard(std::move(standard)) {}

    Text& operator+=(const Text& tail) {
        dialect += tail.dialect;
        standard += tail.standard;
        return *this;
    }
    friend Text operator+(Text head, const Text& tail) { return std::move(head += tail); }
    void addToList(const Text& item) { *this += dialect.empty() ? item : ", " + item; }
};

inline Text onlyStandard(const std::string& text) { return {"", text}; }

}
