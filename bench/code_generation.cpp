#include "interfaces/modra.h"
#include "system/properties.h"
#include "system/text.h"

#include <benchmark/benchmark.h>

using com::check;
using com::get;

namespace {

// Does what the C compiler asks of the code generator, without reading a source.
class Builder {
public:
    using Operand = Ref<IKvCodeGenValue>;

    Builder() {
        check(types->GetSimpleType(EKvType_Int16, number.put()));
        Ref<IKvFunctionType> draft;
        Ref<IKvType> registered;
        check(types->CreateFunctionType(draft.put()));
        check(draft->put_ReturnType(number.get()));
        check(draft->AddArgumentType(number.get()));
        check(draft->AddArgumentType(number.get()));
        check(types->RegisterType(draft.get(), registered.put()));
        functionType = registered.as<IKvFunctionType>();
        total = variable(EKvVariable_Global, number.get());
        check(constants->CreateIntValue(10, ten.put()));
    }

    // int sum(int first, int count) {
    void beginFunction() {
        check(functions->CreateFunction(name, functionType.get(), function.put()));
        Ref<IKvBasicBlock> block;
        check(generator->CreateFunctionBlock(function.get(), block.put()));
        check(generator->SetCurrentBlock(block.get(), 0, nullptr));
        check(function->put_Scope(openScope().get()));
        const Ref<IKvVariableList> arguments = get(*function, &IKvFunction::get_ArgumentList);
        first = get(*arguments, &IKvVariableList::get_Head);
        count = get(*arguments, &IKvVariableList::get_Tail);
        for (const Ref<IKvVariable>& each : {first, count, get(*function, &IKvFunction::get_RetVal)})
            check(variables->AllocateVariable(each.get()));
    }

    //     return total;
    // }
    void endFunction() {
        markLine();
        check(generator->Return(function.get(), of(total).get()));
        closeScope();
        for (EKvTacStage stage : {EKvTacStage_Hi, EKvTacStage_Mid, EKvTacStage_Lo})
            check(generator->Compile(stage));
        check(generator->ClearSection(0));
        check(variables->ClearLocals());
    }

    Ref<IKvVariable> addLocal(IKvType* type) {
        markLine();
        const Ref<IKvVariable> local = variable(EKvVariable_Local, type);
        check(generator->CreateAllocTac(local.get()));
        return local;
    }

    // total = total + addend;
    void addSum(const Ref<IKvVariable>& addend) {
        markLine();
        check(moves->CodeGenMove(of(total).get(), apply(of(total), EKvBinOp_Add, of(addend)).get()));
    }

    // if (total > 10) {
    //     total = total + addend;
    // }
    void addIf(const Ref<IKvVariable>& addend) {
        markLine();
        const Ref<IKvBasicBlock> behind = block();
        check(generator->FalseJump(compare(of(total), EKvRelOp_Gt, of(ten)).get(), behind.get()));
        openScope();
        addSum(addend);
        closeScope();
        enter(behind);
    }

    // int i = first;
    // while (i < first + count) {
    //     if ...
    //     i = i + 10;
    // }
    void addLoop() {
        const Ref<IKvVariable> i = addLocal(number.get());
        check(moves->CodeGenMove(of(i).get(), of(first).get()));
        markLine();
        const Ref<IKvBasicBlock> test = block(), behind = block();
        enter(test);
        const Operand limit = apply(of(first), EKvBinOp_Add, of(count));
        check(generator->FalseJump(compare(of(i), EKvRelOp_Lt, limit).get(), behind.get()));
        openScope();
        addIf(i);
        markLine();
        check(moves->CodeGenMove(of(i).get(), apply(of(i), EKvBinOp_Add, of(ten)).get()));
        closeScope();
        check(generator->Jump(test.get()));
        check(generator->SetCurrentBlock(behind.get(), EKvSetCurrentBlock_MoveToTail, nullptr));
    }

