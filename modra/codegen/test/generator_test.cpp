#include "interfaces/mofa.h"
#include "modra/codegen/test/test_builder.h"

using com::check;
using com::get;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct Generator : testing::Test, TestBuilder {
    static Ref<IKvAddress> addressOf(const Block& block) { return get(*block, &IKvBasicBlock::get_Address); }
    static bool isReachable(const Block& block) { return get(*block, &IKvBasicBlock::get_IsReachable); }
    static std::vector<ULONG_PTR> fixupsOf(const Block& block) {
        std::vector<ULONG_PTR> places;
        for (const auto& fixup : itemsOf(get(*addressOf(block), &IKvAddress::get_FixupList)))
            places.push_back(get(*fixup, &IKvFixup::get_Address));
        return places;
    }

    // a || b
    Operand either() const {
        const Block decided = block("!_or_true");
        const Operand chain = copyOf(a);
        check(generator->TrueJump(chain.get(), decided.get()));
        check(chain->SetBoolOr(decided.get()));
        check(chain->put_LastOperand(b.get()));
        return chain;
    }
    void markLine(LONG line, const char* path = "a.kc") const {
        check(generator->CreateLineInfoTac(Bstr(path), line, 0));
    }
    void fill(size_t bytes) const {
        while (bytes--)
            check(generator->CreateOpcodeTac(0xC1));
    }
    Ref<IKvRData> table(ULONG_PTR size) const {
        const auto zeros = resultOf(*constants, &IKvConstMgr::CreateValue, ofSize(size).get(), nullptr);
        return resultOf(*constants, &IKvConstMgr::CreateRData, zeros.get());
    }
    std::string failure() const {
        return outcomeOf([&] { return code(); });
    }
};

}

TEST_F(Generator, ListsAndCompilesASum) {
    leave(apply(a, EKvBinOp_Add, b));
    EXPECT_EQ(listing(), "?F:f 1\n"
                         "\tBinOp\t_tmp_var_1 = a + b\r\n"
                         "\tReturn\tf (_tmp_var_1)\r\n"
                         "\t->\treturn\n"
                         ". . . . . . . . . . . . . .\n"
                         "!_unreachable 2\n"
                         "\t[unreachable]\n");
    compile({EKvTacStage_Hi, EKvTacStage_Mid});
    EXPECT_THAT(listing(), HasSubstr("\tLoadAB\ta, b\r\n\tOpcode\tADD\r\n\tSetRes\t_tmp_var_1\r\n"
                                     "\tLoad\tA, _tmp_var_1\r\n\tStore ind\t"));
    EXPECT_THAT(listing(), HasSubstr(" f:3 (refs: 1)\r\n\tOpcode\tRET\r\n"));
    EXPECT_EQ(code(), "0C 00 00 0F 02 00 C6 51 04 00 1F");

    const TestBuilder wide(3, 4);
    wide.leave(wide.apply(wide.a, EKvBinOp_Add, wide.b));
    EXPECT_EQ(wide.code(), "31 00 00 00 00 32 02 00 00 00 C6 51 04 00 00 00 1F");
}

TEST_F(Generator, RegistersRememberWhatTheyHold) {
    const auto registers = get(*module, &IKvModule::get_RegisterMgr);
    const auto wide = image(dword, 0x01020304);
    const auto holds = [&](const Operand& value, EKvReg reg) {
        return resultOf(*registers, &IKvRegisterMgr::IsLoaded, value.get(), reg) != VARIANT_FALSE;
    };
    size_t known = 0;
    const auto emitted = [&](HRESULT result) {
        check(result);
        const auto buffer = com::make<CKvBuffer>();
        check(generator->ReadSection(0, buffer.get()));
        const auto fresh = bytesOf(*buffer).subspan(known);
        known += fresh.size();
        return hexOf(fresh);
    };
    EXPECT_EQ(emitted(registers->Load(a.get(), EKvReg_A)), "0C 00 00");
    EXPECT_EQ(emitted(registers->Load(a.get(), EKvReg_A)), "");
    EXPECT_EQ(emitted(registers->LoadVariable(placeOf(b).get(), EKvReg_B, EKvIndir_Direct)), "0F 02 00");
    EXPECT_TRUE(holds(a, EKvReg_A) && holds(b, EKvReg_B) && !holds(a, EKvReg_B));
    EXPECT_EQ(emitted(registers->StoreVariable(placeOf(b).get(), EKvIndir_Direct)), "11 02 00");
    EXPECT_TRUE(holds(b, EKvReg_A) && !holds(b, EKvReg_B));
    EXPECT_EQ(emitted(registers->LoadConst(wide.get(), EKvReg_AB)), "AE 04 03 02 01");
    EXPECT_FALSE(holds(a, EKvReg_A));
    EXPECT_EQ(emitted(registers->LoadConst(wide.get(), EKvReg_A)), "8C 04 03");
    EXPECT_EQ(emitted(registers->SetResult(placeOf(a).get())), "11 00 00"); // no temporary
    EXPECT_TRUE(holds(a, EKvReg_A));
    EXPECT_EQ(emitted(registers->Clear()), "");
    EXPECT_FALSE(holds(a, EKvReg_A));
}

