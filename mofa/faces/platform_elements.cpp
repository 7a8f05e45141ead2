// Views on what a program uses: platform objects with their properties, syscalls, linked files.

#include "mofa/faces/elements.h"

using namespace mofa;

class CMofaProperty : public Element<IMofaProperty> {
public:
    CMofaProperty(SharedTables tables, Index object, size_t index)
        : tables_(std::move(tables)), object_(object), index_(index) {}

    HRESULT get_Object(IMofaObject** ppObject) override {
        return returnObject(ppObject, [&] { return makeObject(tables_, object_); });
    }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(property().name, pstrName); }
    HRESULT get_SyscallGet(LONG* pnSyscall) override { return returnValue(property().syscallGet, pnSyscall); }
    HRESULT get_SyscallSet(LONG* pnSyscall) override { return returnValue(property().syscallSet, pnSyscall); }
    HRESULT get_DataType(IMofaDataType** ppDataType) override {
        return returnObject(ppDataType, [&] { return makeDataType(tables_, property().type); });
    }

private:
    const Property& property() const { return tables_->model.objects[object_].properties[index_]; }

    SharedTables tables_;
    Index object_;
    size_t index_;
};

class CMofaObject : public Entry<IMofaObject> {
public:
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(object().name, pstrName); }
    HRESULT get_PropertyCount(LONG* pnCount) override { return returnValue(object().properties.size(), pnCount); }
    HRESULT get_Property(LONG nIdx, IMofaProperty** ppProperty) override {
        return returnElement(nIdx, object().properties.size(), ppProperty,
                             [&] { return com::make<CMofaProperty>(tables_, index_, size_t(nIdx)); });
    }
    HRESULT FindPropertyByName(BSTR strName, IMofaProperty** ppProperty) override {
        return returnObject(ppProperty, [&]() -> Ref<IMofaProperty> {
            Index found = findLast(object().properties, bstrUtf8(strName));
            return found == none ? nullptr : com::make<CMofaProperty>(tables_, index_, found);
        });
    }

private:
    const PlatformObject& object() const { return model().objects[index_]; }
};

class CMofaSyscall : public Entry<IMofaSyscall> {
public:
    using Entry::Entry;

    HRESULT get_Idx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT get_Name(BSTR* pstrName) override { return returnName(model().syscalls[index_].name, pstrName); }
    HRESULT get_SyscallIdx(LONG* pnSyscallIdx) override {
        return returnValue(model().syscalls[index_].number, pnSyscallIdx);
    }
};

class CMofaLinkedFile : public Element<IMofaLinkedFile> {
public:
    CMofaLinkedFile(SharedTables tables, const LinkedFile& file, Index index)
        : tables_(std::move(tables)), file_(file), index_(index) {}

    HRESULT GetIdx(LONG* pnIdx) override { return returnValue(index_, pnIdx); }
    HRESULT GetFileName(BSTR* pstrFileName) override { return returnName(file_.name, pstrFileName); }
    HRESULT GetSize(LONG* pnSize) override { return returnValue(file_.size, pnSize); }
    HRESULT GetData(void* pvData, LONG nSize) override {
        return com::guard([&] {
            return returnBytes(tables_->model.bytesAt(MOFA_SECTION_FILE_DATA, file_.offset, file_.size), pvData, nSize);
        });
    }

private:
    SharedTables tables_;
    LinkedFile file_;
    Index index_;
};

namespace mofa {

Ref<IMofaObject> makeObject(const SharedTables& tables, Index index) {
    return makeEntry<CMofaObject, IMofaObject>(tables, index);
}
Ref<IMofaSyscall> makeSyscall(const SharedTables& tables, Index index) {
    return makeEntry<CMofaSyscall, IMofaSyscall>(tables, index);
}
Ref<IMofaLinkedFile> makeLinkedFile(const SharedTables& tables, const LinkedFile& file, Index index) {
    return com::make<CMofaLinkedFile>(tables, file, index);
}

}
