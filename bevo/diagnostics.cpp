#include "bevo/diagnostics.h"

#include <cstdio>

CCompilerException::CCompilerException(std::string_view path, int line, int code, std::string message)
    : CTException('C', code, std::move(message)), path_(path), line_(line) {}

std::string CCompilerException::Format() const {
    return text::format("%s(%d): error C%04d: %s", path_, line_, code(), message());
}

static void print(const std::string& line) { fwrite(line.data(), 1, line.size(), stdout); }

void printWarning(const SourcePosition& position, int code, std::string_view message) {
    print(text::format("%s(%d): warning C%04d: %s\n", position.path(), position.line, code, message));
}

void printMessage(const SourcePosition& position, std::string_view message) {
    print(text::format("%s(%d): message: %s\n", position.path(), position.line, message));
}
