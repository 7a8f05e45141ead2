// Views on types. A descriptor shows an entry of a file's types, or one of its own when a client made the type.

#include "common/pcode/instructions.h"
#include "mofa/faces/data_type.h"

using namespace mofa;

template <class Face> class TypeDescBase : public com::Object<Face, com::ErrorInfoFor<Face, IMofaTypeDesc>> {
public:
    TypeDescBase(SharedTables tables, Index index) : tables_(std::move(tables)), index_(index) {}
    TypeDescBase(MOFA_DATA_TYPES kind, DWORD size, std::string name) : name_(std::move(name)) {
        own_.kind = kind;
        own_.size = size;
        own_.name = name_;
    }

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Type(MOFA_DATA_TYPES* pType) override { return returnValue(type().kind, pType); }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(type().name, pstrName); }
    HRESULT get_Size(LONG* pnSize) override { return returnValue(type().size, pnSize); }
    HRESULT get_RefCount(LONG* pnCount) override { return returnValue(type().references.size(), pnCount); }
    HRESULT get_Reference(LONG nIdx, IMofaReference** ppReference) override {
        return returnElement(nIdx, type().references.size(), ppReference,
                             [&] { return makeReference(type().references[size_t(nIdx)]); });
    }

protected:
    const TypeDescription& type() const { return tables_ ? tables_->model.types[index_] : own_; }

    SharedTables tables_;
    Index index_ = none;

private:
    std::string name_;
    TypeDescription own_;
};

class CMofaStringTypeDesc : public TypeDescBase<IMofaStringTypeDesc> {
public:
    explicit CMofaStringTypeDesc(LONG maxLength)
        : TypeDescBase(MOFA_TYPE_STRING, DWORD(maxLength + 2), text::format("string(%d)", maxLength)),
          maxLength_(maxLength) {}
    HRESULT get_MaxLength(LONG* pnMaxLength) override { return returnValue(maxLength_, pnMaxLength); }

private:
    LONG maxLength_;
};

class CMofaBitFieldTypeDesc : public TypeDescBase<IMofaBitFieldTypeDesc> {
public:
    CMofaBitFieldTypeDesc(MOFA_DATA_TYPES base, LONG offset, LONG count)
        : TypeDescBase(MOFA_TYPE_BITFIELD, simpleTypes[base].size,
                       text::format("%s:%d:%d", simpleTypes[base].name, offset, count)),
          base_(base), offset_(offset), count_(count) {}
    HRESULT get_BaseType(MOFA_DATA_TYPES* pType) override { return returnValue(base_, pType); }
    HRESULT get_BitOffset(LONG* pnBitOffset) override { return returnValue(offset_, pnBitOffset); }
    HRESULT get_BitCount(LONG* pnBitCount) override { return returnValue(count_, pnBitCount); }

private:
    MOFA_DATA_TYPES base_;
    LONG offset_, count_;
};

class CMofaArrayTypeDesc : public TypeDescBase<IMofaArrayTypeDesc> {
public:
    using TypeDescBase::TypeDescBase;
    CMofaArrayTypeDesc(LONG count, DWORD size, const std::string& elementName, IMofaDataType* element)
        : TypeDescBase(MOFA_TYPE_ARRAY, size, text::format("%s(%d)", elementName, count)), count_(count),
          element_(element) {}
    HRESULT get_ElementCount(LONG* pnCount) override {
        return returnValue(element_ ? DWORD(count_) : type().elementCount, pnCount);
    }
    HRESULT get_DataType(IMofaDataType** ppDataType) override {
        return returnObject(ppDataType, [&] { return element_ ? element_ : makeDataType(tables_, type().element); });
    }

private:
    LONG count_ = 0;
    Ref<IMofaDataType> element_; // of an array that a client made
};

class CMofaPointerTypeDesc : public TypeDescBase<IMofaPointerTypeDesc> {
public:
    using TypeDescBase::TypeDescBase;
    HRESULT get_BaseType(IMofaDataType** ppDataType) override {
        return returnObject(ppDataType, [&] { return makeDataType(tables_, type().element); });
    }
};

