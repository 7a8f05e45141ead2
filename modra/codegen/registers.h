#pragma once
// The only place that emits loads and stores. It remembers what the registers hold, to load nothing twice.
//
// Its rule: memory holds every variable but the pending result, which is a temporary whose value is in A; and what a
// register is said to hold is true at every instruction.

#include "modra/codegen/value.h"

#include <optional>

namespace modra {

class CKvBitFieldType;
class FixupList;

class CKvRegisterMgr final : public Part<IKvRegisterMgr> {
public:
    explicit CKvRegisterMgr(Owner& owner) : Part(owner) {}

    bool holds(EKvReg reg, const Value& value) const;
    void load(const Value& value, EKvReg reg);
    void load(const Constant& constant, EKvReg reg);
    void load(CKvVariable& variable, EKvReg reg, EKvIndir mode);
    void LoadAddress(CKvAddress& address, EKvReg reg);
    // Into A an address of read-only data that only the linker knows; the place for it is added to `uses`.
    void loadLinkedPlace(FixupList& uses);
    // From A, or from AB when the variable is wider than A.
    void store(CKvVariable& variable, EKvIndir mode);

    // A has just got the variable's value. A temporary is stored only when it must be.
    void setResult(CKvVariable& variable);
    const CKvVariable* pendingResult() const { return pending_; }
    // Unless no instruction needs it any more; `idleUses` name it without reading it.
    void storeResult(uint32_t idleUses = 0);
    // Before an instruction that works on the registers alone.
    void prepareFor(BYTE opcode);
    // The pending result too.
    void forgetAll();

    HRESULT Clear() override;
    HRESULT IsLoaded(IKvCodeGenValue* value, EKvReg reg, VARIANT_BOOL* result) override;
    HRESULT Load(IKvCodeGenValue* value, EKvReg reg) override;
    HRESULT LoadConst(IKvValue* value, EKvReg reg) override;
    HRESULT LoadRDataAddress(IKvRData* data, EKvReg reg) override;
    HRESULT LoadVariable(IKvVariable* variable, EKvReg reg, EKvIndir mode) override;
    HRESULT StoreVariable(IKvVariable* variable, EKvIndir mode) override;
    HRESULT SetResult(IKvVariable* variable) override;

private:
    // Extended to 32 bits by its own sign. Zero is the one number that integers and floats share.
    struct Number {
        uint32_t bits;
        bool isFloat;
        bool operator==(const Number&) const = default;
    };

    // The latest few: a long run of `a = 0; b = 0; ...` must not make each step slower.
    class Variables {
    public:
        bool contains(const CKvVariable& variable) const;
        void add(const CKvVariable& variable);
        void removeOverlapping(const CKvVariable& written, const CKvVariable* spared = nullptr);
        void clear() { count_ = 0; }

    private:
        const CKvVariable* latest_[32];
        size_t count_ = 0;
    };

    struct Content {
        std::optional<Number> number;
        const CKvAddress* address = nullptr;
        const CKvVariable* pointer = nullptr; // it holds what this one refers to
        Variables variables;

        bool holds(const CKvVariable& variable, EKvIndir mode) const;
        void note(const CKvVariable& variable, EKvIndir mode);
        void forget();
    };

    static std::optional<Number> numberOf(const Constant& constant);
    bool isWide() const;
    uint32_t widthOf(EKvReg reg) const;
    BYTE loadOpcode(EKvReg reg, uint32_t size, bool isSigned) const;
    void emit(BYTE opcode, EKvIndir mode, const CKvVariable& variable);
    void extendToPair(const CKvTypeRoot& type);
    Content& overwrite(EKvReg reg);
    void storeBitField(const CKvVariable& variable, EKvIndir mode, const CKvBitFieldType& field);
    void forgetWhatChanges(const CKvVariable& written, EKvIndir mode, EKvReg source);

    Content contents_[3]; // by EKvReg
    CKvVariable* pending_ = nullptr;
};

}
