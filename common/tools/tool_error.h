#pragma once
// Errors of the command-line programs, thrown by value and printed where the program ends.

#include "system/text.h"

#include <exception>
#include <string>

// "error F0002: The system cannot find the file specified."
class CTException : public std::exception {
public:
    CTException(char letter, int code, std::string message);
    virtual std::string Format() const;
    int code() const { return code_; }
    const std::string& message() const { return message_; }
    const char* what() const noexcept override { return message_.c_str(); }

private:
    char letter_; // 'C': compiler, 'F': file
    int code_;
    std::string message_;
};

// "a.kbs: error F0002: The system cannot find the file specified."
class CTFileException : public CTException {
public:
    CTFileException(std::string fileName, int systemCode);
    std::string Format() const override;

private:
    std::string fileName_;
};
