#pragma once
// The code of the functions, or that of the initialisation: blocks that wait to be compiled, and the bytes so far.

#include "interfaces/modra.h"

#include <vector>

namespace modra {

class CKvBasicBlock;

class CKvCodeGenSection {
public:
    explicit CKvCodeGenSection(EKvFixup fixupKind) : fixupKind(fixupKind) {}
    CKvCodeGenSection(const CKvCodeGenSection&) = delete;
    CKvCodeGenSection& operator=(const CKvCodeGenSection&) = delete;

    const EKvFixup fixupKind;
    CKvBasicBlock* current = nullptr;
    std::vector<BYTE> code;

    // The order of the blocks is that of their code: one that doesn't jump falls into the next.
    CKvBasicBlock* first() const { return first_; }
    // From wherever it is listed.
    void moveToTail(CKvBasicBlock& block);
    // With their instructions. The bytes stay.
    void removeBlocks();

    bool isInit() const { return fixupKind == EKvFixup_Init; }
    uint32_t offset() const { return uint32_t(code.size()); }
    void emit(BYTE byte) { code.push_back(byte); }
    void emit(uint32_t number, uint32_t width) {
        for (; width; --width, number >>= 8)
            code.push_back(BYTE(number));
    }

private:
    void unlink(CKvBasicBlock& block);

    CKvBasicBlock* first_ = nullptr;
    CKvBasicBlock* last_ = nullptr;
};

}
