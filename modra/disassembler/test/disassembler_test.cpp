#include "common/model/buffer.h"
#include "modra/storage/test/contents.h"
#include "system/text.h"

#include <gtest/gtest.h>

class Disassembler : public testing::Test {
protected:
    std::string shown(std::vector<BYTE> code, ULONG_PTR address = 0) {
        dasm->put_Code(com::make<CKvBuffer>(std::move(code)).get());
        Bstr opcode, operand;
        ULONG_PTR size = 99;
        const HRESULT result = dasm->Disassemble(address, opcode.put(), operand.put(), &size);
        if (FAILED(result)) return failureText(result);
        return text::format("%d|%s|%s%s", size, opcode.view(), operand.view(), result == S_FALSE ? "end" : "");
    }

    const Ref<IKvDasm> dasm = com::create<IKvDasm>(u"modra.KvDasm");
};

TEST_F(Disassembler, ShowsCodeWithoutAModule) {
    EXPECT_EQ(dasm->Disassemble(0, nullptr, nullptr, nullptr), HRESULT(0x8007139F));
    const std::pair<std::vector<BYTE>, const char*> cases[] = {
        {{0x4A, 0x00, 0x01}, "3|LOA8|[@0100] (?)"},
        {{0x8C, 0x10, 0x00}, "3|LOA16|imm 16 (0010) "},
        {{0x29, 0x32, 0x04, 0x00}, "4|LOABF|02:05 @0004 (?)"},
        {{0x12, 0x34, 0x12}, "3|CALL|@1234 (?)"},
        {{0x1E, 5}, "2|SYSCALL|5 (?)"},
        {{0x1F}, "1|RET|"},
        {{}, "0||end"},
        {{0x12, 0x34}, "800701E7 instruction is beyound code section bounds"},
    };
    for (const auto& [code, expected] : cases)
        EXPECT_EQ(shown(code), expected);
    EXPECT_EQ(shown({0x1F, 0x09}, 1), "8007000D invalid Opcode 0x09 at address 0x00000001");
}

TEST_F(Disassembler, KnowsTheSizesOfInstructionsForEachWidth) {
    auto sizes = [&] {
        ULONG_PTR count = 0, sum = 0;
        for (ULONG_PTR opcode = 0, size = 0; opcode < 256; ++opcode)
            if (dasm->GetInstructionSize(BYTE(opcode), &size) == S_OK) ++count, sum += size;
        return text::format("%d of %d bytes", count, sum);
    };
    EXPECT_EQ(dasm->put_CodeAddressSize(4), E_INVALIDARG);
    EXPECT_EQ(dasm->put_DataAddressSize(3), E_INVALIDARG);
    EXPECT_EQ(sizes(), "85 of 224 bytes");
    dasm->put_CodeAddressSize(3);
    dasm->put_DataAddressSize(4);
    EXPECT_EQ(sizes(), "85 of 314 bytes");
    ULONG_PTR size = 0;
    EXPECT_EQ(failureText(dasm->GetInstructionSize(0, &size)), "8007000D invalid Opcode 0x00");
}
