#pragma once
// What the formatters of all languages have in common. A language gives its words, and says how a type and how a
// declaration read:
//   class CFormatter final : public com::Object<kpp::IKvLangFormatterImpl> { ... };

#include "common/kpp/format/faces.h"
#include "interfaces/modra.h"

#include <array>

namespace kpp {

struct TVocabulary {
    EKvLang language;
    std::array<std::string_view, EKvType__Count> simpleTypes;
    std::array<std::string_view, EKvUnOp__Count> unaryOperators;
    std::array<std::string_view, EKvBinOp__Count> binaryOperators;
    std::array<std::string_view, EKvRelOp__Count> relationalOperators;
    LONG valueFormat; // bits that are added for every value
};

class IKvLangFormatterImpl : public IKvLangFormatter {
public:
    HRESULT get_Language(EKvLang* language) final { return returnValue(Vocabulary().language, language); }
    HRESULT Format(IKvType* type, BSTR name, BSTR comment, LONG format, BSTR* text) final;
    HRESULT FormatType(IKvType* type, LONG format, BSTR* text) final;
    HRESULT FormatSimpleType(EKvType kind, LONG format, BSTR* text) final;
    HRESULT FormatItem(IKvSrcItem* item, IKvDecl* decl, LONG format, LONG hiArg, BSTR* text) final;
    HRESULT FormatValue(IKvValue* value, LONG format, BSTR* text) final;
    HRESULT FormatCodeGenValue(IKvCodeGenValue* value, LONG format, BSTR* text) final;
    HRESULT FormatUnaryOperator(EKvUnOp op, LONG format, BSTR* text) final;
    HRESULT FormatBinaryOperator(EKvBinOp op, LONG format, BSTR* text) final;
    HRESULT FormatRelationalOperator(EKvRelOp op, LONG format, BSTR* text) final;

protected:
    ~IKvLangFormatterImpl() = default;

    static constexpr LONG noArgument = -1, allArguments = -2; // to be highlighted
    static constexpr size_t maxListedMembers = 10;
    static constexpr const char* rule = "<hr color=#c0c0c0>";
    static constexpr const char* moreMembers = "<font color = #808080>(more)</font>";

    struct TItemRequest {
        IKvSrcItem& item;
        IKvDecl* decl; // the one that was asked for, else the item's first, else null
        LONG format;   // without Comment and Members
        bool withMembers;
        LONG hiArg;
    };

    // Texts are UTF-8, and failures of the model are thrown.
    virtual const TVocabulary& Vocabulary() const = 0;
    virtual std::string FormatTypeText(IKvType* type, std::string_view name, LONG format) const = 0; // null is void
    virtual std::string FormatItemText(const TItemRequest& request) const = 0; // without the comment
    virtual std::string FormatName(const std::string& name, LONG /*format*/) const { return name; }

    static std::string FormatKeyword(std::string_view word, LONG format);
    static std::string FormatEnumMember(IKvEnumMember& member);
    std::string FormatSimpleTypeText(EKvType kind, LONG format) const;
    std::string FormatValueText(IKvValue& value, LONG format) const;
    std::string GetFullName(IKvSrcItem& item, LONG format) const; // "ser.baudrate"
    // With their names if there is a declaration. Format 0 highlights none.
    std::string FormatArguments(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg,
                                std::string_view separator) const;

private:
    std::string FormatCodeGenValueText(IKvCodeGenValue& value, LONG format) const;
};

}
