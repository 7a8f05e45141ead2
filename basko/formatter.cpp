#include "basko/formatter.h"

#include "common/model/kinds.h"
#include "common/model/lists.h"
#include "system/text.h"

namespace kb {
namespace {

using kpp::FaceOf;

constexpr kpp::TVocabulary vocabulary{
    .language = EKvLang_Basic,
    .simpleTypes = {"void",   "boolean", "char",    "byte",      "integer",  "word",    "long",     "dword",
                    "real",   "string",  "pointer", "reference", "array",    "arrayb",  "bitfield", "enum",
                    "__enum", "struct",  "union",   "structb",   "function", "property"},
    .unaryOperators = {"-", "not", "addr", "indir", "ref", "deref"},
    .binaryOperators = {"+", "-", "*", "/", "mod", "shl", "shr", "and", "xor", "or", "idx"},
    .relationalOperators = {"=", "<>", "<", "<=", ">", ">="},
    .valueFormat = 0,
};

}

const kpp::TVocabulary& CFormatter::Vocabulary() const { return vocabulary; }

std::string CFormatter::FormatTypeText(IKvType* type, std::string_view name, LONG format) const {
    if (!type) return FormatKeyword("void", format);
    switch (KindOf(type)) {
    case EKvType_Pointer:
    case EKvType_Reference: return FormatByrefType(*FaceOf<IKvPointerType>(type), name, format);
    case EKvType_Array:
    case EKvType_ArrayB: return FormatArrayType(*FaceOf<IKvArrayType>(type), name, format);
    case EKvType_Function: return FormatFunction(*FaceOf<IKvFunctionType>(type), nullptr, EKvFormat_Text, noArgument);
    case EKvType_Property: return FormatPropertyType(*FaceOf<IKvPropertyType>(type), name, format);
    default: return FormatAsPrefix(name, format) + FormatBareType(*type, format);
    }
}

std::string CFormatter::FormatAsPrefix(std::string_view name, LONG format) {
    return name.empty() ? "" : text::format("%s %s ", name, FormatKeyword("as", format));
}

// What stands behind "as".
std::string CFormatter::FormatBareType(IKvType& type, LONG format) const {
    switch (const EKvType kind = KindOf(&type)) {
    case EKvType_String: return FormatStringType(*FaceOf<IKvStringType>(&type), format);
    case EKvType_BitField: return "bitfield";
    case EKvType_Enum:
    case EKvType_EnumH: return FormatNamedType("enum", type, format);
    case EKvType_Struct:
    case EKvType_Union:
    case EKvType_StructB: return FormatNamedType("type", type, format);
    default: return FormatSimpleTypeText(kind, format);
    }
}

// string(16)
std::string CFormatter::FormatStringType(IKvStringType& type, LONG format) {
    const ULONG_PTR capacity = com::get(type, &IKvStringType::get_MaxLength);
    return text::format(capacity == 255 ? "%s" : "%s(%d)", FormatKeyword("string", format), capacity);
}

// type Point
std::string CFormatter::FormatNamedType(std::string_view keyword, IKvType& type, LONG format) {
    return FormatKeyword(keyword, format) + " " + com::get(*FaceOf<IKvNamedType>(&type), &IKvNamedType::get_Name);
}

// byref p as integer
std::string CFormatter::FormatByrefType(IKvPointerType& type, std::string_view name, LONG format) const {
    const Ref<IKvType> base = com::get(type, &IKvPointerType::get_BaseType);
    return FormatKeyword("byref", format) + " " + FormatTypeText(base.get(), name, format);
}

// m(2)(3) as word
std::string CFormatter::FormatArrayType(IKvArrayType& type, std::string_view name, LONG format) const {
    const std::string withCount =
        text::format("%s(%d)", name.empty() ? "array" : name, com::get(type, &IKvArrayType::get_ElementCount));
    return FormatTypeText(com::get(type, &IKvArrayType::get_BaseType).get(), withCount, format);
}

// property serial.speed as dword
std::string CFormatter::FormatPropertyType(IKvPropertyType& type, std::string_view name, LONG format) const {
    const std::string value = FormatTypeText(com::get(type, &IKvPropertyType::get_ValueType).get(), "", format);
    return text::format("%s %s%s%s %s", FormatKeyword("property", format), name, name.empty() ? "" : " ",
                        FormatKeyword("as", format), value);
}

// function area(w as word, h as word) as long, or without a declaration function (word, word) as long
std::string CFormatter::FormatFunction(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg) const {
    const Ref<IKvType> result = com::get(type, &IKvFunctionType::get_ReturnType);
    const bool hasResult = KindOf(result) != EKvType_Void;
    const bool isSyscall = com::get(type, &IKvFunctionType::get_Convention) == EKvCallConv_Syscall;
    const Ref<IKvSrcItem> function = decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr;

    const std::string heading =
        text::format("%s %s(%s)",
                     FormatKeyword(isSyscall   ? "syscall"
                                   : hasResult ? "function"
                                               : "sub",
                                   format),
                     function ? GetFullName(*function, format) : "",
                     FormatArguments(type, decl, format, hiArg, decl || format == 0 ? ", " : ","));
    return hasResult ? FormatAsPrefix(heading, format) + FormatTypeText(result.get(), "", format) : heading;
}

std::string CFormatter::FormatItemText(const TItemRequest& request) const {
    IKvSrcItem& item = request.item;
    const LONG format = request.format;
    const std::string name = GetFullName(item, format);
    const Ref<IKvType> type = com::get(item, &IKvSrcItem::get_Type);
    switch (com::get(item, &IKvSrcItem::get_Kind)) {
    case EKvSrcItem_Type: return FormatTypeItem(type.get(), name, request);
    case EKvSrcItem_Const: return FormatConstItem(*FaceOf<IKvConstItem>(&item), name, format);
    case EKvSrcItem_Function:
        return FormatFunction(*FaceOf<IKvFunctionType>(type.get()), Ref(request.decl).as<IKvFunctionDecl>().get(),
                              format, request.hiArg);
    case EKvSrcItem_Object: return FormatKeyword("object", format) + " " + name;
    case EKvSrcItem_Property:
    case EKvSrcItem_Variable:
    case EKvSrcItem_StructMember: return FormatTypeText(type.get(), name, format);
    default: return "";
    }
}

// type mytext = string(20); an enumeration or structure stands for itself.
std::string CFormatter::FormatTypeItem(IKvType* type, std::string_view name, const TItemRequest& request) const {
    const std::string text = FormatTypeText(type, "", request.format);
    if (const auto enumeration = Ref(type).as<IKvEnumType>())
        return request.withMembers ? text + rule + FormatEnumMembers(*enumeration) : text;
    if (const auto structure = Ref(type).as<IKvStructType>())
        return request.withMembers ? text + rule + FormatStructMembers(*structure) : text;
    return text::format("%s %s = %s", FormatKeyword("type", request.format), name, text);
}

// const LIMIT = 300
std::string CFormatter::FormatConstItem(IKvConstItem& item, std::string_view name, LONG format) const {
    const std::string head = text::format("%s %s", FormatKeyword("const", format), name);
    const Ref<IKvValue> value = com::get(item, &IKvConstItem::get_Value);
    const bool hasValue = value && KindOf(com::get(*value, &IKvValue::get_Type)) != EKvType_Void;
    return hasValue ? head + " = " + FormatValueText(*value, format) : head;
}

template <class Type>
std::string CFormatter::FormatMembers(Type& type, std::string_view beforeMore, auto formatMember) {
    const auto members = itemsOf(com::get(type, &Type::get_MemberList));
    std::string text;
    for (size_t i = 0; i < std::min(members.size(), maxListedMembers); ++i)
        text += (i == 0 ? "" : "<br>") + formatMember(*members[i]);
    return members.size() > maxListedMembers ? text.append(beforeMore) + moreMembers : text;
}

std::string CFormatter::FormatEnumMembers(IKvEnumType& type) { return FormatMembers(type, "<br>", FormatEnumMember); }

std::string CFormatter::FormatStructMembers(IKvStructType& type) const {
    return FormatMembers(type, "", [&](IKvStructMember& member) {
        return FormatTypeText(com::get(member, &IKvStructMember::get_Type).get(),
                              com::get(member, &IKvStructMember::get_Name), EKvFormat_Html);
    });
}

}
