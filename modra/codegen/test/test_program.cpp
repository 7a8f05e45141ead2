#include "modra/codegen/test/test_program.h"

#include <regex>

namespace {

constexpr ULONG_PTR codeSection = 0, initSection = 1;

Ref<IKvCodeGenValue> copyOf(const Ref<IKvCodeGenValue>& value) { return resultOf(*value, &IKvCodeGenValue::Clone); }

struct Syscall {
    LONG number;
    std::string name, parameters, result;
};

// Syscall(255) !ladd(ByRef a As Dword, ByRef b As Dword) As Dword
std::vector<Syscall> syscallsOfMachine() {
    const std::string header = ProgramMachine::platformHeader();
    const std::regex declaration(R"(\nSyscall\((\d+)\) ([!\w]+)\((.*)\)(?: As (\w+))?)");
    std::vector<Syscall> found;
    for (std::sregex_iterator match(header.begin(), header.end(), declaration), end; match != end; ++match)
        found.push_back({std::stoi((*match)[1]), (*match)[2], (*match)[3], (*match)[4]});
    return found;
}

}

WithWidths::WithWidths(int dataBits) {
    com::check(generator->put_CodeAddressSize(dataBits == 16 ? 2 : 3));
    com::check(generator->put_DataAddressSize(ULONG_PTR(dataBits / 8)));
}

TestProgram::TestProgram() : WithWidths(GetParam()), device(GetParam() == 16 ? 16 : 24, GetParam()) {
    static const std::vector<Syscall> syscalls = syscallsOfMachine();
    for (const Syscall& each : syscalls)
        declareSyscall(each.number, each.name, each.parameters, each.result);

    com::check(generator->put_Section(initSection));
    const auto first = resultOf(*generator, &IKvCodeGenMgr::CreateBasicBlock, Bstr("!_init"));
    com::check(generator->SetCurrentBlock(first.get(), EKvSetCurrentBlock_MarkReachable, nullptr));
}

TestProgram::Type TestProgram::basicType(const std::string& name) const {
    if (name.starts_with("String")) return string(name == "String" ? 255 : std::stoul(name.substr(sizeof "String")));
    const std::map<std::string, Type> known = {{"", nothing},  {"Byte", byte},      {"Short", int16},
                                               {"Word", word}, {"Long", int32},     {"Dword", dword},
                                               {"Real", real}, {"Boolean", boolean}};
    return known.at(name);
}

void TestProgram::declareSyscall(LONG number, const std::string& name, const std::string& parameters,
                                 const std::string& result) {
    static const std::regex parameter(R"((ByRef )?\w+(?: As ([\w()]+))?)");
    const Ref<IKvFunctionType> draft = syscallDraft(basicType(result), {});
    for (std::sregex_iterator match(parameters.begin(), parameters.end(), parameter), end; match != end; ++match) {
        const Type type = basicType((*match)[2]);
        com::check(draft->AddArgumentType(((*match)[1].matched ? pointer(type, EKvType_Reference) : type).get()));
    }
    const auto type = registered(draft).as<IKvFunctionType>();
    const auto syscall = resultOf(*functions, &IKvFunctionMgr::CreateFunction, Bstr(name), type.get());
    com::check(syscall->put_Syscall(number));
    declare(syscall);
    platformSize_ = std::max(platformSize_, com::get(*type, &IKvFunctionType::get_StackFrameSize));
}

TestProgram::Operand TestProgram::global(const std::string& name, const Type& type) {
    const Ref<IKvVariable> made = variable(name, type);
    declare(made);
    com::check(variables->AllocateVariable(made.get()));
    com::check(type->ConstructVariable(made.get(), generator.get()));
    return named(name);
}

TestProgram::Operand TestProgram::constant(const Value& value) const {
    const Operand operand = resultOf(*generator, &IKvCodeGenMgr::CreateValue);
    com::check(operand->SetConst(value.get()));
    return operand;
}

