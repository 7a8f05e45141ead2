#include "wexo/test/watch_fixture.h"

#include <algorithm>

using namespace std::literals;

namespace {

class Language final : public com::Object<IKvLangFormatter> {
public:
    explicit Language(EKvLang language) : language_(language) {}
    HRESULT get_Language(EKvLang* language) override { return returnValue(language_, language); }
    HRESULT Format(IKvType*, BSTR, BSTR, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatType(IKvType*, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatSimpleType(EKvType, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatItem(IKvSrcItem*, IKvDecl*, LONG, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatValue(IKvValue*, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatCodeGenValue(IKvCodeGenValue*, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatUnaryOperator(EKvUnOp, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatBinaryOperator(EKvBinOp, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT FormatRelationalOperator(EKvRelOp, LONG, BSTR*) override { return E_NOTIMPL; }

private:
    const EKvLang language_;
};

}

WatchFixture::WatchFixture() {
    const Type integer = simple(EKvType_Int16);
    const Type state = enumeration("state_t", {{"STATE_IDLE", 0}, {"STATE_BUSY", 1}, {"STATE_LOST", -2}});
    const auto point = named(EKvType_StructB, "point").as<IKvStructType>();
    point->AddMember(Bstr("x"), integer.get(), 0, nullptr);
    point->AddMember(Bstr("y"), integer.get(), 2, nullptr);
    point->Complete();
    const auto node = named(EKvType_Struct, "node").as<IKvStructType>();
    node->AddMember(Bstr("value"), integer.get(), 0, nullptr);
    node->AddMember(Bstr("next"), pointer(node).get(), 2, nullptr);
    node->AddMember(Bstr("bits"), bitField(integer, 4, 3).get(), 4, nullptr);
    node->Complete();

    variable("i", integer, 10, {1});
    variable("zero", integer, 12, {0});
    variable("flag", simple(EKvType_Bool), 14, {1});
    variable("state", state, 16, {1});
    variable("r", simple(EKvType_Float), 18, {0, 0x4020});
    variable("a", array(integer, 4), 100, {10, 20, 30, 40});
    variable("b", array(integer, 3, EKvType_ArrayB), 110, {0x0203, 3, 2, 0});
    variable("m", array(array(integer, 3), 2), 120, {11, 12, 13, 21, 22, 23});
    variable("origin", point, 140, {3, 4});
    variable("center", pointer(point, EKvType_Reference), 150, {140});
    variable("count", pointer(integer, EKvType_Reference), 152, {104});
    variable("q", pointer(integer), 154, {102});
    variable("qs", array(pointer(integer), 2), 156, {100, 120});
    variable("first", node, 40000, {7, 40010, 0x0150});
    variable("second", node, 40010, {8, 0, 0x0030});
    variable("p", pointer(node), 160, {40000});
    variable("s", string(5), 200, "\3\5abcde");
    variable("rubbish", string(3), 210, "\xF0\x01xyz!");
    variable("chars", array(simple(EKvType_Int8), 8), 220, "abc\0def"sv);

    const auto functions = com::get(*module, &IKvModule::get_FunctionMgr);
    declare(com::call(*functions, &IKvFunctionMgr::CreateFunction, Bstr("main"), function(integer, {}).get()));
    declareObject(point);
    speak(EKvLang_HtmlC); // which may name the types of both languages
}

void WatchFixture::declare(const Ref<IKvSrcItem>& item) {
    const auto scope = com::get(*com::get(*module, &IKvModule::get_ScopeMgr), &IKvScopeMgr::get_GlobalScope);
    com::call(*com::get(*module, &IKvModule::get_DeclMgr), &IKvDeclMgr::CreateDecl, EKvDecl_Definition, EKvLang_C,
              item.get(), scope.get(), nullptr, 0, 0, nullptr);
}

void WatchFixture::variable(const char* name, const Type& type, uint16_t address, std::initializer_list<int> words) {
    std::string bytes;
    for (const int word : words)
        bytes += {char(word), char(word >> 8)};
    variable(name, type, address, bytes);
}

void WatchFixture::variable(const char* name, const Type& type, uint16_t address, std::string_view bytes) {
    const auto variables = com::get(*module, &IKvModule::get_VariableMgr);
    const auto addresses = com::get(*module, &IKvModule::get_AddressMgr);
    const auto created =
        com::call(*variables, &IKvVariableMgr::CreateVariable, EKvVariable_Global, Bstr(name), type.get(), nullptr);
    const auto place = com::call(*addresses, &IKvAddressMgr::CreateAddress, EKvAddress_Data, Bstr(name));
    place->put_Address(address);
    created->put_Address(place.get());
    declare(created);
    std::ranges::copy(bytes, memory_.begin() + address);
}

// sys.timer, sys.name, sys.corner and the write-only sys.secret
void WatchFixture::declareObject(const Type& point) {
    const auto functions = com::get(*module, &IKvModule::get_FunctionMgr);
    const auto sys = com::call(*functions, &IKvFunctionMgr::CreateObject, Bstr("sys"));
    const auto accessor = [&](const Type& result, const std::vector<Type>& arguments) {
        return com::call(*functions, &IKvFunctionMgr::CreateFunction, Bstr("accessor"),
                         function(result, arguments, EKvCallConv_Syscall).get());
    };
    const auto property = [&](const char* name, IKvFunction* getter, IKvFunction* setter) {
        sys->AddMember(com::call(*functions, &IKvFunctionMgr::CreateProperty, Bstr(name), getter, setter).get());
    };
    const auto readable = [&](const char* name, const Type& type, LONG syscall, std::vector<BYTE> bytes) {
        const auto getter = accessor(type, {});
        getter->put_Syscall(syscall);
        property(name, getter.get(), nullptr);
        properties_[syscall] = std::move(bytes);
    };
    readable("timer", simple(EKvType_UInt8), 5, {50});
    readable("name", string(8), 6, {2, 8, 'o', 'k'});
    readable("corner", point, 7, {5, 0, 6, 0});
    property("secret", nullptr, accessor(simple(EKvType_Void), {simple(EKvType_UInt8)}).get());
    declare(sys);
}

void WatchFixture::speak(EKvLang language) { watch->put_LangFormatter(com::make<Language>(language).get()); }

HRESULT WatchFixture::add(IKvWatchProgram& program, const std::string& word) {
    const auto among = [&](std::initializer_list<std::string_view> words) {
        const auto found = std::ranges::find(words, word);
        return found == words.end() ? -1 : LONG(found - words.begin());
    };
    if (LONG op = among({"neg", "not", "&", "->"}); op >= 0) return program.AddUnaryOperator(EKvUnOp(op));
    if (LONG op = among({"+", "-", "*", "/", "%", "<<", ">>", "and", "xor", "or", "[]"}); op >= 0)
        return program.AddBinaryOperator(EKvBinOp(op));
    if (LONG op = among({"=", "<>", "<", "<=", ">", ">="}); op >= 0) return program.AddRelationalOperator(EKvRelOp(op));
    if (LONG kind = among({"<v>", "<b>", "<i1>", "<u1>", "<i2>", "<u2>"}); kind >= 0)
        return program.AddPushType(simple(EKvType(kind)).get());
    if (word == "cast") return program.AddCastOperator();
    if (word == "sizeof(") return program.AddPreSizeofOperator();
    if (word == ")") return program.AddSizeofOperator();
    if (word == "||") return program.AddLogicalOrOperator();
    if (word == "&&") return program.AddLogicalAndOperator();
    if (word == "?:") return program.AddConditionalOperator();
    if (word == "array") return program.AddArrayElementCountOperator(EKvType_ArrayB);
    if (word == "string") return program.AddStringMaxLengthOperator();
    if (word[0] == '.') return program.AddMemberOperator(Bstr(word.substr(1)));
    return isalpha(word[0]) ? program.AddPushIdentifier(Bstr(word)) : program.AddPushConst(literal(word).get());
}

Ref<IKvValue> WatchFixture::literal(const std::string& word) const {
    const auto constants = com::get(*module, &IKvModule::get_ConstMgr);
    if (word[0] == '"') return com::call(*constants, &IKvConstMgr::CreateStringValue, &word[1], word.size() - 2);
    if (word.find('.') != word.npos) return com::call(*constants, &IKvConstMgr::CreateFloatValue, std::stof(word));
    return com::call(*constants, &IKvConstMgr::CreateIntValue, std::stoi(word));
}

void WatchFixture::compile(std::string_view words) {
    const Ref<IKvWatchProgram> program = watch.as<IKvWatchProgram>();
    program->Clear();
    for (const std::string& word : text::split(words, ' '))
        if (!word.empty()) com::check(add(*program, word));
}

Ref<IKvWatchValue> WatchFixture::prepare(std::string_view words) {
    compile(words);
    return com::call(*watch, &IKvWatch::Prepare, module.get(), 0);
}

std::string WatchFixture::shown(std::string_view words) try {
    prepare(words);
    return fetchedText(*watch, *module, *reader, [&](const auto& request) { return serve(request); });
} catch (const com::ComError& error) {
    return text::format("%d: %s", error.code() & 0xFFFF, error.description());
}

std::vector<BYTE> WatchFixture::serve(const LateReader::Request& request) const {
    if (request.getter != LateReader::noGetter) return properties_.at(request.getter);
    const BYTE* const start = &memory_.at(request.address);
    return {start, start + (request.size == LateReader::wholeString ? 2 + *start : request.size)};
}
