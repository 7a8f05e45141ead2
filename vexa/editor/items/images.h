#pragma once
// The pictures of code items, the same in every tree and list.

class QIcon;
struct IKvSrcItem;

namespace vexa {

enum class CodeImage {
    none = -1,
    object = 0,
    syscall = 1,
    event = 2, // that has a handler
    unhandledEvent = 3,
    procedure = 4,
    property = 6,
    variable = 7,
    type = 9,
    enumeration = 10,
    constant = 11,
    method = 12,
    unusedObject = 14,
    unusedMethod = 15,
    unusedProperty = 16,
    unusedSyscall = 17,
    callers = 18,
    callees = 19,
    project = 21,
    unusedType = 23,
    unusedConstant = 24,
    expression = 25,
    folder = 26,
    member, // of a structure or an array
    blank,  // as wide as the others
};

CodeImage imageOf(IKvSrcItem& item); // of a type, constant, variable or procedure

QIcon codeIcon(CodeImage image, bool isMarked = false);

// With the mark in its corner that says that something is unused.
QIcon withMark(const QIcon& icon);

}
