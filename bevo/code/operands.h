#pragma once
// What expressions are made of while they are parsed. Most operands cost no code until something asks for their value.

#include "bevo/parser/types.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct FUNCTION;
struct Property;
struct Scope;

struct Variable {
    uint8_t flags = 0;   // MOFA_VARIABLE_FLAGS; a by-reference variable holds the address of its value
    uint32_t number = 0; // follows the name of a temporary
    std::string_view name;
    DATA_TYPE* type = nullptr; // none for a by-reference argument that takes anything
    ADDRESS* address = nullptr;
    Scope* owner = nullptr;

    bool isByRef() const { return flags & MOFA_VAR_BYREF; }
    bool isTemporary() const { return flags & MOFA_VAR_TEMP; }
};

enum class OperandKind : uint8_t {
    spent, // its value has been stored or jumped on
    variable,
    inRegister, // in register A
    constant,
    notVariable,   // true when `base`, a variable, is 0
    condition,     // in the flags: one of two jumps takes it
    andChain,      // jumps to `label` are on their way for operands that were false; `last` is still to be tested
    orChain,       // the same for true
    concatenation, // of `items`
    property,
    call,    // of `procedure` with `items`
    element, // of `base`, an array or structure, at the indices `items`
};

class Operand;

// Shares an operand. With the last reference a variable gives back its memory, and a value its register.
class OperandRef {
public:
    OperandRef() = default;
    OperandRef(std::nullptr_t) {}
    explicit OperandRef(Operand* operand);
    OperandRef(const OperandRef& other) : OperandRef(other.operand_) {}
    OperandRef(OperandRef&& other) noexcept : operand_(std::exchange(other.operand_, nullptr)) {}
    ~OperandRef();
    OperandRef& operator=(OperandRef other) noexcept {
        std::swap(operand_, other.operand_);
        return *this;
    }

    Operand* get() const { return operand_; }
    Operand* operator->() const { return operand_; }
    Operand& operator*() const { return *operand_; }
    explicit operator bool() const { return operand_; }

private:
    Operand* operand_ = nullptr;
};
using OperandList = std::vector<OperandRef>;

class Operand {
public:
    Operand(OperandKind kind, DATA_TYPE* type) : kind(kind), type(type) {}
    ~Operand() {
        if (holder) *holder = nullptr;
    }
    Operand(const Operand&) = delete;

#ifndef __SANITIZE_ADDRESS__ // which watches each operand's own memory
    // Every expression makes and drops some, so their memory waits for the next ones.
    static void* operator new(size_t size) {
        return freeMemory_ ? std::exchange(freeMemory_, *static_cast<void**>(freeMemory_)) : ::operator new(size);
    }
    static void operator delete(void* memory) { *static_cast<void**>(memory) = std::exchange(freeMemory_, memory); }
#endif

    OperandKind kind;
    bool isTruth = false;  // a number that is 1 for True and 0 for False, so Not takes it for a boolean
    bool isStrict = false; // a call written in the source: what it passes by reference must have the right type
    uint8_t jumpIfTrue = 0, jumpIfFalse = 0;
    uint16_t depth = 0; // of calls inside a call's arguments
    uint32_t value = 0; // of a constant: an integer's low 32 bits, or a 32-bit float
    DATA_TYPE* type;    // none for the call of a subroutine
    std::string text;   // of a string constant, with its escapes
    union {
        Variable* variable = nullptr;
        Property* property;
        FUNCTION* procedure;
        ADDRESS* label;
    };
    OperandRef base; // for a variable: whatever must live as long
    OperandRef last;
    OperandList items;

    Storage storage;            // of a variable
    Operand** holder = nullptr; // the register that has this operand's value

    bool is(OperandKind other) const { return kind == other; }
    bool isVariable() const { return kind == OperandKind::variable; }
    bool isConstant() const { return kind == OperandKind::constant; }
    bool isShared() const { return references_ > 1; }
    bool isCondition() const { return kind >= OperandKind::notVariable && kind <= OperandKind::orChain; }

private:
    friend class OperandRef;
    static inline void* freeMemory_ = nullptr; // each block begins with the address of the next one
    uint32_t references_ = 0;
};

inline OperandRef::OperandRef(Operand* operand) : operand_(operand) {
    if (operand_) ++operand_->references_;
}
inline OperandRef::~OperandRef() {
    if (operand_ && !--operand_->references_) delete operand_;
}
inline OperandRef makeOperand(OperandKind kind, DATA_TYPE* type) { return OperandRef(new Operand(kind, type)); }
inline OperandRef makeOperand(Variable& variable) {
    OperandRef operand = makeOperand(OperandKind::variable, variable.type);
    operand->variable = &variable;
    return operand;
}
