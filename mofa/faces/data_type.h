#pragma once
// Data types as component objects: those of a file's variables and those that clients make.

#include "mofa/faces/elements.h"

class CMofaDataType : public com::Object<IMofaDataType, IMofaCreateDataType> {
public:
    CMofaDataType() = default;
    // A type that a descriptor describes; VOID has none.
    CMofaDataType(MOFA_DATA_TYPES type, LONG size, Ref<IMofaTypeDesc> description)
        : type_(type), size_(size), description_(std::move(description)) {}

    HRESULT get_Name(BSTR* pstrName) override;
    HRESULT get_Type(MOFA_DATA_TYPES* pType) override;
    HRESULT get_Size(LONG* pnSize) override;
    HRESULT get_TypeDesc(IMofaTypeDesc** ppTypeDesc) override;

    HRESULT CreateSimpleType(MOFA_DATA_TYPES Type) override;
    HRESULT CreateStringType(LONG nStringMaxLen) override;
    HRESULT CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount) override;
    HRESULT CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType) override;

private:
    void become(const Ref<IMofaTypeDesc>& description);

    MOFA_DATA_TYPES type_ = MOFA_TYPE_UNKNOWN;
    LONG size_ = 0;
    Ref<IMofaTypeDesc> description_;
};

class CMofaDataTypeFactory : public com::Object<IMofaDataTypeFactory> {
public:
    HRESULT CreateSimpleType(MOFA_DATA_TYPES Type, IMofaDataType** ppDataType) override;
    HRESULT CreateStringType(LONG nStringMaxLen, IMofaDataType** ppDataType) override;
    HRESULT CreateBitFieldType(MOFA_DATA_TYPES BaseType, LONG BitOffset, LONG BitCount,
                               IMofaDataType** ppDataType) override;
    HRESULT CreateArrayType(LONG ElementCount, IMofaDataType* pElementDataType, IMofaDataType** ppDataType) override;
};
