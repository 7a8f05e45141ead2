// The very bytes of loads, stores, merges and calls. a lies at 0, b at 2, the result's reference at 4, the rest behind.

#include "modra/codegen/test/test_builder.h"

#include <functional>

using com::check;
using com::get;

namespace {

struct Code : TestBuilder {
    using TestBuilder::TestBuilder;

    void load(const Operand& value, EKvReg reg = EKvReg_A) const {
        check(generator->CreateRegLoadTac(value.get(), reg));
    }
    Operand sum() const { return apply(a, EKvBinOp_Add, b); }
    Operand reference(const Type& type) const { return local(pointer(type, EKvType_Reference)); }
    Operand part(const Operand& whole, ULONG_PTR offset, const Type& type) const {
        const Operand result = copyOf(whole);
        check(operators->CodeGenOffsetOperator(result.get(), offset, type.get()));
        return result;
    }

    Ref<IKvFunction> syscall(LONG index, const char* name, const Type& result, std::initializer_list<Type> parameters) {
        const auto type = registered(syscallDraft(result, parameters)).as<IKvFunctionType>();
        const auto made = resultOf(*functions, &IKvFunctionMgr::CreateFunction, Bstr(name), type.get());
        made->put_Syscall(index);
        check(decls->CreateDecl(EKvDecl_Definition, EKvLang_C, made.get(), global().get(), nullptr, 0, 0, nullptr,
                                nullptr));
        return made;
    }
    // Gives the result of a function that has one.
    Operand call(const Ref<IKvFunction>& callee, const Operand& first = {}, const Operand& second = {}) const {
        Ref<IKvVariable> result;
        if (const auto slot = get(*callee, &IKvFunction::get_RetVal))
            result = resultOf(*variables, &IKvVariableMgr::CreateTempVariable,
                              pointedTo(get(*slot, &IKvSrcItem::get_Type)).get());
        check(generator->CreateCallTac(callee.get(), result.get(), first.get(), second.get(), nullptr, nullptr));
        return result ? of(result) : nullptr;
    }
    // Numbers 1 and 2.
    void declareStrings() {
        const Type text = pointer(string(255), EKvType_Reference);
        syscall(1, "!strcpy", nothing, {text, text});
        syscall(2, "!strcat", nothing, {text, text});
    }
};

struct Row {
    const char* what;
    std::function<void(Code&)> build;
    const char* bytes; // or the failure
    ULONG_PTR dataWidth = 2;
};

void expectCode(std::initializer_list<Row> rows) {
    for (const Row& row : rows) {
        Code m(2, row.dataWidth);
        EXPECT_EQ(outcomeOf([&] { return row.build(m), m.code(); }), row.bytes) << row.what;
    }
}

}

TEST(Registers, ChooseTheirInstructionBySizeAndSign) {
    expectCode({
        {"a long constant into A", [](Code& m) { m.load(m.constant(0x12345678)); }, "8C 78 56"},
        {"and into AB", [](Code& m) { m.load(m.constant(0x12345678), EKvReg_AB); }, "AE 78 56 34 12"},
        {"and into a wide B", [](Code& m) { m.load(m.constant(0x12345678), EKvReg_B); }, "B4 78 56 34 12", 4},
        {"signed into AB", [](Code& m) { m.load(m.constant(-2), EKvReg_AB); }, "8B FE 30"},
        {"unsigned into AB", [](Code& m) { m.load(m.local(m.word), EKvReg_AB); }, "0C 06 00 8D 00"},
        {"a long bit field into AB", [](Code& m) { m.load(m.local(m.bitField(m.int32, 1, 3)), EKvReg_AB); },
         "2A 21 06 00 30"},
        {"into a bit field", [](Code& m) { m.assign(m.local(m.bitField(m.byte, 3, 2)), m.a); },
         "0C 00 00 0D 06 00 2D 13 10 06 00"},
        {"three bytes", [](Code& m) { m.load(m.local(m.ofSize(3))); }, "cannot load value into register"},
        {"and back",
         [](Code& m) {
             m.generator->CreateRegStoreVariableTac(m.placeOf(m.local(m.ofSize(3))).get(), EKvIndir_Direct);
         },
         "cannot store value from register"},
    });
}

