#include "common/kpp/macros.h"

#include "system/path.h"

#include <charconv>

namespace kpp {

orx::sl::String CMacro::GetHead() const {
    orx::sl::String head = name;
    if (!isFunctionLike) return head;
    head.Append('(');
    for (const orx::sl::StringRef& parameter : parameters) {
        if (&parameter != &parameters.front()) head.Append(',');
        head.Append(parameter);
    }
    head.Append(')');
    return head;
}

// In the form that both languages read. A truth stays one: in BASIC, Not 1 is not Not True.
static std::string integerText(const TToken& token) {
    return token.IsTruth() ? text::lower(token.spelling) : std::to_string(uint32_t(token.integer));
}

// With more digits only where seven would make it another number.
static std::string realText(const TToken& token) {
    const std::string text = text::format("%e", token.real);
    double readBack = 0;
    std::from_chars(text.data(), text.data() + text.size(), readBack);
    return readBack == token.real && text != "inf" ? text : std::string(token.spelling);
}

orx::sl::String CMacro::GetBodyText() const {
    orx::sl::String text;
    for (const TToken& token : body) {
        switch (token.code) {
        case tokenInteger: text.Append(integerText(token)); break;
        case tokenReal: text.Append(realText(token)); break;
        case tokenLiteral: text.AppendFormat("\"%s\"", token.text.GetView()); break;
        default: text.Append(token.spelling);
        }
        text.Append(' ');
    }
    return text;
}

orx::sl::String CMacro::GetValueText() const {
    orx::sl::String text;
    for (const TToken& token : body) {
        switch (token.code) {
        case tokenIdentifier:
        case tokenLiteral: text.Append(token.text); break;
        case tokenInteger: text.AppendFormat("%d", token.integer); break;
        case tokenReal: text.AppendFormat("%e", token.real); break;
        }
    }
    return text;
}

CMacroProcessor::CMacroProcessor(const TScannerCallbacks& callbacks, const TParser& owner)
    : TParser(&owner), scanner(callbacks, owner) {
    scanner.FollowLineDirectives();
    int index = macroFile;
    for (const char* name : {"__FILE__", "__FILENAME__", "__FUNCTION__", "__LINE__", "__DATE__", "__TIME__"})
        CreateMacro(name).predefined = EPredefinedMacro(index++);
}

CMacro& CMacroProcessor::CreateMacro(std::string_view name) {
    RemoveMacro(name);
    TMacroTable::Entry* entry = macros_.FindOrInsert(name);
    if (!entry) throw std::bad_alloc();
    entry->value.name = entry->key;
    ++changes_;
    return entry->value;
}

CMacro& CMacroProcessor::DefineIntegerMacro(std::string_view name, int32_t value) {
    CMacro& macro = CreateMacro(name);
    AppendMadeUp(macro.body, tokenInteger).integer = value;
    return macro;
}

const CMacro* CMacroProcessor::FindMacro(std::string_view name) const {
    const TMacroTable::Entry* entry = macros_.Find(name);
    return entry ? &entry->value : nullptr;
}

const CMacro* CMacroProcessor::MacroOf(const TToken& token) const {
    const CMacro* macro = token.code == tokenIdentifier && !token.isExpanded ? FindMacro(token.text) : nullptr;
    return macro && (!macro->isForeign || usesForeignMacros) ? macro : nullptr;
}

bool CMacroProcessor::IsDefined(std::string_view name) {
    if (FindMacro(name)) return true;
    NoteOpenName(name);
    return false;
}

bool CMacroProcessor::RemoveMacro(std::string_view name) {
    TMacroTable::Entry* entry = macros_.Find(name);
    if (!entry) return false;
    macros_.Remove(entry);
    ++changes_;
    return true;
}

bool CMacroProcessor::PushSource(TTokenList* handBack, std::string_view name, std::string_view text, uint32_t mode) {
    if (scanner.IsOpen(name)) return false;
    DropEndToken(queue_);
    if (handBack) {
        DropEndToken(*handBack);
        queue_.InsertListHead(*handBack);
    }
    return scanner.PushInput(&queue_, name, text, mode);
}

bool CMacroProcessor::ShiftPositions(int from, int to, int column, TTokenList* waiting) {
    return scanner.ShiftPositions(from, to, column, {waiting, &queue_});
}

orx::sl::String CMacroProcessor::GetCurrentFilePath() const { return path::folderOf(scanner.GetFileName()); }

bool CMacroProcessor::GetPos(TSrcPos& pos) {
    pos = queue_.IsEmpty() ? scanner.GetTokenPos() : queue_.GetHead()->value.pos;
    return true;
}

bool CMacroProcessor::Tokenize() {
    if (const CMacro* macro = MacroOf(scanner.GetToken(0, skipNothing))) return ExpandUse(queue_, *macro, scanner);
    return MoveToken(scanner, queue_).code != tokenFailure;
}

}
