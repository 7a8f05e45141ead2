#pragma once
// Turns operands into P-code. Binary instructions take registers A and B and leave their result in A; there is no
// argument stack, so a caller stores into the called procedure's own variables.

#include "bevo/code/emission.h"
#include "bevo/diagnostics.h"
#include "bevo/object/program.h"

#include <initializer_list>
#include <string_view>

class CodeGenerator {
public:
    // Errors and warnings are about `position`, which moves with the parser.
    CodeGenerator(Program& program, Emitter& emitter, NameTable& names, const SourcePosition& position, bool warnings)
        : program(program), types(program.types), emitter(emitter), names(names), position(position),
          warnings(warnings), hasWideData(emitter.widths.data == 4) {}

    // variables.cpp
    Variable& NewVariable(uint8_t flags, std::string_view name, DATA_TYPE* type, const AddressTag& tag);
    void AllocateVariable(Operand& variable, bool isPublic);
    void InitVariable(const OperandRef& variable); // sets up headers of strings, arrays and structures
    void Clear(const OperandRef& whole);           // an array or a structure, whatever it has held
    OperandRef NewTemporary(DATA_TYPE* type);
    OperandRef CopyToTemporary(const OperandRef& value);

    // folding.cpp: constants, and operations that need no code
    OperandRef IntegerConstant(int64_t value);
    OperandRef TruthConstant(bool value); // True, False or a comparison's result
    OperandRef RealConstant(double value);
    OperandRef StringConstant(std::string text);
    OperandRef FoldCall(const FUNCTION& procedure, const OperandList& arguments);

    // assignment.cpp
    void Assign(const OperandRef& target, const OperandRef& source);
    // A condition that isn't jumped on at once becomes a boolean: the flags hold no more than one.
    OperandRef SettleCondition(const OperandRef& value);

    // operators.cpp
    OperandRef UnaryOperation(int operation, const OperandRef& value);
    OperandRef BinaryOperation(int operation, const OperandRef& left, const OperandRef& right);
    OperandRef Compare(int operation, const OperandRef& left, const OperandRef& right);
    OperandRef Concatenate(OperandRef left, const OperandRef& right);

    // conditions.cpp
    void RequireCondition(const Operand& value) const; // and not a text
    OperandRef LogicalNot(const OperandRef& value);
    // Jumps over the right operand when the left one decides; the result's `last` waits for the right one.
    OperandRef AndChain(const OperandRef& left) { return continueChain(OperandKind::andChain, left); }
    OperandRef OrChain(const OperandRef& left) { return continueChain(OperandKind::orChain, left); }
    void JumpIfFalse(const OperandRef& condition, ADDRESS& target) { jump(false, condition, target); }
    void JumpIfTrue(const OperandRef& condition, ADDRESS& target) { jump(true, condition, target); }
    ADDRESS& FalseLabel(const OperandRef& condition); // a new label, taken when the condition is false
    ADDRESS& TrueLabel(const OperandRef& condition);
    ADDRESS& NewCodeAddress(std::string_view name, uint32_t number = 0);
    void Jump(ADDRESS& target) { emitter.Emit(pcode::JMP, target); }

    // calls.cpp
    FUNCTION& FindSyscall(std::string_view name);
    OperandRef NewCall(FUNCTION& procedure, OperandList arguments); // or the constant that it gives
    void EmitCall(const OperandRef& target, Operand& call);         // without a target the result is dropped
    void CallIntrinsic(std::string_view name, std::initializer_list<OperandRef> arguments);
    void ClearResult(Variable& result);
    // Stores the address of what the operand stands for in a by-reference variable.
    void PassReference(const Variable& pointer, const OperandRef& value);

    // elements.cpp
    OperandRef Index(const OperandRef& base, const OperandRef& index);
    OperandRef Member(const OperandRef& base, const Name& name, std::string_view text);
    void SettleIndices(Operand& target);

