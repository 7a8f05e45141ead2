#pragma once
// Three-address code. An instruction belongs to its block until it is compiled: then it is replaced by simpler ones
// (lowering.cpp, calls.cpp) or, at stage Lo, by P-code (emission.cpp). Their texts are in listing.cpp.

#include "modra/codegen/value.h"
#include "modra/parts/position.h"

#include <array>
#include <vector>

namespace modra {

class BinaryOperator;
class CKvFunction;
class CKvLabel;
class CKvRData;
class FixupList;
class Listing;
class Mover;
class RelationalOperator;
class UnaryOperator;

class CKvTac {
public:
    CKvTac(const CKvTac&) = delete;
    CKvTac& operator=(const CKvTac&) = delete;
    virtual ~CKvTac() = default;

    CKvTac* previous = nullptr;
    CKvTac* next = nullptr;
    ULONG_PTR serial = 0;
    const EKvTac kind : 8;
    const EKvTacStage stage : 8;
    uint16_t size = 0; // of the whole object

    CKvVariable* destination() const { return destination_; }
    virtual std::span<Value> operands() { return {}; }

    // Each variable that it names counts it as a use, from the first of these to the second.
    void HoldVariables();
    void ReleaseVariables();
    // Gives the temporaries their room, just before their first use.
    void AllocateVariables(CKvModule& module);

    // What it creates follows it in the block.
    virtual void Compile(CKvModule& module, CKvBasicBlock& block) = 0;
    virtual std::u16string ToString(Listing& listing) const = 0;

protected:
    CKvTac(EKvTac kind, EKvTacStage stage, CKvVariable* destination = nullptr)
        : kind(kind), stage(stage), destination_(destination) {}

    void SetDst(CKvVariable* destination);
    // The next one that is no mark of a line or a scope.
    CKvTac* NextSignificant() const;
    // The next one, if it has that kind and its first operand is this one's result, which nothing else needs.
    CKvTac* onlyReader(EKvTac wanted) const;
    // Writes to the reader's destination from now on, and removes the reader.
    void absorb(CKvTac& reader, CKvBasicBlock& block);

    CKvVariable* destination_;
};

// What an instruction keeps of a value. E_POINTER for one without a type.
Value operandFrom(const Value& value);

template <size_t count> class TacWithOperands : public CKvTac {
public:
    std::span<Value> operands() final { return operands_; }

protected:
    template <class... Values>
    TacWithOperands(EKvTac kind, EKvTacStage stage, CKvVariable* destination, const Values&... values)
        : CKvTac(kind, stage, destination), operands_{operandFrom(values)...} {}

    std::array<Value, count> operands_;
};

class TacWithList : public CKvTac {
public:
    std::span<Value> operands() final { return operands_; }

protected:
    TacWithList(EKvTac kind, EKvTacStage stage, CKvVariable* destination, std::vector<Value> values);

    void AddOperand(const Value& value);

    std::vector<Value> operands_;
};

#define TAC_METHODS                                                                                                    \
    void Compile(CKvModule& module, CKvBasicBlock& block) override;                                                    \
    std::u16string ToString(Listing& listing) const override

class CKvMoveTac final : public TacWithOperands<1> {
public:
    CKvMoveTac(Mover& mover, CKvVariable& target, const Value& source);
    TAC_METHODS;

private:
    Mover& mover_;
};

class CKvUnOpTac final : public TacWithOperands<1> {
public:
    CKvUnOpTac(UnaryOperator& op, CKvVariable& target, const Value& operand);
    TAC_METHODS;

private:
    UnaryOperator& operator_;
};

class CKvBinOpTac final : public TacWithOperands<2> {
public:
    CKvBinOpTac(BinaryOperator& op, CKvVariable& target, const Value& left, const Value& right);
    TAC_METHODS;

private:
    BinaryOperator& operator_;
};

class CKvRelOpTac final : public TacWithOperands<2> {
public:
    CKvRelOpTac(RelationalOperator& op, const Value& left, const Value& right);
    TAC_METHODS;

private:
    RelationalOperator& operator_;
};

class CKvStrCatTac final : public TacWithList {
public:
    CKvStrCatTac(CKvVariable& target, std::vector<Value> pieces)
        : TacWithList(EKvTac_StrCat, EKvTacStage_Hi, &target, std::move(pieces)) {}
    TAC_METHODS;

private:
    void MergeFollowing(CKvBasicBlock& block);
    bool canJoinIn(CKvVariable& target, std::span<const Value> morePieces = {}) const;
};

// The address of what lies at an offset from the base, which is a variable.
class CKvOffsTac final : public TacWithOperands<2> {
public:
    CKvOffsTac(CKvVariable& target, const Value& base, const Value& offset)
        : TacWithOperands(EKvTac_Offs, EKvTacStage_Mid, &target, base, offset) {}
    TAC_METHODS;

private:
    void MergeFollowing(CKvModule& module, CKvBasicBlock& block);
};

class CKvCallTac final : public TacWithList {
public:
    CKvCallTac(CKvFunction& function, CKvVariable* target, std::vector<Value> arguments)
        : TacWithList(EKvTac_Call, EKvTacStage_Hi, target, std::move(arguments)), function(function) {}
    TAC_METHODS;

