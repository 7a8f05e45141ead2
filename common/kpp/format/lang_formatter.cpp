#include "common/kpp/format/lang_formatter.h"

#include "common/kpp/format/value_formatter.h"
#include "common/model/lists.h"
#include "common/model/methods.h"
#include "common/model/value.h"

namespace kpp {
namespace {

template <class Make> HRESULT returnMade(BSTR* text, Make make) {
    return com::guard([&] { return returnText(make(), text); });
}

template <class Pointer> auto& required(const Pointer& object) {
    if (!object) throw com::ComError(E_POINTER);
    return *object;
}

std::string_view wordOf(std::span<const std::string_view> words, LONG code) {
    return ULONG(code) < words.size() ? words[size_t(code)] : "?";
}

Ref<IKvDecl> firstDeclOf(IKvSrcItem& item) {
    const Ref<IKvDeclList> decls = com::get(item, &IKvSrcItem::get_DeclList);
    return decls ? com::get(*decls, &IKvDeclList::get_Head) : nullptr;
}

std::string nameOf(IKvSrcItem& item) { return com::get(item, &IKvSrcItem::get_Name); }

}

HRESULT IKvLangFormatterImpl::Format(IKvType* type, BSTR name, BSTR comment, LONG format, BSTR* text) {
    return returnMade(text, [&] {
        const std::string nameText = text::narrow(terminatedText(name)); // of a watch it is an expression: a[i < j]
        const std::string typeText =
            FormatTypeText(type, format & EKvFormat_Html ? EscapeHtml(nameText) : nameText, format);
        const std::string commentText = text::narrow(terminatedText(comment));
        return commentText.empty() ? typeText : typeText + rule + commentText;
    });
}

HRESULT IKvLangFormatterImpl::FormatType(IKvType* type, LONG format, BSTR* text) {
    return Format(type, nullptr, nullptr, format, text);
}

HRESULT IKvLangFormatterImpl::FormatSimpleType(EKvType kind, LONG format, BSTR* text) {
    return returnMade(text, [&] { return FormatSimpleTypeText(kind, format); });
}

HRESULT IKvLangFormatterImpl::FormatItem(IKvSrcItem* item, IKvDecl* given, LONG format, LONG hiArg, BSTR* text) {
    return returnMade(text, [&] {
        const Ref<IKvDecl> decl = given ? given : firstDeclOf(required(item));
        const std::string declaration = FormatItemText({.item = required(item),
                                                        .decl = decl.get(),
                                                        .format = format & ~(EKvFormat_Comment | EKvFormat_Members),
                                                        .withMembers = (format & EKvFormat_Members) != 0,
                                                        .hiArg = hiArg});
        const std::string comment = decl && format & EKvFormat_Comment ? com::get(*decl, &IKvDecl::get_Comment) : "";
        if (comment.empty()) return declaration;
        return declaration + rule + (format & EKvFormat_Html ? EscapeHtml(comment) : comment);
    });
}

HRESULT IKvLangFormatterImpl::FormatValue(IKvValue* value, LONG format, BSTR* text) {
    return returnMade(text, [&] { return FormatValueText(required(value), format); });
}

HRESULT IKvLangFormatterImpl::FormatCodeGenValue(IKvCodeGenValue* value, LONG format, BSTR* text) {
    return returnMade(text, [&] { return FormatCodeGenValueText(required(value), format); });
}

HRESULT IKvLangFormatterImpl::FormatUnaryOperator(EKvUnOp op, LONG, BSTR* text) {
    return returnText(wordOf(Vocabulary().unaryOperators, op), text);
}

HRESULT IKvLangFormatterImpl::FormatBinaryOperator(EKvBinOp op, LONG, BSTR* text) {
    return returnText(wordOf(Vocabulary().binaryOperators, op), text);
}

HRESULT IKvLangFormatterImpl::FormatRelationalOperator(EKvRelOp op, LONG, BSTR* text) {
    return returnText(wordOf(Vocabulary().relationalOperators, op), text);
}

std::string IKvLangFormatterImpl::FormatKeyword(std::string_view word, LONG format) {
    return text::format(format & EKvFormat_Html ? "<font color=#0000ff>%s</font>" : "%s", word);
}

std::string IKvLangFormatterImpl::FormatEnumMember(IKvEnumMember& member) {
    return text::format("<font color = #c0c000>%s</font>", com::get(member, &IKvEnumMember::get_Name));
}

std::string IKvLangFormatterImpl::FormatSimpleTypeText(EKvType kind, LONG format) const {
    return FormatKeyword(wordOf(Vocabulary().simpleTypes, kind), format);
}

std::string IKvLangFormatterImpl::FormatValueText(IKvValue& value, LONG format) const {
    return ValueText(bytesOf(value), format | Vocabulary().valueFormat, com::get(value, &IKvValue::get_Type).get());
}

std::string IKvLangFormatterImpl::GetFullName(IKvSrcItem& item, LONG format) const {
    const Ref<IKvSrcItem> parent = com::get(item, &IKvSrcItem::get_Parent);
    const std::string name = FormatName(nameOf(item), format);
    return parent ? GetFullName(*parent, format) + "." + name : name;
}

std::string IKvLangFormatterImpl::FormatArguments(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg,
                                                  std::string_view separator) const {
    std::string list;
    LONG index = 0;
    const auto add = [&](IKvType* argumentType, std::string_view name) {
        const bool isBold = format != 0 && (hiArg == allArguments || hiArg == index);
        if (index++ > 0) list += separator;
        list += text::format(isBold ? "<b>%s</b>" : "%s", FormatTypeText(argumentType, name, format));
    };
    if (decl) {
        for (const auto& argument : itemsOf(com::get(*decl, &IKvFunctionDecl::get_ArgumentDeclList)))
            add(com::get(*argument, &IKvFunctionArgumentDecl::get_Type).get(),
                com::get(*argument, &IKvFunctionArgumentDecl::get_Name));
    } else {
        for (const auto& argumentType : itemsOf(com::get(type, &IKvFunctionType::get_ArgumentTypeList)))
            add(argumentType.get(), "");
    }
    return list;
}

std::string IKvLangFormatterImpl::FormatCodeGenValueText(IKvCodeGenValue& value, LONG format) const {
    using Value = IKvCodeGenValue;
    switch (com::get(value, &Value::get_Kind)) {
    case EKvCodeGenValue_Type: return FormatTypeText(com::get(value, &Value::get_Type).get(), "", EKvFormat_Text);
    case EKvCodeGenValue_Const: return FormatValueText(required(com::get(value, &Value::get_Const)), format);
    case EKvCodeGenValue_Variable: return nameOf(required(com::get(value, &Value::get_Variable)));
    case EKvCodeGenValue_Function: return nameOf(required(com::get(value, &Value::get_Function)));
    case EKvCodeGenValue_Property: return nameOf(required(com::get(value, &Value::get_Property)));
    default: return "<?>";
    }
}

}