// do { a = a - 1; } while (a || b); return a;
TEST_F(Generator, JumpsThroughAProxyGoToItsTarget) {
    const Block loop = block("!_do_loop"), test = block("!_do_cond"), behind = block("!_do_end");
    enter(loop);
    assign(a, apply(a, EKvBinOp_Sub, constant(1)));
    enter(test);
    check(generator->TrueJump(either().get(), loop.get()));
    enter(behind);
    leave(a);

    EXPECT_THAT(listing(), HasSubstr("\tJmp\tJNE -> !_do_loop 2\r\n\t->\t!_jmp_follow 6\n\t->\t!_do_loop 2\n"));
    EXPECT_THAT(listing(), HasSubstr("\tJmp\tJNE -> !_do_loop 2\r\n\t->\t!_jmp_follow 7\n"));
    EXPECT_THAT(listing(), HasSubstr("!_do_loop 2\n\t[proxy]\n"));
    EXPECT_EQ(code(), "0C 00 00 8E 01 C7 11 00 00 0C 00 00 8E 00 C0 15 00 00 0C 02 00 8E 00 C0 15 00 00 0C 00 00 "
                      "51 04 00 1F");
    EXPECT_THAT(fixupsOf(loop), ElementsAre(16, 25));
    EXPECT_EQ(get(*addressOf(loop), &IKvAddress::get_Address), 0u);
}

