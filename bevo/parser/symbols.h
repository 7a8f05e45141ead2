#pragma once
// What names stand for: procedures, properties, objects, and the scopes that declare them.

#include "bevo/code/operands.h"
#include "bevo/source/token.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

struct PlatformObject;

struct FUNCTION {
    enum Kind { syscall, eventHandler, function, subroutine, page };

    FUNCTION(Kind kind, std::string name) : kind(kind), name(std::move(name)) {}
    virtual ~FUNCTION() = default;

    const Kind kind;
    const std::string name;            // "beep", or "lcd.print" of an object's member
    std::vector<Variable*> parameters; // which a caller fills
    Variable* result = nullptr;        // by reference; none for subroutines

    DATA_TYPE* resultType() const { return result ? result->type : nullptr; }
};

struct NORMAL_FUNCTION : FUNCTION {
    using FUNCTION::FUNCTION;

    int index = -1;    // in the object file's table
    uint8_t flags = 0; // MOFA_FUNCTION_FLAGS
    ADDRESS* address = nullptr;
    std::vector<NORMAL_FUNCTION*> callees; // in the order of their first call
    const NORMAL_FUNCTION* lastCaller = nullptr;
};

// A procedure that the device calls.
struct EVENT_HANDLER : NORMAL_FUNCTION {
    EVENT_HANDLER(std::string name, uint32_t number) : NORMAL_FUNCTION(eventHandler, std::move(name)), number(number) {
        flags = MOFA_FUN_EVENT;
    }
    const uint32_t number;
};

// A numbered entry of the device's firmware. The arguments of all system calls share the memory from address 0 on.
struct SYSCALL : FUNCTION {
    SYSCALL(std::string name, uint32_t number) : FUNCTION(syscall, std::move(name)), number(number) {}
    const uint32_t number;
    std::string_view library; // needed by whoever calls it
};

struct Property {
    std::string_view name;
    SYSCALL* getter = nullptr;
    SYSCALL* setter = nullptr;
    DATA_TYPE* type = nullptr;
};

struct Symbol {
    enum Kind { namesObject, namesValue, namesProcedure, namesType };
    Kind kind = namesValue;
    const Scope* scope = nullptr; // none for an object's member
    OperandRef value;             // lives as long as the scope
    union {
        PlatformObject* object = nullptr;
        FUNCTION* procedure;
        DATA_TYPE* type;
    };
    Name* name = nullptr;
    Symbol* hidden = nullptr;   // what the name stands for again when the scope closes
    Symbol* previous = nullptr; // in its scope
};

struct PlatformObject {
    std::string_view name;
    std::vector<Property*> properties;
    std::unordered_map<const Name*, Symbol> members;
};

struct Scope {
    struct Anchor {
        SourcePosition position;
        uint32_t codeOffset;
    };
    int kind;       // the keyword that opened it; 1 for the global one
    int index = -1; // in the object file's table
    ADDRESS* exit;  // where Exit jumps to
    Anchor begin, end{};
    Symbol* lastSymbol = nullptr;
};