    CKvFunction& function;
    const std::vector<Value>& arguments() const { return operands_; }

private:
    void MergeFollowingMove(CKvBasicBlock& block);
    bool hasRoomOfResult(const CKvVariable& target) const;
    bool canWriteEarly(const CKvVariable& target) const;
    void convert(CKvModule& module, size_t index, CKvTypeRoot& type);
    void prepareReference(CKvModule& module, size_t index);
    CKvTypeRoot& typeOfCopy(CKvModule& module, CKvTypeRoot& wanted, const Value& argument) const;
    void passArguments(CKvModule& module);
    void passSystemArguments(CKvModule& module);
    void pass(CKvModule& module, size_t index);
};

// Keeps a call's variables in use until the call is emitted: the callee has their addresses.
class CKvCallShadowTac final : public TacWithList {
public:
    explicit CKvCallShadowTac(const CKvCallTac& call)
        : TacWithList(EKvTac_CallShadow, EKvTacStage_Lo, call.destination(), call.arguments()),
          function_(call.function) {}
    TAC_METHODS;

private:
    CKvFunction& function_;
};

class CKvInvokeTac final : public CKvTac {
public:
    explicit CKvInvokeTac(CKvFunction& function) : CKvTac(EKvTac_Invoke, EKvTacStage_Lo), function_(function) {}
    TAC_METHODS;

private:
    CKvFunction& function_;
};

class CKvLoadRDataTac final : public CKvTac {
public:
    CKvLoadRDataTac(EKvStdFunc function, CKvVariable& target, CKvRData& data)
        : CKvTac(EKvTac_LoadRData, EKvTacStage_Hi, &target), function_(function), data_(data) {}
    TAC_METHODS;

private:
    EKvStdFunc function_;
    CKvRData& data_;
};

class CKvReturnTac final : public CKvTac {
public:
    CKvReturnTac(CKvFunction* function, const Value* result)
        : CKvTac(EKvTac_Return, EKvTacStage_Hi), function_(function), result_(result ? operandFrom(*result) : Value()) {
    }
    TAC_METHODS;
    std::span<Value> operands() override { return {&result_, hasResult()}; }

private:
    bool hasResult() const { return result_.type; }

    CKvFunction* function_;
    Value result_;
};

// Gives the variable its room, unless it is a temporary that has some, and constructs it.
class CKvAllocTac final : public CKvTac {
public:
    explicit CKvAllocTac(CKvVariable& variable) : CKvTac(EKvTac_Alloc, EKvTacStage_Lo, &variable) {}
    TAC_METHODS;
};

template <EKvTac end> class ScopeTac final : public CKvTac {
public:
    explicit ScopeTac(CKvScope& scope) : CKvTac(end, EKvTacStage_Lo), scope(scope) {}
    TAC_METHODS;

    CKvScope& scope;
};
using CKvBeginScopeTac = ScopeTac<EKvTac_BeginScope>;
using CKvEndScopeTac = ScopeTac<EKvTac_EndScope>;
template <> void CKvBeginScopeTac::Compile(CKvModule& module, CKvBasicBlock& block);
template <> void CKvEndScopeTac::Compile(CKvModule& module, CKvBasicBlock& block);
template <> std::u16string CKvBeginScopeTac::ToString(Listing& listing) const;
template <> std::u16string CKvEndScopeTac::ToString(Listing& listing) const;

class CKvLineInfoTac final : public CKvTac {
public:
    explicit CKvLineInfoTac(const Place& place) : CKvTac(EKvTac_LineInfo, EKvTacStage_Lo), place(place) {}
    TAC_METHODS;

