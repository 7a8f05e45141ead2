#include "common/orx/sl/switch_table.h"

#include "common/orx/err/error.h"

#include <algorithm>

namespace orx::sl {

namespace {

template <class... Values> bool fail(std::string_view format, const Values&... values) {
    err::SetFormatStringError(format, values...);
    return false;
}

// "-o, --output=<file>"
std::string usageOf(const SwitchInfo& info) {
    std::string usage;
    for (const char* name : info.names)
        if (name) usage += text::format("%s%s%s", usage.empty() ? "" : ", ", name[1] ? "--" : "-", name);
    return info.value ? usage + "=" + info.value : usage;
}

std::string helpOf(std::span<const SwitchInfo> rows) {
    constexpr size_t tooWide = 40, margins = 4;
    size_t column = margins;
    for (const SwitchInfo& info : rows)
        if (const size_t width = usageOf(info).size(); width < tooWide) column = std::max(column, width + margins);

    std::string help;
    for (const SwitchInfo& info : rows) {
        if (info.kind) {
            const std::string usage = "  " + usageOf(info);
            help += usage;
            help += usage.size() < column ? std::string(column - usage.size(), ' ') : "\r\n" + std::string(column, ' ');
        } else if (!help.empty()) {
            help += "\r\n";
        }
        (help += info.description) += "\r\n";
    }
    return help;
}

}

const SwitchInfo* SwitchTable::Find(std::string_view wanted) const {
    for (const SwitchInfo& info : rows_)
        for (const char* name : info.names)
            if (name && name == wanted) return &info;
    return nullptr;
}

String SwitchTable::GetHelpString() const {
    return err::Guard(String(), [&] { return String(helpOf(rows_)); });
}

bool SwitchParser::Parse(int count, const char* const* arguments) {
    waitingKind_ = 0;
    return err::Guard(false, [&] {
        for (int index = 1; index < count; ++index)
            if (!ParseArgument(arguments[index])) return false;
        return CheckNoneWaits() && Finalize();
    });
}

bool SwitchParser::ParseArgument(std::string_view argument) {
    const char first = argument.size() >= 2 ? argument[0] : '\0';
    if (first == '-' || (first == '/' && !waitingKind_ && !IsPath(argument)))
        return argument[1] == '-' ? ParseLongSwitch(argument.substr(2)) : ParseShortSwitches(argument.substr(1));
    if (waitingKind_)
        OnSwitch(std::exchange(waitingKind_, 0), argument);
    else
        OnValue(argument);
    return true;
}

// "output=out.obj"
bool SwitchParser::ParseLongSwitch(std::string_view text) {
    const std::string_view name = text.substr(0, text.find_first_of("= \t\r\n"));
    const SwitchInfo* info = table_.FindLongSwitch(name);
    if (!info) return fail("unknown switch --%s", name);
    const size_t equals = text.find('=');
    return Apply(*info, name, equals == text.npos ? "" : text.substr(equals + 1));
}

// "yzoout.obj": the first one that takes a value gets the rest.
bool SwitchParser::ParseShortSwitches(std::string_view letters) {
    for (; !letters.empty(); letters.remove_prefix(1)) {
        const std::string_view name = letters.substr(0, 1), rest = letters.substr(1);
        const SwitchInfo* info = table_.FindShortSwitch(name[0]);
        if (!info) return fail("unknown switch -%s", name);
        if (info->value) return Apply(*info, name, rest.substr(rest.starts_with('=')));
        OnSwitch(info->kind, {});
    }
    return true;
}

bool SwitchParser::Apply(const SwitchInfo& info, std::string_view name, std::string_view value) {
    if (!CheckNoneWaits()) return false;
    if (info.value && value.empty()) {
        waitingKind_ = info.kind;
        waitingName_ = name;
    } else {
        OnSwitch(info.kind, value);
    }
    return true;
}

bool SwitchParser::CheckNoneWaits() const {
    return !waitingKind_ || fail("missing value for switch '%s'", waitingName_);
}

}
