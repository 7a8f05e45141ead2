#include "common/pcode/instructions.h"

#include <array>

namespace pcode {

namespace {

struct Entry {
    const char* mnemonic = nullptr;
    KvOperandKind kind = KvOperandKind::None;
};
using OpcodeTable = std::array<Entry, 256>;

constexpr OpcodeTable makeTable() {
    OpcodeTable table;
    auto stores = [&](const char* mnemonic, uint8_t opcode) {
        table[opcode] = {mnemonic, KvOperandKind::DataAddress};
        table[opcode | Indirect] = {mnemonic, KvOperandKind::IndirectDataAddress};
    };
    auto loads = [&](const char* mnemonic, uint8_t opcode, KvOperandKind immediate) {
        stores(mnemonic, opcode);
        table[opcode | Immediate] = {mnemonic, immediate};
    };
    auto single = [&](const char* mnemonic, uint8_t opcode, KvOperandKind kind = KvOperandKind::None) {
        table[opcode] = {mnemonic, kind};
    };

    using enum KvOperandKind;
    loads("LOA8", LOA8, Imm8);
    loads("LOA8I", LOA8I, Imm8);
    loads("LOA16", LOA16, Imm16);
    loads("LOB8", LOB8, Imm8);
    loads("LOB8I", LOB8I, Imm8);
    loads("LOB16", LOB16, Imm16);
    loads("LOA16I", LOA16I, Imm16);
    loads("LOB16I", LOB16I, Imm16);
    loads("LOA32", LOA32, Imm32);
    loads("LOB32", LOB32, Imm32);
    loads("LOAB32", LOAB32, Imm32);
    stores("STO8", STO8);
    stores("STO16", STO16);
    stores("STO32", STO32);
    stores("STOAB32", STOAB32);
    // The bit-field loads and MRGBF come in the same two forms as the stores.
    stores("LOABF", LOABF);
    stores("LOABFI", LOABFI);
    stores("LOBBF", LOBBF);
    stores("LOBBFI", LOBBFI);
    stores("MRGBF", MRGBF);

    single("CALL", CALL, CodeAddress);
    single("JMP", JMP, CodeAddress);
    single("JZ", JZ, CodeAddress);
    single("JNZ", JNZ, CodeAddress);
    single("JG", JG, CodeAddress);
    single("JGE", JGE, CodeAddress);
    single("JA", JA, CodeAddress);
    single("JAE", JAE, CodeAddress);
    single("JL", JL, CodeAddress);
    single("JLE", JLE, CodeAddress);
    single("JB", JB, CodeAddress);
    single("JBE", JBE, CodeAddress);
    single("SYSCALL", SYSCALL, Imm8);
    single("SYSCALL2", SYSCALL2, Imm16);
    single("RET", RET);
    single("HALT", HALT);
    single("LEA", LEA, Imm16);
    single("XCG", XCG);
    single("EXT32I", EXT32I);
    single("CMP", CMP);
    single("NEG", NEG);
    single("NOT", NOT);
    single("AND", AND);
    single("OR", OR);
    single("XOR", XOR);
    single("ADD", ADD);
    single("SUB", SUB);
    single("MUL", MUL);
    single("DIV", DIV);
    single("DIVI", DIVI);
    single("MOD", MOD);
    single("MODI", MODI);
    single("SHL", SHL);
    single("SHR", SHR);
    return table;
}

constexpr OpcodeTable table = makeTable();

constexpr bool loadsBitField(uint8_t operation) { return operation >= LOABF && operation <= LOBBFI; }

// Bytes of the address, value or number, without the opcode and a bit-field byte.
unsigned operandSize(uint8_t opcode, AddressWidths widths) {
    switch (opcode & operationBits) {
    case LEA: return widths.data;
    case MRGBF: return 0;
    }
    switch (table[opcode].kind) {
    case KvOperandKind::None: return 0;
    case KvOperandKind::CodeAddress: return widths.code;
    case KvOperandKind::DataAddress:
    case KvOperandKind::IndirectDataAddress: return widths.data;
    case KvOperandKind::Imm8: return 1;
    case KvOperandKind::Imm16: return 2;
    case KvOperandKind::Imm32: return 4;
    }
    return 0;
}

bool hasFieldByte(uint8_t opcode) {
    uint8_t operation = opcode & operationBits;
    return loadsBitField(operation) || operation == MRGBF;
}

}

const char* mnemonic(uint8_t opcode) { return table[opcode].mnemonic; }
KvOperandKind operandKind(uint8_t opcode) { return table[opcode].kind; }

unsigned instructionSize(uint8_t opcode, AddressWidths widths) {
    if (!mnemonic(opcode)) return 0;
    return 1 + hasFieldByte(opcode) + operandSize(opcode, widths);
}

Instruction decode(std::span<const uint8_t> code, AddressWidths widths) {
    if (code.empty()) return {};
    Instruction result{.opcode = code[0]};
    unsigned size = instructionSize(result.opcode, widths);
    if (size == 0 || size > code.size()) return result;

    result.size = uint8_t(size);
    unsigned at = 1;
    if (hasFieldByte(result.opcode)) result.field = code[at++];
    for (unsigned shift = 0; at < size; ++at, shift += 8)
        result.operand |= uint32_t(code[at]) << shift;
    return result;
}

void encode(std::vector<uint8_t>& code, AddressWidths widths, uint8_t opcode, uint32_t operand, uint8_t field) {
    code.push_back(opcode);
    if (hasFieldByte(opcode)) code.push_back(field);
    for (unsigned left = operandSize(opcode, widths); left > 0; --left, operand >>= 8)
        code.push_back(uint8_t(operand));
}

}
