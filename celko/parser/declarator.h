#pragma once
// The two halves of a declaration: `static int` and `*names[3]`.

#include "celko/parser/types.h"
#include "common/kpp/token.h"

#include <optional>

namespace kc {

enum class EStorage { none, typeDef, external, internal };

struct TDeclSpec {
    TType type;
    EStorage storage = EStorage::none;
    bool isBasic = false;
};

struct TParameter {
    kpp::TToken name;
    TType type;
    std::string comment;
};

struct TModifier {
    EKvType kind; // pointer, reference, array or function
    ULONG_PTR elementCount = 0;
    std::vector<TParameter> parameters = {};
};

struct CDeclarator {
    bool HasName() const { return name.code == kpp::tokenIdentifier; }
    // `int (*f)(int)`: what stands in the parentheses is applied last.
    void MergeNested(CDeclarator&& nested);
    // False when the model refuses the type: it is too deep or too large.
    bool BuildType(const TDeclSpec& specifiers, IKvTypeMgr& types);
    // Of a function. They have no names when its type comes from a typedef.
    std::vector<TParameter> TakeParameters();

    kpp::TToken name;
    Ref<IKvObject> object;            // of `object::name`
    std::vector<TModifier> modifiers; // each makes a type of the one before it
    EKvCallConv convention = EKvCallConv_Pcall;
    std::optional<LONG> syscall, event;
    bool isBasic = false;
    TType type;
};

}