TestProgram::Operand TestProgram::named(const std::string& name) const {
    const Operand operand = resultOf(*generator, &IKvCodeGenMgr::CreateValue);
    com::check(operand->SetSrcItem(com::get(*find(name), &IKvDecl::get_SrcItem).get()));
    return operand;
}

TestProgram::Operand TestProgram::apply(EKvUnOp kind, const Operand& operand) const {
    const Operand result = copyOf(operand);
    com::check(operators->CodeGenUnaryOperator(kind, result.get()));
    return result;
}

TestProgram::Operand TestProgram::apply(const Operand& left, EKvBinOp kind, const Operand& right) const {
    const Operand result = copyOf(left);
    com::check(operators->CodeGenBinaryOperator(kind, result.get(), copyOf(right).get()));
    return result;
}

TestProgram::Operand TestProgram::apply(const Operand& left, EKvRelOp kind, const Operand& right) const {
    const Operand result = copyOf(left);
    com::check(operators->CodeGenRelationalOperator(kind, result.get(), right.get()));
    return result;
}

TestProgram::Operand TestProgram::member(const Operand& whole, const char* name) const {
    const Operand result = copyOf(whole);
    com::check(operators->CodeGenMemberOperator(result.get(), Bstr(name)));
    return result;
}

void TestProgram::assign(const Operand& target, const Operand& source) const {
    com::check(moves->CodeGenMove(target.get(), source.get()));
}

void TestProgram::compile() {
    for (EKvTacStage stage : {EKvTacStage_Hi, EKvTacStage_Mid, EKvTacStage_Lo})
        com::check(generator->Compile(stage));
    localSize_ = std::max(localSize_, com::get(*variables, &IKvVariableMgr::get_LocalSize));
    com::check(variables->ClearLocals());
}

void TestProgram::define(const std::string& name, const std::function<void()>& body) {
    const Ref<IKvFunction> made = function(name);
    declare(made);
    com::check(generator->put_Section(codeSection));
    com::check(generator->ClearSection(codeSection));
    const auto block = resultOf(*generator, &IKvCodeGenMgr::CreateFunctionBlock, made.get());
    com::check(generator->SetCurrentBlock(block.get(), 0, nullptr));
    const Ref<IKvScope> scope = begin();
    com::check(made->put_Scope(scope.get()));
    com::check(generator->CreateBeginScopeTac(scope.get()));
    body();
    com::check(generator->Return(made.get(), nullptr));
    com::check(generator->CreateEndScopeTac(scope.get()));
    end();
    compile();
    com::check(generator->put_Section(initSection));
}

std::string TestProgram::failureOf(const std::function<void()>& body) {
    const std::string reason = outcomeOf([&] { return define("attempt", body), ""; });
    while (current() != TestModule::global())
        end();
    return reason;
}

void TestProgram::load() {
    compile();
    const Ref<IKvAllocInfo> sizes = com::get(*module, &IKvModule::get_AllocInfo);
    com::check(sizes->put_PlatformSize(platformSize_));
    com::check(sizes->put_GlobalSize(com::get(*variables, &IKvVariableMgr::get_GlobalSize)));
    com::check(sizes->put_LocalSize(localSize_));

    const auto file = com::create<IKvObjFile>(CLSID_KvObjFile);
    if (device.dataBits == 32)
        com::check(
            com::get(*file, &IKvObjFile::get_Header)->put_Flags(MOFA_FLAG_CODE24 | MOFA_FLAG_DATA32 | MOFA_FLAG_REG32));
    com::check(generator->ReadSection(initSection, resultOf(*file, &IKvObjFile::get_Section, MOFA_SECTION_INIT).get()));
    com::check(generator->ReadSection(codeSection, resultOf(*file, &IKvObjFile::get_Section, MOFA_SECTION_CODE).get()));
    com::check(module->Save(file.get()));

    const TemporaryFolder folder;
    com::check(file->Save(Bstr(folder / "program.obj"), EKvObjFileSave_Obj));
    device.load({folder / "program.obj"});
}

std::span<uint8_t> TestProgram::memoryOf(const std::string& name) {
    return device.machine->memory.bytes(device.addressOf(name), sizeOf(typeOf(named(name))));
}
