#pragma once
// The two forms of a watch's expression, both in postfix order.

#include "interfaces/modra.h"

#include <vector>

namespace wexo {

enum class WatchNodeKind {
    PushConst = 1,
    PushIdentifier,
    PushType,
    Unary,
    Binary,
    Relational,
    Cast,
    PreSizeof,
    Sizeof,
    LogicalOr,
    LogicalAnd,
    Conditional,
    Member,
    ArrayElementCount,
    StringMaxLength,
};

// The expression as it was written. Nothing in a node has been checked.
struct WatchNode {
    WatchNodeKind kind;
    Bstr name = {};
    Ref<IKvType> type = {};
    Ref<IKvValue> constant = {};
    LONG argument = 0; // an operator, or the kind of an array
};

enum class WatchInstrKind {
    Swap = 1,
    PushConst,
    Unary,
    Binary,
    Integers, // Binary for two integers, as the device's registers compute it
    Logical,  // And, Or of truths
    Relational,
    Conditional,
    Offset,
    Cast,
    ReadMemory,
    ReadProperty,
    ReadHeader,  // the first two bytes behind a reference to an array, which stays on the stack
    PassedArray, // turns the two into a reference to the array as it really is
};

// What is left to do once the device can be asked. "a(i) + 1" is
//   PushConst (a reference to a), ReadMemory i, Binary Idx, Unary Deref, PushConst 1, Binary Add
// and begins with "ReadMemory a, ReadHeader, PassedArray" where a is a parameter.
struct WatchInstr {
    WatchInstrKind kind;
    // Of the result; for Offset that of the part, for Relational the one in which two integers are compared, for
    // PassedArray the parameter's.
    Ref<IKvType> type = {};
    Ref<IKvValue> constant = {};
    Ref<IKvSrcItem> item = {}; // the variable or property that is read
    LONG op = 0;
    ULONG_PTR number = 0; // an address or an offset; for Relational whether less of each side counts: a text up to its
                          // zero, a number's low 16 bits
};

using Nodes = std::vector<WatchNode>;
using Instructions = std::vector<WatchInstr>;

}