    Place place; // its path is the module's
};

class CKvOpcodeTac final : public CKvTac {
public:
    explicit CKvOpcodeTac(BYTE opcode) : CKvTac(EKvTac_Opcode, EKvTacStage_Lo), opcode_(opcode) {}
    TAC_METHODS;

private:
    BYTE opcode_;
};

class CKvJmpTac final : public CKvTac {
public:
    CKvJmpTac(EKvJmp jump, CKvBasicBlock& target) : CKvTac(EKvTac_Jmp, EKvTacStage_Lo), jump_(jump), target_(target) {}
    TAC_METHODS;

private:
    EKvJmp jump_;
    CKvBasicBlock& target_;
};

class CKvRegLoadTac final : public TacWithOperands<1> {
public:
    CKvRegLoadTac(const Value& value, EKvReg reg)
        : TacWithOperands(EKvTac_RegLoad, EKvTacStage_Lo, nullptr, value), register_(reg) {}
    TAC_METHODS;

private:
    EKvReg register_;
};

// Two values into A and B, in the order that needs fewer loads.
class CKvRegCommLoadTac final : public TacWithOperands<2> {
public:
    CKvRegCommLoadTac(const Value& one, const Value& other)
        : TacWithOperands(EKvTac_RegCommLoad, EKvTacStage_Lo, nullptr, one, other) {}
    TAC_METHODS;
};

// The same for a variable's address and an offset.
class CKvRegLoadAddrOffsTac final : public TacWithOperands<1> {
public:
    CKvRegLoadAddrOffsTac(CKvVariable& variable, const Value& offset)
        : TacWithOperands(EKvTac_RegLoadAddrOffs, EKvTacStage_Lo, &variable, offset) {}
    TAC_METHODS;
};

class CKvRegLoadRDataTac final : public CKvTac {
public:
    CKvRegLoadRDataTac(CKvRData& data, EKvReg reg)
        : CKvTac(EKvTac_RegLoadRData, EKvTacStage_Lo), data_(data), register_(reg) {}
    TAC_METHODS;

private:
    CKvRData& data_;
    EKvReg register_;
};

// Into A the place of the read-only record that the linker makes for a BASIC array or structure.
class RegLoadTypeRecordTac final : public CKvTac {
public:
    RegLoadTypeRecordTac(CKvTypeRoot& type, FixupList& uses)
        : CKvTac(EKvTac_RegLoadRData, EKvTacStage_Lo), type_(type), uses_(uses) {}
    TAC_METHODS;

private:
    CKvTypeRoot& type_;
    FixupList& uses_;
};

class CKvRegLoadVariableTac final : public CKvTac {
public:
    CKvRegLoadVariableTac(CKvVariable& variable, EKvReg reg, EKvIndir mode)
        : CKvTac(EKvTac_RegLoadVariable, EKvTacStage_Lo, &variable), register_(reg), mode_(mode) {}
    TAC_METHODS;

private:
    EKvReg register_;
    EKvIndir mode_;
};

class CKvRegStoreVariableTac final : public CKvTac {
public:
    CKvRegStoreVariableTac(CKvVariable& variable, EKvIndir mode)
        : CKvTac(EKvTac_RegStoreVariable, EKvTacStage_Lo, &variable), mode_(mode) {}
    TAC_METHODS;

private:
    EKvIndir mode_;
};

class CKvRegSetResultTac final : public CKvTac {
public:
    explicit CKvRegSetResultTac(CKvVariable& variable) : CKvTac(EKvTac_RegSetResult, EKvTacStage_Lo, &variable) {}
    TAC_METHODS;
};

// Fills in a jump table. It has to stand behind all blocks of the cases, which have their addresses then.
class CKvSwitchTac final : public CKvTac {
public:
    struct Case {
        LONG value;
        CKvBasicBlock* block;
    };
    CKvSwitchTac(CKvRData& table, std::vector<Case> cases, CKvBasicBlock* firstCase, CKvBasicBlock* defaultCase)
        : CKvTac(EKvTac_Switch, EKvTacStage_Lo), table_(table), cases_(std::move(cases)), firstCase_(firstCase),
          defaultCase_(defaultCase) {}
    TAC_METHODS;

private:
    CKvRData& table_;
    std::vector<Case> cases_;
    CKvBasicBlock* firstCase_;
    CKvBasicBlock* defaultCase_;
};

// Where a page's text hands over to its code, in the middle of a block.
class CKvHtmlLabelAddressTac final : public CKvTac {
public:
    explicit CKvHtmlLabelAddressTac(CKvLabel& label) : CKvTac(EKvTac_HtmlLabelAddress, EKvTacStage_Lo), label_(label) {}
    TAC_METHODS;

private:
    CKvLabel& label_;
};

#undef TAC_METHODS

}
