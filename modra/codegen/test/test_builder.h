#pragma once
// A module in the middle of a function, for tests that read the code and don't run it.

#include "common/model/buffer.h"
#include "interfaces/celko.h"
#include "modra/codegen/test/test_constants.h"

struct TestBuilder : TestConstants {
    using Operand = Ref<IKvCodeGenValue>;
    using Block = Ref<IKvBasicBlock>;

    const Ref<IKvCodeGenMgr> generator = com::get(*module, &IKvModule::get_CodeGenMgr);
    Ref<IKvFunction> f;
    Operand a, b;

    // int f(int a, int b) {
    explicit TestBuilder(ULONG_PTR codeWidth = 2, ULONG_PTR dataWidth = 2) {
        generator->put_CodeAddressSize(codeWidth);
        generator->put_DataAddressSize(dataWidth);
        f = function("f", EKvType_Int16, {EKvType_Int16, EKvType_Int16});
        enter(resultOf(*generator, &IKvCodeGenMgr::CreateFunctionBlock, f.get()), 0);
        com::check(f->put_Scope(begin().get()));
        const auto arguments = itemsOf(com::get(*f, &IKvFunction::get_ArgumentList));
        arguments[0]->put_Name(Bstr("a"));
        arguments[1]->put_Name(Bstr("b"));
        a = allocated(arguments[0]);
        b = allocated(arguments[1]);
        allocated(com::get(*f, &IKvFunction::get_RetVal));
    }

    Operand of(const Ref<IKvVariable>& place) const {
        return resultOf(*generator, &IKvCodeGenMgr::CreateVariableValue, place.get());
    }
    Operand allocated(const Ref<IKvVariable>& place) const {
        com::check(variables->AllocateVariable(place.get()));
        return of(place);
    }
    Operand local(const Type& type) const { return allocated(variable("x", type, EKvVariable_Local)); }
    Operand constant(const Value& value) const {
        const Operand operand = resultOf(*generator, &IKvCodeGenMgr::CreateValue);
        com::check(operand->SetConst(value.get()));
        return operand;
    }
    Operand constant(LONG value) const { return constant(number(value)); }
    static Operand copyOf(const Operand& value) { return resultOf(*value, &IKvCodeGenValue::Clone); }
    static Ref<IKvVariable> placeOf(const Operand& value) { return com::get(*value, &IKvCodeGenValue::get_Variable); }

    Operand apply(const Operand& left, EKvBinOp kind, const Operand& right) const {
        const Operand result = copyOf(left);
        com::check(operators->CodeGenBinaryOperator(kind, result.get(), copyOf(right).get()));
        return result;
    }
    void assign(const Operand& target, const Operand& source) const {
        com::check(moves->CodeGenMove(target.get(), source.get()));
    }
    void leave(const Operand& result) const { com::check(generator->Return(f.get(), result.get())); }

    Block block(const char* name) const { return resultOf(*generator, &IKvCodeGenMgr::CreateBasicBlock, Bstr(name)); }
    Block currentBlock() const { return com::get(*generator, &IKvCodeGenMgr::get_CurrentBlock); }
    void enter(const Block& next, LONG flags = EKvSetCurrentBlock_Link | EKvSetCurrentBlock_MoveToTail) const {
        com::check(generator->SetCurrentBlock(next.get(), flags, nullptr));
    }

    void compile(std::initializer_list<EKvTacStage> stages) const {
        for (EKvTacStage stage : stages)
            com::check(generator->Compile(stage));
    }
    // "0C 00 00 1F"
    std::string code(ULONG_PTR section = 0) const {
        compile({EKvTacStage_Hi, EKvTacStage_Mid, EKvTacStage_Lo});
        const auto buffer = com::make<CKvBuffer>();
        com::check(generator->ReadSection(section, buffer.get()));
        return hexOf(bytesOf(*buffer));
    }
    static std::string hexOf(std::span<const BYTE> bytes) {
        std::string hex;
        for (BYTE each : bytes)
            hex += text::format(hex.empty() ? "%02X" : " %02X", each);
        return hex;
    }
    std::string listing() const {
        return resultOf(*generator, &IKvCodeGenMgr::ToString,
                        com::create<IKvLangFormatter>(CLSID_KvCLangFormatter).get());
    }
};