TEST_F(Generator, ALongWayOfDeadBlocksComesToLifeAtOnce) {
    leave(a);
    const Block first = block("first"), proxy = block("proxy"), last = block("last");
    enter(first);
    for (int i = 0; i < 200'000; ++i)
        enter(block("between"));
    check(currentBlock()->Link(proxy.get()));
    check(proxy->put_ProxyTargetBlock(last.get()));
    EXPECT_FALSE(isReachable(last));

    first->put_IsReachable(VARIANT_TRUE);
    last->put_IsReachable(VARIANT_FALSE);
    EXPECT_TRUE(isReachable(last));
    EXPECT_EQ(last->put_ProxyTargetBlock(proxy.get()), E_INVALIDARG);
}

TEST_F(Generator, WhatIsMadeWhileLockedLeavesNoCodeEvenInAMovedRange) {
    const Block step = block("!_for_loop");
    enter(step, EKvSetCurrentBlock_MoveToTail);
    generator->LockEmission();
    generator->LockEmission();
    assign(a, either());
    generator->UnlockEmission();
    EXPECT_TRUE(get(*generator, &IKvCodeGenMgr::get_IsEmissionLocked));
    generator->UnlockEmission();
    EXPECT_EQ(currentBlock(), step);
    fill(1);

    const Block body = block("body");
    enter(body, EKvSetCurrentBlock_MarkReachable);
    check(generator->CreateOpcodeTac(0xC2));
    EXPECT_EQ(generator->LinkBlockRangeToTail(body.get(), step.get()), E_INVALIDARG);
    check(generator->LinkBlockRangeToTail(step.get(), body.get()));
    EXPECT_EQ(code(), "C2 C1");
    EXPECT_EQ(generator->UnlockEmission(), E_UNEXPECTED);
}

TEST_F(Generator, NegationsComeOffTogether) {
    const auto kindOfA = [&] { return get(*a, &IKvCodeGenValue::get_Kind); };
    for (EKvCodeGenValue kind : {EKvCodeGenValue_BoolNot, EKvCodeGenValue_BoolNotNot, EKvCodeGenValue_BoolNot}) {
        a->SetBoolNot();
        EXPECT_EQ(kindOfA(), kind);
        EXPECT_EQ(get(*a, &IKvCodeGenValue::get_BoolNotKind), EKvCodeGenValue_Variable);
        EXPECT_EQ(get(*a, &IKvCodeGenValue::get_Type), boolean);
    }
    a->ClearBoolNot();
    EXPECT_EQ(kindOfA(), EKvCodeGenValue_Variable);
    EXPECT_EQ(get(*a, &IKvCodeGenValue::get_Type), int16);
}

TEST_F(Generator, ALineWithoutCodeHasNoRecord) {
    markLine(1);
    markLine(2);
    fill(1);
    markLine(2, "A.KC");
    fill(1);
    markLine(3);
    enter(block("next"));
    markLine(4);
    fill(1);
    EXPECT_THAT(listing(), testing::StartsWith("?F:f 1\n\t@ a.kc(3)\r\n\tOpcode"));
    code();

    std::vector<std::pair<LONG, ULONG_PTR>> records;
    for (const auto& record : itemsOf(get(*lines, &IKvLineInfoMgr::get_LineInfoList)))
        records.emplace_back(get(*get(*record, &IKvLineInfo::get_SrcPos), &IKvSrcPos::get_Line),
                             get(*record, &IKvLineInfo::get_Address));
    EXPECT_THAT(records, ElementsAre(testing::Pair(2, 0), testing::Pair(4, 2)));
}

TEST_F(Generator, TheInitialisationHasItsOwnBlocksAndFixupsAndNoLines) {
    generator->put_Section(1);
    const Block start = block("!global_initializer");
    enter(start, EKvSetCurrentBlock_MarkReachable);
    markLine(7);
    check(generator->Jump(start.get()));
    EXPECT_EQ(code(1), "13 00 00");

    EXPECT_EQ(get(*addressOf(start), &IKvAddress::get_Flags), MOFA_ADDR_DEFINED | MOFA_ADDR_CODE | MOFA_ADDR_INIT);
    const auto fixup = get(*get(*addressOf(start), &IKvAddress::get_FixupList), &IKvFixupList::get_Head);
    EXPECT_EQ(get(*fixup, &IKvFixup::get_Kind), EKvFixup_Init);
    EXPECT_EQ(countOf(get(*lines, &IKvLineInfoMgr::get_LineInfoList)), 0u);
    EXPECT_EQ(get(*get(*generator, &IKvCodeGenMgr::get_ErrorSrcPos), &IKvSrcPos::get_Line), 7);
}

TEST_F(Generator, AMissingStandardFunctionIsReportedOnItsLine) {
    const Operand x = local(real);
    markLine(3);
    assign(a, b);
    markLine(4, "b.kh");
    assign(x, apply(x, EKvBinOp_Add, x));
    markLine(5);
    EXPECT_EQ(generator->Compile(EKvTacStage_Hi), HRESULT_FROM_WIN32(1168));
    EXPECT_EQ(failure(), "std function '!fadd' not found");
    const auto place = get(*generator, &IKvCodeGenMgr::get_ErrorSrcPos);
    EXPECT_EQ(get(*place, &IKvSrcPos::get_FilePath), "b.kh");
    EXPECT_EQ(get(*place, &IKvSrcPos::get_Line), 4);
}

TEST_F(Generator, AJumpTableCountsFromItsFirstBlock) {
    const Block otherwise = block("default"), one = block("case"), other = block("case");
    for (const Block& each : {otherwise, one, other}) {
        fill(0x10);
        enter(each);
    }
    const LONG values[] = {3, -2};
    IKvBasicBlock* const blocks[] = {other.get(), one.get()};
    const auto data = table(12);
    check(generator->CreateSwitchTac(data.get(), 2, values, blocks, one.get(), otherwise.get()));
    code();
    EXPECT_EQ(hexOf(bytesOf(*get(*data, &IKvRData::get_Value))), "00 00 02 00 03 00 20 00 FE FF 10 00");

    check(generator->CreateSwitchTac(table(11).get(), 2, values, blocks, one.get(), nullptr));
    EXPECT_EQ(generator->Compile(EKvTacStage_Lo), HRESULT_FROM_WIN32(13));
}

TEST_F(Generator, AJumpTableMustStandBehindItsBlocksAndReachThem) {
    const Block start = currentBlock(), later = block("default");
    check(generator->CreateSwitchTac(table(4).get(), 0, nullptr, nullptr, nullptr, later.get()));
    EXPECT_EQ(failure(), "jump table refers to a block without an address");

    generator->ClearSection(0);
    enter(start);
    fill(0x10000);
    enter(later);
    check(generator->CreateSwitchTac(table(4).get(), 0, nullptr, nullptr, start.get(), later.get()));
    EXPECT_EQ(failure(), "switch is too large for its jump table");
}

TEST_F(Generator, APageEntersItsCodeBehindAnInstructionWithEmptyRegisters) {
    assign(a, constant(1));
    const ULONG_PTR mark = get(*currentBlock(), &IKvBasicBlock::get_LastTac);
    assign(b, constant(1));
    const auto label = resultOf(*generator, &IKvCodeGenMgr::CreateLabel, Bstr("!html_code_0"));
    const Ref<IKvAddress> entry = addressOf(get(*label, &IKvLabel::get_BasicBlock));
    entry->put_Flags(EKvAddressFlag_IsSet);
    check(generator->CreateHtmlLabelAddressTac(currentBlock().get(), mark, label.get()));

    EXPECT_EQ(code(), "8C 01 00 11 00 00 8C 01 00 11 02 00");
    EXPECT_EQ(get(*entry, &IKvAddress::get_Address), 6u);
    EXPECT_EQ(get(*currentBlock(), &IKvBasicBlock::get_LastTac), 0u);
    EXPECT_EQ(generator->CreateHtmlLabelAddressTac(currentBlock().get(), mark, label.get()), E_INVALIDARG);
}

TEST_F(Generator, MisuseFails) {
    const Operand empty = resultOf(*generator, &IKvCodeGenMgr::CreateValue);
    const Block target = block("target");
    EXPECT_EQ(generator->SetCurrentBlock(nullptr, 0, nullptr), E_POINTER);
    EXPECT_EQ(generator->Jump(nullptr), E_POINTER);
    EXPECT_EQ(generator->Jump(TestBuilder().block("foreign").get()), E_INVALIDARG);
    EXPECT_EQ(generator->TrueJump(empty.get(), target.get()), E_POINTER);
    EXPECT_EQ(generator->CreateRegLoadTac(empty.get(), EKvReg_A), E_POINTER);
    EXPECT_EQ(generator->CreateRegLoadTac(a.get(), EKvReg(3)), E_INVALIDARG);
    EXPECT_EQ(generator->CreateJmpTac(EKvJmp(11), target.get()), E_INVALIDARG);
    EXPECT_EQ(generator->CreateCallTac(f.get(), nullptr, a.get(), nullptr, nullptr, nullptr), HRESULT_FROM_WIN32(87));
    EXPECT_EQ(generator->CreateCallShadowTac(this), E_INVALIDARG);
    EXPECT_TRUE(get(*currentBlock(), &IKvBasicBlock::get_IsEmpty));

    generator->ClearSection(0);
    EXPECT_EQ(generator->CreateOpcodeTac(0x1F), E_UNEXPECTED);
    EXPECT_EQ(generator->Return(nullptr, nullptr), E_UNEXPECTED);
}

TEST(GeneratorLifetime, WaitingInstructionsDontKeepTheirModuleButAValueDoes) {
    const Ref<IKvValue> witness = com::make<CKvValue>();
    const auto moduleLives = [&] { return witness->AddRef(), witness->Release() > 1; };
    Ref<IKvCodeGenValue> value;
    {
        const TestBuilder m;
        check(m.global()->put_Context(Variant(witness.get())));
        m.assign(m.local(m.string(40)), m.constant(m.literal("long enough to need memory of its own")));
        value = m.copyOf(m.a);
        check(value->SetBoolAnd(m.block("!_and_false").get()));
        check(value->put_LastOperand(m.b.get()));
        check(m.generator->CreateRegLoadTac(value.get(), EKvReg_A));
    }
    EXPECT_TRUE(moduleLives());
    value = nullptr;
    EXPECT_FALSE(moduleLives());
}