TEST(Registers, LoadNothingTwiceAndNothingStale) {
    expectCode({
        {"the same variable", [](Code& m) { m.load(m.a), m.load(m.a, EKvReg_B), m.load(m.a); }, "0C 00 00 0F 00 00"},
        {"unless it is narrower", [](Code& m) { m.load(m.a), m.load(m.a); }, "31 00 00 00 00 31 00 00 00 00", 4},
        {"what was stored", [](Code& m) { m.assign(m.b, m.a), m.load(m.b); }, "0C 00 00 11 02 00"},
        {"what has changed since",
         [](Code& m) { m.load(m.a, EKvReg_B), m.assign(m.a, m.constant(5)), m.load(m.a, EKvReg_B); },
         "0F 00 00 8C 05 00 11 00 00 0F 00 00"},
        {"or a byte of it", [](Code& m) { m.assign(m.part(m.a, 1, m.byte), m.a), m.load(m.a); },
         "0C 00 00 10 01 00 0C 00 00"},
        {"or may have, through a reference",
         [](Code& m) { m.load(m.a, EKvReg_B), m.assign(m.reference(m.int16), m.b), m.load(m.a, EKvReg_B); },
         "0F 00 00 0C 02 00 51 06 00 0F 00 00"},
        {"what a reference may refer to",
         [](Code& m) {
             const auto r = m.reference(m.int16);
             m.load(r, EKvReg_B), m.load(r, EKvReg_B), m.assign(m.a, m.b), m.load(r, EKvReg_B);
         },
         "4F 06 00 0C 02 00 11 00 00 4F 06 00"},
        {"1 is not 1.0", [](Code& m) { m.load(m.constant(1)), m.load(m.constant(m.fraction(1))); },
         "8B 01 B3 00 00 80 3F", 4},
        {"0 is 0.0", [](Code& m) { m.load(m.constant(0)), m.load(m.constant(m.fraction(0))); }, "8B 00", 4},
    });
}

TEST(Registers, StoreAResultOnlyWhenItIsStillNeeded) {
    expectCode({
        {"by nobody", [](Code& m) { m.sum(), m.load(m.constant(1)); }, "0C 00 00 0F 02 00 C6 8B 01"},
        {"in B", [](Code& m) { m.load(m.sum(), EKvReg_B); }, "0C 00 00 0F 02 00 C6 11 06 00 0F 06 00"},
        {"in the next block",
         [](Code& m) {
             const auto sum = m.sum();
             m.enter(m.block("next")), m.load(sum);
         },
         "0C 00 00 0F 02 00 C6 11 06 00 0C 06 00"},
        {"behind a call",
         [](Code& m) {
             const auto sum = m.sum();
             m.call(m.syscall(20, "s", m.nothing, {})), m.load(sum);
         },
         "0C 00 00 0F 02 00 C6 11 06 00 1E 14 0C 06 00"},
        {"as the call's argument only", [](Code& m) { m.call(m.syscall(300, "s", m.nothing, {m.int16}), m.sum()); },
         "0C 00 00 0F 02 00 C6 11 00 00 25 2C 01"},
    });
}

TEST(Merges, SaveTemporariesWhereThatIsSafe) {
    expectCode({
        {"offsets add up",
         [](Code& m) { m.load(m.part(m.part(m.reference(m.ofSize(9)), 2, m.ofSize(7)), 4, m.int16)); },
         "0C 06 00 8E 06 C6 11 08 00 4C 08 00"},
        {"x = x + y appends",
         [](Code& m) {
             m.declareStrings();
             const auto x = m.local(m.string(2)), y = m.local(m.string(2));
             m.assign(x, m.apply(x, EKvBinOp_Add, y));
         },
         "8C 06 00 11 00 00 8C 0A 00 11 02 00 1E 02"},
        {"x = y + x needs a temporary, with its header",
         [](Code& m) {
             m.declareStrings();
             const auto x = m.local(m.string(2)), y = m.local(m.string(2));
             m.assign(x, m.apply(y, EKvBinOp_Add, x));
         },
         "8C 00 04 11 0E 00 8C 0E 00 11 00 00 8C 0A 00 11 02 00 1E 01 8C 0E 00 11 00 00 8C 06 00 11 02 00 1E 02 "
         "8C 06 00 11 00 00 8C 0E 00 11 02 00 1E 01"},
        {"a function writes to a local",
         [](Code& m) { m.assign(m.local(m.int16), m.call(m.function("g", EKvType_Int16))); },
         "8C 06 00 11 FF FF 12 FF FF"},
        {"but not to a global",
         [](Code& m) { m.assign(m.allocated(m.variable("x", m.int16)), m.call(m.function("g", EKvType_Int16))); },
         "8C 06 00 11 FF FF 12 FF FF 0C 06 00 11 00 00"},
    });
}

TEST(Calls, NameTheLibraryOfASystemCallOnce) {
    Code m;
    const auto open = m.syscall(7, "open", m.nothing, {});
    open->put_Tdl(Bstr("disk.tdl"));
    m.call(open);
    m.call(open);
    EXPECT_EQ(m.code(), "1E 07 1E 07");
    const auto names = get(*m.files, &IKvFileMgr::get_LibFileNameList);
    EXPECT_EQ(get(*names, &IKvFileNameList::get_Count), 1u);
    EXPECT_EQ(get(*names, &IKvFileNameList::get_Item, 0), "disk.tdl");
}

TEST(Calls, GiveBackTheRoomOfAConvertedArgument) {
    Code m;
    const auto callee = m.syscall(7, "s", m.nothing, {m.pointer(m.int32, EKvType_Reference)});
    for (int i = 0; i < 10; ++i)
        m.call(callee, m.sum());
    m.code();
    EXPECT_EQ(get(*m.variables, &IKvVariableMgr::get_LocalSize), 6u + 4);
}
