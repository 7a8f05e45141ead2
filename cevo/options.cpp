#include "cevo/options.h"

#include "common/orx/err/error.h"
#include "common/orx/sl/switch_table.h"
#include "common/tools/command_line.h"

namespace cevo {

namespace {

// The kind of a switch is its letter.
constexpr orx::sl::SwitchInfo switches[] = {
    {'h', {"h"}, nullptr, "turns on HTML processing mode"},
    {'y', {"y"}, nullptr, "verbose mode"},
    {'z', {"z"}, nullptr, "debug mode"},
    {'w', {"w"}, nullptr, "disable warnings"},
    {'v', {"v"}, "<version>", "specifies platform version"},
    {'c', {"c"}, "<bits>", "specifies code bits for output object file (if omitted assumed 16)"},
    {'a', {"a"}, "<bits>", "specifies data bits for output object file (if omitted assumed 16)"},
    {'o', {"o"}, "<file>", "specifies output object file. if omitted output will be <input.obj>"},
    {'t', {"t"}, "<dir>", "specifies temp directory"},
    {'i', {"i"}, "<dir>", "specifies include directory"},
    {'b', {"b"}, "<dir>", "specifies binary files directory"},
    {'d', {"d"}, "<define>", "defines symbol for compilation, for example -dPORT_COUNT=4"},
    {'p', {"p"}, "<file>", "force-includes BASIC header file"},
    {'f', {"f"}, "<file>", "force-includes C header file"},
};
constexpr orx::sl::SwitchTable TCevoSwitchTable(switches);

constexpr uint32_t verboseFlags = ECompilerFlag_Listing | ECompilerFlag_ElapsedTime | ECompilerFlag_HiTac |
                                  ECompilerFlag_MidTac | ECompilerFlag_LoTac | ECompilerFlag_FunctionTac;

// Any other width is ignored.
void chooseWidth(int& bits, std::string_view value, int wide) {
    const int64_t number = text::leadingNumber(value);
    if (number == 16 || number == wide) bits = int(number);
}

class OptionParser final : public orx::sl::SwitchParser {
public:
    explicit OptionParser(TCompilerOptions& options) : SwitchParser(TCevoSwitchTable), options_(options) {}

private:
    void OnSwitch(uint32_t letter, std::string_view value) override {
        switch (letter) {
        case 'h': options_.isHtml = true; break;
        case 'y': options_.flags |= verboseFlags; break;
        case 'z': options_.flags |= ECompilerFlag_Debug; break;
        case 'w': options_.flags |= ECompilerFlag_NoWarnings; break;
        case 'v': options_.platformVersion = value; break;
        case 'c': chooseWidth(options_.codeBits, value, 24); break;
        case 'a': chooseWidth(options_.dataBits, value, 32); break;
        case 'o': options_.output = value; break;
        case 't': options_.temporaryDirectory = value; break;
        case 'i': options_.includeDirectories.emplace_back(value); break;
        case 'b': options_.binaryDirectories.emplace_back(value); break;
        case 'd': options_.defines.emplace_back(value); break;
        case 'p': options_.basicHeaders.emplace_back(value); break;
        case 'f': options_.cHeaders.emplace_back(value); break;
        }
    }
    void OnValue(std::string_view argument) override { options_.input = argument; }
    bool IsPath(std::string_view argument) const override { return isPathArgument(argument); }
    bool Finalize() override {
        if (!options_.input.empty()) return true;
        orx::err::SetStringError("missing source file name");
        return false;
    }

    TCompilerOptions& options_;
};

}

bool ParseCommandLine(int count, const char* const* arguments, TCompilerOptions& options) {
    return OptionParser(options).Parse(count, arguments);
}

std::string GetSwitchHelp() { return std::string(TCevoSwitchTable.GetHelpString().GetView()); }

}