    // registers.cpp
    void SpillRegister(); // register A is free afterwards; what it held is a variable

private:
    template <class... Values>
    [[noreturn]] void RaiseError(int code, std::string_view format, const Values&... values) const {
        throwError(position, code, format, values...);
    }
    void requireValue(const Operand& operand) const; // and not the call of a subroutine
    void requireNumber(const Operand& operand, const char* operation) const;
    bool isRegisterType(const DATA_TYPE& type) const;
    MOFA_DATA_TYPES decidingType(const Operand& left, const Operand& right, const char* operation) const;
    DATA_TYPE* resultType(MOFA_DATA_TYPES deciding);
    OperandRef foldBinary(int operation, const Operand& left, const Operand& right);

    // variables.cpp
    void clearNumbers(const OperandRef& part);
    OperandRef newTemporary(uint8_t flags, DATA_TYPE* type);

    // registers.cpp
    struct Register;
    static const Register registerA, registerB;
    void Load(const Register& target, const OperandRef& value);
    bool LoadPair(const OperandRef& left, const OperandRef& right, bool isCommutative); // true: the other way round
    OperandRef RegisterResult(DATA_TYPE* type);
    void storeRegister(const Operand& target, uint32_t size);
    void freeRegister();

    // assignment.cpp
    void convert(const OperandRef& target, const OperandRef& source);
    void CopyThroughRegister(const OperandRef& target, const OperandRef& source);
    void StoreRegister(const OperandRef& target, const OperandRef& source);
    void widen(const OperandRef& target, const OperandRef& source);
    void copy32(const OperandRef& target, const OperandRef& source);
    void copyString(const OperandRef& target, const OperandRef& source);
    void warnWhenCut(size_t bytes) const;
    void MaterializeBoolean(const OperandRef& target, const OperandRef& condition);
    uint32_t roomOf(const Operand& text) const;
    void assignConcatenation(const OperandRef& target, const OperandRef& source);
    void CallIntrinsicInto(std::string_view name, const OperandRef& target,
                           std::initializer_list<OperandRef> arguments);

    // conditions.cpp
    OperandRef continueChain(OperandKind kind, const OperandRef& left);
    void jump(bool when, const OperandRef& condition, ADDRESS& target);

    // calls.cpp
    OperandRef MakeCall(FUNCTION& procedure, OperandList arguments);
    OperandRef MatchArgument(const FUNCTION& procedure, const Variable& parameter, const OperandRef& argument,
                             bool isStrict);
    DATA_TYPE* typeOfCopy(const FUNCTION& procedure, const Variable& parameter, const Operand& argument);
    bool wouldNotice(const Operand& call, const Operand& target) const;
    void passArguments(const FUNCTION& procedure, OperandList& arguments);
    void passSystemArguments(const FUNCTION& procedure, OperandList& arguments);
    void passArgument(Variable& parameter, const OperandRef& argument);
    void moveBytes(const Variable& parameter, const Operand& source);
    bool isPlainCopy(const DATA_TYPE& to, const DATA_TYPE& from) const;
    void storeAddress(const Variable& pointer);
    void CallWithAddress(std::string_view name, const OperandRef& target, ReferenceList& readOnlyPlace,
                         const OperandRef& size = {});
    void EmitCallInstruction(FUNCTION& procedure);

    // elements.cpp
    OperandRef fixedElement(const OperandRef& base, DATA_TYPE* type, uint32_t offset);
    OperandRef DerefToTemp(const OperandRef& element);
    OperandRef ResolveReference(const Variable& pointer, const Operand& element);

    Program& program;
    TypeTable& types;
    Emitter& emitter;
    NameTable& names;
    const SourcePosition& position;
    const bool warnings;
    const bool hasWideData; // 32-bit data addresses and registers
    // For values as wide as a register, which data addresses are, too.
    const pcode::Opcode fullLoad = hasWideData ? pcode::LOA32 : pcode::LOA16;
    const pcode::Opcode fullStore = hasWideData ? pcode::STO32 : pcode::STO16;

    Operand* inRegisterA = nullptr; // what register A holds
    uint32_t nextTemporary = 1;
};
