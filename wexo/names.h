#pragma once
// What the names in an expression mean at one place of the program, by the rules of one language.

#include "wexo/database.h"
#include "wexo/watch_value.h"

#include <optional>
#include <vector>

namespace wexo {

// Thrown for a name whose type only the other language has.
struct IncompatibleLanguage : com::ComError {
    using ComError::ComError;
};

// A name that isn't found is refused.
class Names {
public:
    Names(const Database& database, ULONG_PTR codeAddress, EKvLang language)
        : database_(database), codeAddress_(codeAddress), language_(language) {}

    bool isBasic() const { return language_ != EKvLang_C && language_ != EKvLang_HtmlC; }

    // Several for an enumerator that has other values in other files: the program database doesn't tell which file an
    // enumeration is from.
    std::vector<WatchValue> identifier(const Bstr& name) const;
    WatchValue member(IKvObject& object, const Bstr& name) const;
    Ref<IKvStructMember> member(IKvStructType& structure, const Bstr& name) const;

private:
    std::optional<WatchValue> declared(const Bstr& name) const;
    std::vector<WatchValue> enumeratorsOrType(const Bstr& name) const;
    Ref<IKvType> typeHere(std::vector<Ref<IKvType>> namesakes, const Bstr& name) const;
    bool isVisible(IKvVariable& variable) const;
    std::optional<WatchValue> enumerator(IKvEnumType& enumeration, const Bstr& name) const;
    bool isNamed(IKvNamedType& type, const Bstr& name) const;
    bool isForeign(EKvType kind) const;

    const Database& database_;
    const ULONG_PTR codeAddress_;
    const EKvLang language_;
};

}
