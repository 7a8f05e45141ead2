#pragma once
// What the grammar keeps about a construct while it reads it.

#include "cevo/model.h"
#include "common/kpp/token.h"

#include <map>
#include <vector>

namespace cevo {

enum EStorage { storageNone, storageTypedef, storageExtern, storageStatic };

enum EModifier : uint32_t {
    modifierPcall = 0x04,
    modifierSyscall = 0x08,
    modifierEvent = 0x10,
    modifierBasic = 0x20,
};

// static __basic unsigned char
struct TDeclSpec {
    Type type;
    EStorage storage = storageNone;
    uint32_t modifiers = 0;
};

struct TParameter {
    Bstr name;
    Type type;
    kpp::TSrcPos pos;
};

// One step from a type to the next: "*", "&", "[3]" or "(int a, int b = 2)".
struct TDerivation {
    EKvType kind;
    uint32_t count = 0; // 0 for "[]"
    std::vector<TParameter> parameters = {};
    std::vector<Constant> defaults = {}; // of the last parameters
};

// __syscall(12) *sock::read(int count)
struct TDeclarator {
    Ref<IKvObject> object;
    Bstr name; // null in an abstract one
    kpp::TSrcPos pos;
    std::vector<TDerivation> derivations; // from the specifiers' type to the declared one
    Type type;
    uint32_t modifiers = 0;
    LONG syscall = -1;
    LONG event = -1;
    Bstr library; // that the system call needs

    // The list that is written for the declared function; an empty one when its type comes from a typedef.
    const TDerivation& GetParameterList() const {
        static const TDerivation none{EKvType_Function};
        return derivations.empty() ? none : derivations.back();
    }
};

// The bytes that a variable with an initialiser in braces begins with.
struct TImage {
    std::vector<BYTE> bytes;
    std::vector<uint32_t> basicHeaders; // in ascending order; only the linker knows what they hold
};

// What a function gets in place of an argument that its reference can't lead to.
struct TPassedCopy {
    Value argument;
    Value copy = {};
    Value before = {}; // what was in the copy; null if the function surely writes to it
};

struct TCase {
    LONG value;
    Block block;
};

struct TSwitch {
    Block dispatch;
    std::map<uint16_t, TCase> cases; // by what the device compares
    Block firstCase;
    Block defaultBlock;
    Block lastSection;
    bool isEnteredBeforeSections = false; // by a goto, or behind the text of a page
};

// A scope that is open. A loop or a switch tells its statements here where they may jump.
struct TOpenScope {
    Ref<IKvScope> scope;
    Block breakTarget = {};
    Block continueTarget = {};
    TSwitch* switchRecord = nullptr;
    std::vector<Variable> withHeaders = {}; // its local variables so far that are, or hold, strings or BASIC's data
};

// Where a goto arrives, and the variables with headers that are ready for use by then.
struct TJumpPoint {
    Block block;
    std::vector<Variable> constructed;
};

struct TLabel : TJumpPoint {
    kpp::TSrcPos pos; // where it is first named
    bool isPlaced = false;
    std::vector<TJumpPoint> waiting; // one for each goto before it
};

}
