#pragma once
// Errors and warnings about source text. The first error ends the run: it is thrown and printed by main().

#include "bevo/source/token.h"
#include "common/tools/tool_error.h"
#include "system/text.h"

// "/home/a/prog.kbs(12): error C1013: undeclared identifier 'x'"
class CCompilerException : public CTException {
public:
    CCompilerException(const SourcePosition& position, int code, std::string message)
        : CCompilerException(position.path(), position.line, code, std::move(message)) {}
    CCompilerException(std::string_view path, int line, int code, std::string message);
    std::string Format() const override;
    int line() const { return line_; }

private:
    std::string path_;
    int line_;
};

template <class... Values>
[[noreturn]] void throwError(const SourcePosition& position, int code, std::string_view format,
                             const Values&... values) {
    throw CCompilerException(position, code, text::format(format, values...));
}

// "/home/a/prog.kbs(12): warning C1040: including ..." on standard output. Whether warnings are wanted is the caller's
// question.
void printWarning(const SourcePosition& position, int code, std::string_view message);
// "/home/a/prog.kbs(3): message: built for two ports"
void printMessage(const SourcePosition& position, std::string_view message);