// A member of a structure or an enumeration.
template <class Face> class MemberView : public Element<Face> {
public:
    MemberView(SharedTables tables, Index type, size_t index)
        : tables_(std::move(tables)), type_(type), index_(index) {}
    HRESULT get_Name(BSTR* pstrName) override { return returnName(member().name, pstrName); }

protected:
    const Member& member() const { return tables_->model.types[type_].members[index_]; }
    SharedTables tables_;

private:
    Index type_;
    size_t index_;
};

class CMofaStructMember : public MemberView<IMofaStructMember> {
public:
    using MemberView::MemberView;
    HRESULT get_Offset(LONG* pnOffset) override { return returnValue(member().value, pnOffset); }
    HRESULT get_DataType(IMofaDataType** ppDataType) override {
        return returnObject(ppDataType, [&] { return makeDataType(tables_, member().type); });
    }
};

class CMofaEnumMember : public MemberView<IMofaEnumMember> {
public:
    using MemberView::MemberView;
    HRESULT get_Value(LONG* pnValue) override { return returnValue(member().value, pnValue); }
};

class CMofaStructTypeDesc : public TypeDescBase<IMofaStructTypeDesc> {
public:
    using TypeDescBase::TypeDescBase;
    HRESULT get_MemberCount(LONG* pnCount) override { return returnValue(type().members.size(), pnCount); }
    HRESULT get_Member(LONG nIdx, IMofaStructMember** ppMember) override {
        return returnElement(nIdx, type().members.size(), ppMember,
                             [&] { return com::make<CMofaStructMember>(tables_, index_, size_t(nIdx)); });
    }
    HRESULT FindMemberByName(BSTR strName, IMofaStructMember** ppMember) override {
        return returnObject(ppMember, [&]() -> Ref<IMofaStructMember> {
            Index found = findLast(type().members, bstrUtf8(strName));
            return found == none ? nullptr : com::make<CMofaStructMember>(tables_, index_, found);
        });
    }
};

class CMofaEnumTypeDesc : public TypeDescBase<IMofaEnumTypeDesc> {
public:
    using TypeDescBase::TypeDescBase;
    HRESULT get_DataType(MOFA_DATA_TYPES* pType) override { return returnValue(type().element.m_Type, pType); }
    HRESULT get_MemberCount(LONG* pnCount) override { return returnValue(type().members.size(), pnCount); }
    HRESULT get_Member(LONG nIdx, IMofaEnumMember** ppMember) override {
        return returnElement(nIdx, type().members.size(), ppMember,
                             [&] { return com::make<CMofaEnumMember>(tables_, index_, size_t(nIdx)); });
    }
};

HRESULT CMofaDataType::get_Name(BSTR* pstrName) {
    if (description_ && !isSimpleType(type_)) return description_->get_Name(pstrName);
    return returnName(simpleTypes[isSimpleType(type_) ? type_ : MOFA_TYPE_UNKNOWN].name, pstrName);
}

HRESULT CMofaDataType::get_Type(MOFA_DATA_TYPES* pType) { return returnValue(type_, pType); }
HRESULT CMofaDataType::get_Size(LONG* pnSize) { return returnValue(size_, pnSize); }
HRESULT CMofaDataType::get_TypeDesc(IMofaTypeDesc** ppTypeDesc) {
    return returnObject(ppTypeDesc, [&] { return description_; });
}

HRESULT CMofaDataType::CreateSimpleType(MOFA_DATA_TYPES Type) {
    return com::guard([&] {
        if (!isSimpleType(Type)) fail(E_INVALIDARG, "invalid simple data type '%d'", Type);
        type_ = Type;
        size_ = LONG(simpleTypes[Type].size);
    });
}

HRESULT CMofaDataType::CreateStringType(LONG nStringMaxLen) {
    return com::guard([&] {
        if (DWORD(nStringMaxLen) > 255) fail(E_INVALIDARG, "string capacity must not exceed 255");
        become(com::make<CMofaStringTypeDesc>(nStringMaxLen));
    });
}

