#pragma once
// Types and declarations as C, in plain text or as HTML for tips.

#include "common/kpp/format/lang_formatter.h"
#include "system/object.h"

namespace kc {

class CFormatter final : public com::Object<kpp::IKvLangFormatterImpl> {
    const kpp::TVocabulary& Vocabulary() const override;
    std::string FormatName(const std::string& name, LONG format) const override;

    std::string FormatTypeText(IKvType* type, std::string_view name, LONG format) const override;
    std::string FormatStringType(IKvStringType& type, LONG format) const;
    std::string FormatArrayType(Ref<IKvType> type, std::string_view name, LONG format) const;
    std::string FormatBitFieldType(IKvBitFieldType& type, std::string_view name, LONG format) const;
    std::string FormatNamedType(IKvNamedType& type, LONG format) const;
    std::string FormatPropertyType(IKvPropertyType& type, LONG format) const;
    std::string FormatFunction(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg) const;

    std::string FormatItemText(const TItemRequest& request) const override;
    std::string FormatDeclaration(const TItemRequest& request) const;
    std::string FormatTypeItem(IKvType* type, const TItemRequest& request) const;
    std::string FormatConstItem(IKvConstItem& item, LONG format) const;
    std::string FormatMember(IKvEnumMember& member) const;
    std::string FormatMember(IKvStructMember& member) const;
    template <class Type> std::string FormatDefinition(Type& type, const TItemRequest& request) const;
};

}
