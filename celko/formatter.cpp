#include "celko/formatter.h"

#include "common/model/kinds.h"
#include "common/model/lists.h"
#include "system/text.h"

namespace kc {
namespace {

using kpp::FaceOf;

constexpr kpp::TVocabulary vocabulary{
    .language = EKvLang_C,
    .simpleTypes = {"void",  "bool",          "char",     "unsigned char", "int",     "unsigned int",
                    "long",  "unsigned long", "float",    "string",        "pointer", "reference",
                    "array", "arrayb",        "bitfield", "enum",          "__enum",  "struct",
                    "union", "structb",       "function", "property"},
    .unaryOperators = {"-", "~", "&", "*", "ref", "deref"},
    .binaryOperators = {"+", "-", "*", "/", "%", "<<", ">>", "&", "^", "|", "[]"},
    .relationalOperators = {"==", "!=", "<", "<=", ">", ">="},
    .valueFormat = EKvFormat_HexC,
};

constexpr const char* indent = "&nbsp;&nbsp;&nbsp;&nbsp;";

std::string withName(const std::string& type, std::string_view name) {
    return name.empty() ? type : text::format("%s %s", type, name);
}

}

const kpp::TVocabulary& CFormatter::Vocabulary() const { return vocabulary; }

// "!" begins the name that the parsers give to a type without one, and in a program database also the tag of a type
// that belongs to one file or function.
std::string CFormatter::FormatName(const std::string& name, LONG format) const {
    const bool isPrivate = name.starts_with('!');
    if (!name.empty() && !name.starts_with("!unnamed_")) return name.substr(isPrivate);
    return format & EKvFormat_Html ? "<font color=#808080>&lt;unnamed&gt;</font>" : "<unnamed>";
}

std::string CFormatter::FormatTypeText(IKvType* type, std::string_view name, LONG format) const {
    switch (const EKvType kind = KindOf(type)) {
    case EKvType_String: return withName(FormatStringType(*FaceOf<IKvStringType>(type), format), name);
    case EKvType_Pointer:
    case EKvType_Reference: {
        const Ref<IKvType> base = com::get(*FaceOf<IKvPointerType>(type), &IKvPointerType::get_BaseType);
        return withName(FormatTypeText(base.get(), "", format) + (kind == EKvType_Pointer ? "*" : "&"), name);
    }
    case EKvType_Array:
    case EKvType_ArrayB: return FormatArrayType(type, name, format);
    case EKvType_BitField: return FormatBitFieldType(*FaceOf<IKvBitFieldType>(type), name, format);
    case EKvType_Enum:
    case EKvType_Struct:
    case EKvType_Union:
    case EKvType_StructB: return withName(FormatNamedType(*FaceOf<IKvNamedType>(type), format), name);
    case EKvType_Function: return FormatFunction(*FaceOf<IKvFunctionType>(type), nullptr, format, noArgument);
    case EKvType_Property: return withName(FormatPropertyType(*FaceOf<IKvPropertyType>(type), format), name);
    default: return withName(FormatSimpleTypeText(kind, format), type ? name : "");
    }
}

// string <16>
std::string CFormatter::FormatStringType(IKvStringType& type, LONG format) const {
    const ULONG_PTR capacity = com::get(type, &IKvStringType::get_MaxLength);
    const char* const layout = capacity == 255 ? "%s" : format & EKvFormat_Html ? "%s &lt;%d&gt;" : "%s <%d>";
    return text::format(layout, FormatKeyword("string", format), capacity);
}

// int a[2][3]
std::string CFormatter::FormatArrayType(Ref<IKvType> type, std::string_view name, LONG format) const {
    std::string dimensions;
    while (const Ref<IKvArrayType> array = type.as<IKvArrayType>()) {
        const ULONG_PTR count = com::get(*array, &IKvArrayType::get_ElementCount);
        dimensions += count != 0 ? text::format("[%d]", count) : "[]";
        type = com::get(*array, &IKvArrayType::get_BaseType);
    }
    return FormatTypeText(type.get(), name, format) + dimensions;
}

// int mode:3
std::string CFormatter::FormatBitFieldType(IKvBitFieldType& type, std::string_view name, LONG format) const {
    const std::string base = FormatTypeText(com::get(type, &IKvBitFieldType::get_BaseType).get(), "", format);
    return text::format("%s:%d", withName(base, name), com::get(type, &IKvBitFieldType::get_BitCount));
}

// struct Point
std::string CFormatter::FormatNamedType(IKvNamedType& type, LONG format) const {
    return withName(FormatSimpleTypeText(KindOf(&type), format),
                    FormatName(com::get(type, &IKvNamedType::get_Name), format));
}

// int property
std::string CFormatter::FormatPropertyType(IKvPropertyType& type, LONG format) const {
    const Ref<IKvType> value = com::get(type, &IKvPropertyType::get_ValueType);
    return withName(FormatTypeText(value.get(), "", format), FormatKeyword("property", format));
}

// int __syscall f(int a, char b), or without a declaration int (int, char). Every format but 0 lays it out as HTML.
std::string CFormatter::FormatFunction(IKvFunctionType& type, IKvFunctionDecl* decl, LONG format, LONG hiArg) const {
    std::string head = FormatTypeText(com::get(type, &IKvFunctionType::get_ReturnType).get(), "", format) + " ";
    if (com::get(type, &IKvFunctionType::get_Convention) == EKvCallConv_Syscall)
        head += FormatKeyword("__syscall", format != 0 ? EKvFormat_Html : EKvFormat_Text) + " ";
    if (const Ref<IKvSrcItem> function = decl ? com::get(*decl, &IKvDecl::get_SrcItem) : nullptr)
        head += GetFullName(*function, format);

    if (decl || format == 0 || itemsOf(com::get(type, &IKvFunctionType::get_ArgumentTypeList)).size() < 2)
        return text::format("%s(%s)", head, FormatArguments(type, decl, format, hiArg, ", "));
    const std::string newLine = text::format("<br>%s", indent);
    return text::format("%s(%s%s%s)", head, newLine, FormatArguments(type, decl, format, hiArg, "," + newLine),
                        newLine);
}

std::string CFormatter::FormatItemText(const TItemRequest& request) const {
    return FormatDeclaration(request) + (request.format & EKvFormat_NoSemicolon ? "" : ";");
}

std::string CFormatter::FormatDeclaration(const TItemRequest& request) const {
    IKvSrcItem& item = request.item;
    const LONG format = request.format;
    const Ref<IKvType> type = com::get(item, &IKvSrcItem::get_Type);
    switch (com::get(item, &IKvSrcItem::get_Kind)) {
    case EKvSrcItem_Type: return FormatTypeItem(type.get(), request);
    case EKvSrcItem_Const: return FormatConstItem(*FaceOf<IKvConstItem>(&item), format);
    case EKvSrcItem_Function:
        return FormatFunction(*FaceOf<IKvFunctionType>(type.get()), Ref(request.decl).as<IKvFunctionDecl>().get(),
                              format, request.hiArg);
    case EKvSrcItem_Object: return withName(FormatKeyword("object", format), GetFullName(item, format));
    case EKvSrcItem_Property:
    case EKvSrcItem_Variable:
    case EKvSrcItem_StructMember: return FormatTypeText(type.get(), GetFullName(item, format), format);
    default: return "";
    }
}

// typedef unsigned char byte; an enumeration or structure stands for itself, unless it has another name.
std::string CFormatter::FormatTypeItem(IKvType* type, const TItemRequest& request) const {
    const auto enumeration = Ref(type).as<IKvEnumType>();
    const auto structure = Ref(type).as<IKvStructType>();
    const std::string text = enumeration ? FormatDefinition(*enumeration, request)
                             : structure ? FormatDefinition(*structure, request)
                                         : FormatTypeText(type, "", request.format);
    const auto named = Ref(type).as<IKvNamedType>();
    if (named && com::get(*named, &IKvNamedType::get_Name) == com::get(request.item, &IKvSrcItem::get_Name))
        return text;
    return text::format("%s %s %s", FormatKeyword("typedef", request.format), text,
                        GetFullName(request.item, request.format));
}

// const LIMIT = 300
std::string CFormatter::FormatConstItem(IKvConstItem& item, LONG format) const {
    const std::string head = withName(FormatKeyword("const", format), GetFullName(item, format));
    const Ref<IKvValue> value = com::get(item, &IKvConstItem::get_Value);
    return value ? head + " = " + FormatValueText(*value, format) : head;
}

std::string CFormatter::FormatMember(IKvEnumMember& member) const { return FormatEnumMember(member); }

std::string CFormatter::FormatMember(IKvStructMember& member) const {
    const Ref<IKvType> type = com::get(member, &IKvStructMember::get_Type);
    return FormatTypeText(type.get(), com::get(member, &IKvStructMember::get_Name), EKvFormat_Html) + ";";
}

// struct Point, and on request its first members between braces, each on a line.
template <class Type> std::string CFormatter::FormatDefinition(Type& type, const TItemRequest& request) const {
    std::string text = FormatTypeText(&type, "", request.format);
    if (!request.withMembers || com::get(type, &IKvType::get_IsIncomplete)) return text;
    const auto members = itemsOf(com::get(type, &Type::get_MemberList));
    text += "<br>{<br>";
    for (size_t i = 0; i < std::min(members.size(), maxListedMembers); ++i)
        text += indent + FormatMember(*members[i]) + "<br>";
    if (members.size() > maxListedMembers) text += text::format("%s<br>", moreMembers);
    return text + "}";
}

}
