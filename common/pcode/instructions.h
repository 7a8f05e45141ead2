#pragma once
// The instruction set that compilers write, linkers move, disassemblers show and the machine runs.
//
// An instruction is one opcode byte and its operand, little-endian. Loads and stores have up to three forms, chosen by
// the opcode's top two bits:
//   LOA16             0x0C  the data address of the value follows
//   LOA16 | Indirect  0x4C  the data address of a pointer to the value follows
//   LOA16 | Immediate 0x8C  the value itself follows
// A and B are the two registers; AB is the pair that holds a 32-bit value where data addresses have 16 bits.

#include <cstdint>
#include <span>
#include <vector>

namespace pcode {

enum Opcode : uint8_t {
    // Loads of A and B: 8, 16 or 32 bits; those ending in I extend the sign.
    LOA8 = 0x0A,
    LOA8I = 0x0B,
    LOA16 = 0x0C,
    LOB8 = 0x0D,
    LOB8I = 0x0E,
    LOB16 = 0x0F,
    LOA16I = 0x31,
    LOB16I = 0x32,
    LOA32 = 0x33,
    LOB32 = 0x34,
    LOAB32 = 0x2E,
    // Stores of A; they have no immediate form.
    STO8 = 0x10,
    STO16 = 0x11,
    STO32 = 0x35,
    STOAB32 = 0x2F,
    // Bit fields of a 16-bit word; a bitField() byte stands before the data address. MRGBF has that byte alone: it puts
    // the field value in A into the word in B and leaves the new word in A.
    LOABF = 0x29,
    LOABFI = 0x2A,
    LOBBF = 0x2B,
    LOBBFI = 0x2C,
    MRGBF = 0x2D,

    // A code address follows. Conditions are those of the last CMP; G and L compare signed, A and B unsigned.
    CALL = 0x12,
    JMP = 0x13,
    JZ = 0x14,
    JNZ = 0x15,
    JG = 0x16,
    JGE = 0x17,
    JA = 0x18,
    JAE = 0x19,
    JL = 0x1A,
    JLE = 0x1B,
    JB = 0x1C,
    JBE = 0x1D,
    SYSCALL = 0x1E,  // an 8-bit number follows
    SYSCALL2 = 0x25, // a 16-bit number follows
    RET = 0x1F,
    HALT = 0x20,
    LEA = 0x21, // A = the data address that follows

    // A = A op B, without an operand.
    XCG = 0x26,
    EXT32I = 0x30,
    CMP = 0xC0,
    NEG = 0xC1,
    NOT = 0xC2,
    AND = 0xC3,
    OR = 0xC4,
    XOR = 0xC5,
    ADD = 0xC6,
    SUB = 0xC7,
    MUL = 0xC8,
    DIV = 0xC9,
    DIVI = 0xE2,
    MOD = 0xE3,
    MODI = 0xE4,
    SHL = 0xE7,
    SHR = 0xE8,
};

constexpr uint8_t Indirect = 0x40;
constexpr uint8_t Immediate = 0x80;
constexpr uint8_t operationBits = 0x3F;

// How an operand is shown. Its size follows from it but for LEA, SYSCALL2 and the bit-field instructions, so ask
// instructionSize() for that.
enum class KvOperandKind : uint8_t {
    None = 0,
    CodeAddress = 1,
    DataAddress = 2,
    IndirectDataAddress = 3,
    Imm8 = 4,
    Imm16 = 5,
    Imm32 = 6,
};

// Bytes of a code address (2 or 3) and of a data address (2 or 4).
struct AddressWidths {
    uint8_t code = 2;
    uint8_t data = 2;
};

// Null for an opcode that doesn't exist. All forms of an instruction share their mnemonic.
const char* mnemonic(uint8_t opcode);
KvOperandKind operandKind(uint8_t opcode);
// The whole instruction's bytes, opcode included; 0 for an opcode that doesn't exist.
unsigned instructionSize(uint8_t opcode, AddressWidths widths);

// The byte that names `count` bits (1 to 16) from bit `first` (0 to 15) of a word: 4 bits from bit 5 are 0x35.
constexpr uint8_t bitField(unsigned count, unsigned first) { return uint8_t((count - 1) << 4 | (first & 15)); }
constexpr unsigned bitFieldFirst(uint8_t field) { return field & 15; }
constexpr unsigned bitFieldCount(uint8_t field) { return (field >> 4) + 1u; }

struct Instruction {
    uint8_t opcode = 0;
    uint8_t size = 0;     // 0 when the opcode doesn't exist or the code ends inside the instruction
    uint8_t field = 0;    // bit-field instructions: their bitField() byte
    uint32_t operand = 0; // the address, value or syscall number; 0 without one
};

// The instruction at the start of `code`.
Instruction decode(std::span<const uint8_t> code, AddressWidths widths);
// Appends an instruction; operand bits beyond its width are dropped.
void encode(std::vector<uint8_t>& code, AddressWidths widths, uint8_t opcode, uint32_t operand = 0, uint8_t field = 0);

}
