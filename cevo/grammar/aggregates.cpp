// Initialisers of arrays and structures. They are constant: the compiler builds the variable's bytes, and the program
// copies them from its read-only data.

#include "cevo/compiler.h"
#include "common/c/struct_layout.h"
#include "common/model/lists.h"
#include "common/model/value.h"

#include <algorithm>

namespace cevo {

namespace {

constexpr size_t largestImage = 0xFFFF; // the device counts the bytes of a copy in a word

// What doesn't fit is cut off, and what is left over becomes zeros.
void writePadded(std::span<BYTE> place, std::span<const BYTE> bytes) {
    bytes = bytes.first(std::min(bytes.size(), place.size()));
    std::fill(std::ranges::copy(bytes, place.begin()).out, place.end(), 0);
}

// Both have a length, a capacity and their characters.
void writeString(std::span<BYTE> place, std::span<const BYTE> string) {
    place[0] = BYTE(std::min<size_t>(string[0], place.size() - 2));
    writePadded(place.subspan(2), string.subspan(2, place[0]));
}

void writeBits(std::span<BYTE> unit, std::span<const BYTE> bits, IKvBitFieldType& field) {
    const uint32_t mask = ((1u << com::get(field, &IKvBitFieldType::get_BitCount)) - 1)
                          << com::get(field, &IKvBitFieldType::get_BitOffset);
    for (size_t at = 0; at < unit.size(); ++at)
        unit[at] = BYTE((unit[at] & ~(mask >> 8 * at)) | bits[at]);
}

}

// char text[] = "abc"   int table[] = {1, 2, 3}
void CCompiler::ParseAutoSizeInitializer(const Variable& variable, IKvType& type) {
    const Type element = elementOf(type);
    const bool isBasic = kindOf(type) == EKvType_ArrayB;
    if (Peek() == kpp::tokenLiteral && isByte(kindOf(*element)) && !isBasic) {
        const Value text = ValueOf(ParseStringSequence(kindOf(*element) == EKvType_UInt8));
        check(variable->put_Type(TypeOf(text).get()));
        return InitializeWithText(variable, *TypeOf(text), text);
    }

    TImage image;
    if (isBasic) image = {std::vector<BYTE>(kc::basicHeaderSize), {0}};
    uint32_t count = 0;
    for (Take('{'); Peek() != '}';) {
        const auto offset = uint32_t(image.bytes.size());
        AppendBlank(image, *element);
        ParseElement(image, *element, offset, errorBackEnd);
        ++count;
        if (!Accept(',')) break;
    }
    Take('}');
    if (count == 0) Raise(errorEmptyArray);
    check(variable->put_Type(ArrayType(kindOf(type), *element, count).get()));
    MoveImage(variable, image);
}

// {1, {2, 3}, "four",}
void CCompiler::ParseConstAggregate(TImage& image, IKvType& type, uint32_t offset) {
    const Nesting level(*this);
    if (kindOf(type) == EKvType_Pointer) Raise(errorInvalidInitializer); // whose elements lie elsewhere
    Take('{');
    for (ULONG_PTR index = 0; Peek() != '}'; ++index) {
        ULONG_PTR place = 0;
        Type element;
        CheckHResult(operators_->ConstIndexOperatorToOffsetOperator(&type, index, &place, element.put()));
        ParseElement(image, *element, offset + uint32_t(place), errorCannotCast);
        if (!Accept(',')) break;
    }
    Take('}');
}

// A constant that doesn't convert is refused in the compiler's words or in the back end's.
void CCompiler::ParseElement(TImage& image, IKvType& type, uint32_t offset, ECompilerError refusal) {
    if (Peek() == '{') return ParseConstAggregate(image, type, offset);
    const Value value = ParseAssignment();
    if (!isConstant(*value)) Raise(errorNotSupported, "non-const indexed initializers");
    const std::span<BYTE> place = std::span(image.bytes).subspan(offset, sizeOf(type));
    const Constant constant = constantOf(*value);
    if (IsTextFor(type, value) && bytesOf(*constant).size() - 1 <= place.size()) // it may do without its zero
        return writePadded(place, bytesOf(*constant));

    Constant converted;
    const HRESULT result = moves_->Cast(constant.get(), &type, converted.put());
    if (FAILED(result) && refusal == errorCannotCast) ReportTypeError(refusal, type, *typeOf(*constant));
    CheckHResult(result);
    WarnOfCut(type, TextSizeOf(value));
    switch (kindOf(type)) {
    case EKvType_String: return writeString(place, bytesOf(*converted));
    case EKvType_BitField: return writeBits(place, bytesOf(*converted), static_cast<IKvBitFieldType&>(type));
    default: return writePadded(place, bytesOf(*converted));
    }
}

// Zeros, but for the headers.
void CCompiler::AppendBlank(TImage& image, IKvType& type) {
    const size_t offset = image.bytes.size();
    if (offset + sizeOf(type) > largestImage) RaiseTooBig();
    image.bytes.resize(offset + sizeOf(type));
    WriteHeaders(image, type, uint32_t(offset));
}

void CCompiler::WriteHeaders(TImage& image, IKvType& type, uint32_t offset) {
    if (!hasHeaders(type)) return;
    const Nesting level(*this);
    const EKvType kind = kindOf(type);
    if (kind == EKvType_ArrayB || kind == EKvType_StructB) image.basicHeaders.push_back(offset);

    if (kind == EKvType_String) {
        image.bytes[offset + 1] = BYTE(capacityOf(type));
    } else if (isArray(kind)) {
        const Type element = elementOf(type);
        if (kind == EKvType_ArrayB) offset += kc::basicHeaderSize;
        for (uint32_t index = 0; index < countOf(type); ++index)
            WriteHeaders(image, *element, offset + index * sizeOf(*element));
    } else {
        for (const Ref<IKvStructMember>& member : itemsOf(membersOf(type)))
            if (const Type memberType = com::get(*member, &IKvStructMember::get_Type))
                WriteHeaders(image, *memberType, offset + uint32_t(com::get(*member, &IKvStructMember::get_Offset)));
    }
}

// A literal, for an array of characters.
bool CCompiler::IsTextFor(IKvType& type, const Value& value) {
    return kindOf(type) == EKvType_Array && isByte(kindOf(*elementOf(type))) && isConstant(*value) &&
           kindOf(*TypeOf(value)) == EKvType_Array;
}

void CCompiler::InitializeWithText(const Variable& variable, IKvType& array, const Value& text) {
    TImage image;
    AppendBlank(image, array);
    writePadded(image.bytes, bytesOf(*constantOf(*text)));
    MoveImage(variable, image);
}

// The headers of BASIC's arrays and structures were set when the variable got its room: the copy goes around them.
void CCompiler::MoveImage(const Variable& variable, const TImage& image) {
    const auto constantAt = [&](const Type& type, uint32_t offset) {
        return ValueOf(call(*constants_, &IKvConstMgr::CreateValue, type.get(), image.bytes.data() + offset));
    };
    if (image.basicHeaders.empty()) return Move(ValueOf(variable), constantAt(typeOf(*variable), 0));

    uint32_t start = 0;
    const auto moveUpTo = [&](uint32_t end) {
        if (end == start) return;
        const Type stretch = ArrayType(EKvType_Array, *SimpleType(EKvType_UInt8), end - start);
        const Value part = ValueOf(variable);
        CheckHResult(operators_->CodeGenOffsetOperator(part.get(), start, stretch.get()));
        Move(part, constantAt(stretch, start));
    };
    for (const uint32_t header : image.basicHeaders) {
        moveUpTo(header);
        start = header + kc::basicHeaderSize;
    }
    moveUpTo(uint32_t(image.bytes.size()));
}

}