HRESULT CMofaDataType::CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount) {
    return com::guard([&] {
        if (BitOffset < 0 || BitOffset > 15 || BitCount < 1 || BitCount > 16)
            fail(E_INVALIDARG, "bit offset and bit count must be between 0..16");
        if (BaseType < MOFA_TYPE_BYTE || BaseType > MOFA_TYPE_SHORT)
            fail(E_INVALIDARG, "invalid bitfield base data type '%d'", BaseType);
        become(com::make<CMofaBitFieldTypeDesc>(BaseType, BitOffset, BitCount));
    });
}

HRESULT CMofaDataType::CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType) {
    if (!pElementDataType) return com::fail(E_POINTER);
    return com::guard([&] {
        LONG elementSize = 0;
        Bstr elementName;
        com::check(pElementDataType->get_Size(&elementSize));
        com::check(pElementDataType->get_Name(elementName.put()));
        int64_t size = int64_t(ElementCount) * elementSize + 2;
        if (ElementCount < 0 || size > INT32_MAX) fail(E_INVALIDARG, "invalid array size");
        become(com::make<CMofaArrayTypeDesc>(ElementCount, DWORD(size), elementName.utf8(), pElementDataType));
    });
}

void CMofaDataType::become(const Ref<IMofaTypeDesc>& description) {
    description->get_Type(&type_);
    description->get_Size(&size_);
    description_ = description;
}

namespace {

template <class Create> HRESULT returnNewType(IMofaDataType** result, Create&& create) {
    return returnObject(result, [&] {
        auto type = com::make<CMofaDataType>();
        com::check(create(*type));
        return type;
    });
}

}

HRESULT CMofaDataTypeFactory::CreateSimpleType(MOFA_DATA_TYPES Type, IMofaDataType** ppDataType) {
    return returnNewType(ppDataType, [&](CMofaDataType& type) { return type.CreateSimpleType(Type); });
}
HRESULT CMofaDataTypeFactory::CreateStringType(LONG nStringMaxLen, IMofaDataType** ppDataType) {
    return returnNewType(ppDataType, [&](CMofaDataType& type) { return type.CreateStringType(nStringMaxLen); });
}
HRESULT CMofaDataTypeFactory::CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount,
                                                 IMofaDataType** ppDataType) {
    return returnNewType(ppDataType,
                         [&](CMofaDataType& type) { return type.CreateBitFieldType(BaseType, BitOffset, BitCount); });
}
HRESULT CMofaDataTypeFactory::CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType,
                                              IMofaDataType** ppDataType) {
    return returnNewType(ppDataType,
                         [&](CMofaDataType& type) { return type.CreateArrayType(ElementCount, pElementDataType); });
}

namespace mofa {

Ref<IMofaTypeDesc> makeTypeDesc(const SharedTables& tables, Index index) {
    if (index == none) return nullptr;
    const TypeDescription& type = tables->model.types[index];
    if (type.isArray()) return com::make<CMofaArrayTypeDesc>(tables, index);
    if (type.isPointer()) return com::make<CMofaPointerTypeDesc>(tables, index);
    if (type.isStructure()) return com::make<CMofaStructTypeDesc>(tables, index);
    return com::make<CMofaEnumTypeDesc>(tables, index);
}

Ref<IMofaDataType> makeDataType(const SharedTables& tables, const MOFA_DATA_TYPE& type) {
    auto kind = MOFA_DATA_TYPES(type.m_Type);
    if (kind == MOFA_TYPE_VOID || hasDescription(kind))
        return com::make<CMofaDataType>(kind, LONG(tables->model.sizeOf(type)),
                                        kind == MOFA_TYPE_VOID ? nullptr : makeTypeDesc(tables, type.m_TypeDesc));
    auto made = com::make<CMofaDataType>();
    if (kind == MOFA_TYPE_STRING)
        com::check(made->CreateStringType(type.m_String.m_MaxLength));
    else if (kind == MOFA_TYPE_BITFIELD)
        com::check(made->CreateBitFieldType(MOFA_DATA_TYPES(type.m_BitField.m_BaseType),
                                            LONG(pcode::bitFieldFirst(type.m_BitField.m_BitOffsetCount)),
                                            LONG(pcode::bitFieldCount(type.m_BitField.m_BitOffsetCount))));
    else
        com::check(made->CreateSimpleType(kind));
    return made;
}

}
