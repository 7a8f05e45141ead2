#pragma once
// Three-address code as text, with values, types and operators in the words of a source language.

#include "modra/codegen/value.h"
#include "system/text.h"

namespace modra {

class CKvRData;

class Listing {
public:
    Listing(CKvModule& module, IKvLangFormatter* formatter) : module_(module), formatter_(required(formatter)) {}

    template <class... Values> void add(std::string_view format, const Values&... values) {
        text_ += text::formatWide(format, values...);
    }
    const std::u16string& text() const { return text_; }

    std::u16string of(CKvBasicBlock& block); // "!_if_false 1c"
    std::u16string of(const Value& value);
    std::u16string of(std::span<const Value> values);
    std::u16string of(CKvRData& data);
    std::u16string of(CKvTypeRoot* type);
    std::u16string of(EKvUnOp op) { return formatted(&IKvLangFormatter::FormatUnaryOperator, op); }
    std::u16string of(EKvBinOp op) { return formatted(&IKvLangFormatter::FormatBinaryOperator, op); }
    std::u16string of(EKvRelOp op) { return formatted(&IKvLangFormatter::FormatRelationalOperator, op); }
    uint32_t numberOf(const CKvScope& scope);

private:
    template <class Subject>
    std::u16string formatted(HRESULT (IKvLangFormatter::*method)(Subject, LONG, BSTR*),
                             std::type_identity_t<Subject> subject) {
        Bstr result;
        com::check((formatter_.*method)(subject, 0, result.put()));
        return std::u16string(result.view());
    }

    CKvModule& module_;
    IKvLangFormatter& formatter_;
    std::u16string text_;
};

}
