#include "modra/codegen/opcodes.h"

#include "system/com.h"

namespace modra {

using namespace pcode;

namespace {

constexpr struct {
    Opcode opcode;
    EKvJmp inverse;
} jumps[] = {
    {JMP, EKvJmp_Jmp}, {JZ, EKvJmp_Jne}, {JNZ, EKvJmp_Je}, {JL, EKvJmp_Jge}, {JLE, EKvJmp_Jg}, {JG, EKvJmp_Jle},
    {JGE, EKvJmp_Jl},  {JB, EKvJmp_Jae}, {JBE, EKvJmp_Ja}, {JA, EKvJmp_Jbe}, {JAE, EKvJmp_Jb},
};
constexpr const char* registerNames[] = {"A", "B", "AB"};
constexpr const char* modeNames[] = {"dir", "ind", "imm"};

template <class Enum> Enum below(size_t count, Enum value) {
    if (ULONG(value) >= count) throw com::ComError(E_INVALIDARG);
    return value;
}

}

EKvJmp checked(EKvJmp jump) { return below(std::size(jumps), jump); }
EKvReg checked(EKvReg reg) { return below(std::size(registerNames), reg); }
EKvIndir checked(EKvIndir mode) { return below(std::size(modeNames), mode); }

BYTE JumpOpcode(EKvJmp jump) { return jumps[jump].opcode; }

EKvJmp inverse(EKvJmp jump) {
    if (jump == EKvJmp_Jmp) throw com::ComError(E_INVALIDARG);
    return jumps[jump].inverse;
}

const char* ListingName(BYTE opcode) {
    if (opcode == JZ) return "JE";
    if (opcode == JNZ) return "JNE";
    const bool isListed = (opcode >= CALL && opcode <= JBE) || opcode == RET || opcode == XCG || opcode >= CMP;
    return isListed ? mnemonic(opcode) : nullptr;
}

const char* RegisterName(EKvReg reg) { return registerNames[reg]; }
const char* IndirName(EKvIndir mode) { return modeNames[mode]; }

}