    const Ref<IKvModule> module = com::create<IKvModule>(CLSID_KvModule);
    const Ref<IKvTypeMgr> types = get(*module, &IKvModule::get_TypeMgr);
    Ref<IKvVariable> first;

private:
    Ref<IKvVariable> variable(EKvVariable kind, IKvType* type) {
        Ref<IKvVariable> made;
        check(variables->CreateVariable(kind, name, type, get(*scopes, &IKvScopeMgr::get_CurrentScope).get(),
                                        made.put()));
        return made;
    }
    Operand of(const Ref<IKvVariable>& variable) {
        return get(*generator, &IKvCodeGenMgr::CreateVariableValue, variable.get());
    }
    Operand of(const Ref<IKvValue>& constant) {
        Operand value = get(*generator, &IKvCodeGenMgr::CreateValue);
        check(value->SetConst(constant.get()));
        return value;
    }
    Operand apply(Operand left, EKvBinOp op, const Operand& right) {
        check(operators->CodeGenBinaryOperator(op, left.get(), right.get()));
        return left;
    }
    Operand compare(Operand left, EKvRelOp op, const Operand& right) {
        check(operators->CodeGenRelationalOperator(op, left.get(), right.get()));
        return left;
    }
    Ref<IKvBasicBlock> block() { return get(*generator, &IKvCodeGenMgr::CreateBasicBlock, blockName); }
    void enter(const Ref<IKvBasicBlock>& block) {
        check(
            generator->SetCurrentBlock(block.get(), EKvSetCurrentBlock_Link | EKvSetCurrentBlock_MoveToTail, nullptr));
    }
    void markLine() { check(generator->CreateLineInfoTac(path, ++line, 0)); }
    Ref<IKvScope> openScope() {
        Ref<IKvScope> scope;
        check(scopes->BeginScope(path, line, 0, scope.put()));
        check(generator->CreateBeginScopeTac(scope.get()));
        return scope;
    }
    void closeScope() {
        markLine();
        check(generator->CreateEndScopeTac(get(*scopes, &IKvScopeMgr::get_CurrentScope).get()));
        check(scopes->EndScope(path, line, 1, nullptr));
    }

    const Ref<IKvConstMgr> constants = get(*module, &IKvModule::get_ConstMgr);
    const Ref<IKvVariableMgr> variables = get(*module, &IKvModule::get_VariableMgr);
    const Ref<IKvFunctionMgr> functions = get(*module, &IKvModule::get_FunctionMgr);
    const Ref<IKvScopeMgr> scopes = get(*module, &IKvModule::get_ScopeMgr);
    const Ref<IKvOperatorMgr> operators = get(*module, &IKvModule::get_OperatorMgr);
    const Ref<IKvMoveMgr> moves = get(*module, &IKvModule::get_MoveMgr);
    const Ref<IKvCodeGenMgr> generator = get(*module, &IKvModule::get_CodeGenMgr);
    const Bstr path = "/home/user/projects/sums/program.kc", name = "sum", blockName = "!_if_false";
    Ref<IKvType> number;
    Ref<IKvFunctionType> functionType;
    Ref<IKvFunction> function;
    Ref<IKvVariable> count, total;
    Ref<IKvValue> ten;
    LONG line = 0;
};

void reportTimePer(const char* unit, benchmark::State& state, int64_t count) {
    state.counters[unit] = {double(count), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert};
}

// With the model's share: its functions, scopes, variables and line records.
void tenLineFunctions(benchmark::State& state) {
    for (auto _ : state) {
        Builder builder;
        for (int64_t left = state.range(); left; --left) {
            builder.beginFunction();
            builder.addLoop();
            builder.endFunction();
        }
    }
    reportTimePer("line", state, state.range() * 10);
}
BENCHMARK(tenLineFunctions)->Arg(800)->Arg(8'000)->Unit(benchmark::kMillisecond);

template <void (Builder::*add)(const Ref<IKvVariable>&)> void oneFunction(benchmark::State& state) {
    for (auto _ : state) {
        Builder builder;
        builder.beginFunction();
        for (int64_t left = state.range(); left; --left)
            (builder.*add)(builder.first);
        builder.endFunction();
    }
    reportTimePer("statement", state, state.range());
}
BENCHMARK(oneFunction<&Builder::addSum>)->Arg(1'000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(oneFunction<&Builder::addIf>)->Arg(1'000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// char buffer[n];
void localArray(benchmark::State& state) {
    for (auto _ : state) {
        Builder builder;
        Ref<IKvArrayType> array;
        const Ref<IKvType> character = get(*builder.types, &IKvTypeMgr::GetSimpleType, EKvType_Int8);
        check(builder.types->GetArrayType(EKvType_Array, character.get(), ULONG_PTR(state.range()), array.put()));
        builder.beginFunction();
        builder.addLocal(array.get());
        builder.endFunction();
    }
}
BENCHMARK(localArray)->Arg(2)->Arg(60'000)->Unit(benchmark::kMicrosecond);

}
