#include "common/pcode/instructions.h"

#include <gtest/gtest.h>

using namespace pcode;

namespace {

constexpr AddressWidths narrow{2, 2};
constexpr AddressWidths wide{3, 4};

TEST(Instructions, SizesForBothWidths) {
    struct {
        int opcode;
        const char* mnemonic;
        KvOperandKind kind;
        unsigned narrow, wide;
    } const cases[] = {
        {0x0A, "LOA8", KvOperandKind::DataAddress, 3, 5},
        {0x4A, "LOA8", KvOperandKind::IndirectDataAddress, 3, 5},
        {0x8A, "LOA8", KvOperandKind::Imm8, 2, 2},
        {0x8C, "LOA16", KvOperandKind::Imm16, 3, 3},
        {0xAE, "LOAB32", KvOperandKind::Imm32, 5, 5},
        {0x75, "STO32", KvOperandKind::IndirectDataAddress, 3, 5},
        {0x12, "CALL", KvOperandKind::CodeAddress, 3, 4},
        {0x1D, "JBE", KvOperandKind::CodeAddress, 3, 4},
        {0x1E, "SYSCALL", KvOperandKind::Imm8, 2, 2},
        {0x25, "SYSCALL2", KvOperandKind::Imm16, 3, 3},
        {0x21, "LEA", KvOperandKind::Imm16, 3, 5},
        {0x29, "LOABF", KvOperandKind::DataAddress, 4, 6},
        {0x6C, "LOBBFI", KvOperandKind::IndirectDataAddress, 4, 6},
        {0x2D, "MRGBF", KvOperandKind::DataAddress, 2, 2},
        {0x6D, "MRGBF", KvOperandKind::IndirectDataAddress, 2, 2},
        {0xE4, "MODI", KvOperandKind::None, 1, 1},
    };
    for (auto& [opcode, name, kind, narrowSize, wideSize] : cases) {
        SCOPED_TRACE(opcode);
        ASSERT_STREQ(mnemonic(opcode), name);
        EXPECT_EQ(operandKind(opcode), kind);
        EXPECT_EQ(instructionSize(opcode, narrow), narrowSize);
        EXPECT_EQ(instructionSize(opcode, wide), wideSize);
    }
}

TEST(Instructions, OpcodesThatDontExistHaveNoSize) {
    int defined = 0;
    for (int opcode = 0; opcode < 256; ++opcode) {
        defined += mnemonic(opcode) != nullptr;
        EXPECT_EQ(mnemonic(opcode) == nullptr, instructionSize(opcode, wide) == 0) << opcode;
    }
    EXPECT_EQ(defined, 85);
    for (int opcode : {0x00, 0x90, 0xA9, 0xB5, 0x06, 0x53, 0xFF})
        EXPECT_EQ(mnemonic(opcode), nullptr) << opcode;
}

TEST(Instructions, EncodedInstructionsDecodeToTheSameOperands) {
    struct {
        uint8_t opcode;
        uint32_t operand;
        uint8_t field;
        AddressWidths widths;
        std::vector<uint8_t> bytes;
    } const cases[] = {
        {CALL, 0x012345, 0, wide, {0x12, 0x45, 0x23, 0x01}},
        {LOA16, 0x1234, 0, narrow, {0x0C, 0x34, 0x12}},
        {LOABFI, 0x00010203, bitField(4, 5), wide, {0x2A, 0x35, 0x03, 0x02, 0x01, 0x00}},
        {MRGBF | Indirect, 0, bitField(16, 0), narrow, {0x6D, 0xF0}},
        {LEA, 0x8000, 0, narrow, {0x21, 0x00, 0x80}},
        {LOA32 | Immediate, 0xFFFFFFFF, 0, narrow, {0xB3, 0xFF, 0xFF, 0xFF, 0xFF}},
        {SYSCALL2, 543, 0, wide, {0x25, 0x1F, 0x02}},
    };
    for (auto& [opcode, operand, field, widths, bytes] : cases) {
        SCOPED_TRACE(mnemonic(opcode));
        std::vector<uint8_t> code;
        encode(code, widths, opcode, operand, field);
        EXPECT_EQ(code, bytes);

        Instruction read = decode(code, widths);
        EXPECT_EQ(read.size, bytes.size());
        EXPECT_EQ(read.operand, operand);
        EXPECT_EQ(read.field, field);

        code.pop_back();
        EXPECT_EQ(decode(code, widths).size, 0) << "cut instruction";
    }
    EXPECT_EQ(bitFieldCount(0x35), 4u);
    EXPECT_EQ(bitFieldFirst(0x35), 5u);
}

}
