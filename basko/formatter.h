#pragma once
// Types and declarations as BASIC, in plain text or as HTML for tips.

#include "common/kpp/format/lang_formatter.h"
#include "system/object.h"

namespace kb {

class CFormatter final : public com::Object<kpp::IKvLangFormatterImpl> {
    const kpp::TVocabulary& Vocabulary() const override;

    std::string FormatTypeText(IKvType* type, std::string_view name, LONG format) const override;
    static std::string FormatAsPrefix(std::string_view name, LONG format);
    std::string FormatBareType(IKvType& type, LONG format) const;
    static std::string FormatStringType(IKvStringType& type, LONG format);
    static std::string FormatNamedType(std::string_view keyword, IKvType& type, LONG format);
    std::string FormatByrefType(IKvPointerType& type, std::string_view name, LONG format) const;
    std::string FormatArrayType(IKvArrayType& type, std::string_view name, LONG format) const;
    std::string FormatPropertyType(IKvPropertyType& type, std::string_view name, LONG format) const;
    std::string FormatFunction(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg) const;

    std::string FormatItemText(const TItemRequest& request) const override;
    std::string FormatTypeItem(IKvType* type, std::string_view name, const TItemRequest& request) const;
    std::string FormatConstItem(IKvConstItem& item, std::string_view name, LONG format) const;
    static std::string FormatEnumMembers(IKvEnumType& type);
    std::string FormatStructMembers(IKvStructType& type) const;
    template <class Type> static std::string FormatMembers(Type& type, std::string_view beforeMore, auto formatMember);
};

}
