#include "common/tools/tool_error.h"

#include "system/errors.h"

CTException::CTException(char letter, int code, std::string message)
    : letter_(letter), code_(code), message_(std::move(message)) {}

std::string CTException::Format() const { return text::format("error %c%04d: %s", letter_, code_, message_); }

CTFileException::CTFileException(std::string fileName, int systemCode)
    : CTException('F', systemCode, errors::message(systemCode)), fileName_(std::move(fileName)) {}

std::string CTFileException::Format() const { return fileName_ + ": " + CTException::Format(); }
