#pragma once
// A module: all that is known about one source file or one built program. It owns the memory of its managers and of
// all that they keep, and lives while a client holds any of these parts.

#include "modra/module/alloc_info.h"
#include "modra/module/imports.h"
#include "system/object.h"

namespace modra {

class CKvAddressMgr;
class CKvCodeGenMgr;
class CKvConstMgr;
class CKvDeclMgr;
class CKvFileMgr;
class CKvFunctionMgr;
class CKvLineInfoMgr;
class CKvMacroMgr;
class CKvMoveMgr;
class CKvOperatorMgr;
class CKvRegisterMgr;
class CKvScopeMgr;
class CKvTypeMgr;
class CKvTypeRoot;
class CKvVariableMgr;
class ReparsePoints;
class SrcItem;

class CKvModule final : public com::Object<IKvModule, com::ErrorInfoFor<IKvModule>>, public Owner {
public:
    CKvModule();
    ~CKvModule() override;

    uint32_t codeAddressSize = 2; // or 3
    uint32_t dataAddressSize = 2; // or 4
    CKvAllocInfo allocInfo;
    Imports imports;
    List<IKvSrcItemList, SrcItem> usedImports; // in the order of their first use

    // Made in this order: a manager's constructor may use those above it.
    CKvTypeMgr& types;
    CKvConstMgr& constants;
    CKvVariableMgr& variables;
    CKvFunctionMgr& functions;
    CKvDeclMgr& decls;
    CKvScopeMgr& scopes;
    CKvAddressMgr& addresses;
    CKvFileMgr& files;
    CKvLineInfoMgr& lines;
    CKvMacroMgr& macros;
    CKvOperatorMgr& operators;
    CKvMoveMgr& moves;
    CKvRegisterMgr& registers;
    CKvCodeGenMgr& generator;

    Text filePath() const { return filePath_; }
    TextView fileName() const;
    // The type for one of this module's parts to point to: the same one, or a registered copy of one that may go
    // sooner.
    CKvTypeRoot* keep(CKvTypeRoot* type);
    CKvTypeRoot* keep(IKvType* type);
    // Changes nothing when the target can't hold this module.
    void exportTo(CKvModule& target);

    HRESULT Clear() override;
    HRESULT Load(IKvObjFile* file) override;
    HRESULT Save(IKvObjFile* file) override;
    HRESULT get_AllocInfo(IKvAllocInfo** result) override;
    HRESULT get_FilePath(BSTR* result) override;
    HRESULT put_FilePath(BSTR argument) override;
    HRESULT get__FilePath(void** result) override;
    HRESULT get_FileName(BSTR* result) override;
    HRESULT get_TypeMgr(IKvTypeMgr** result) override;
    HRESULT get_ConstMgr(IKvConstMgr** result) override;
    HRESULT get_VariableMgr(IKvVariableMgr** result) override;
    HRESULT get_FunctionMgr(IKvFunctionMgr** result) override;
    HRESULT get_DeclMgr(IKvDeclMgr** result) override;
    HRESULT get_ScopeMgr(IKvScopeMgr** result) override;
    HRESULT get_AddressMgr(IKvAddressMgr** result) override;
    HRESULT get_FileMgr(IKvFileMgr** result) override;
    HRESULT get_LineInfoMgr(IKvLineInfoMgr** result) override;
    HRESULT get_MacroMgr(IKvMacroMgr** result) override;
    HRESULT get_OperatorMgr(IKvOperatorMgr** result) override;
    HRESULT get_MoveMgr(IKvMoveMgr** result) override;
    HRESULT get_RegisterMgr(IKvRegisterMgr** result) override;
    HRESULT get_CodeGenMgr(IKvCodeGenMgr** result) override;
    HRESULT get_ImportList(IKvModuleList** result) override;
    HRESULT get_UsedImportList(IKvSrcItemList** result) override;
    HRESULT Import(IKvModule* other) override;
    HRESULT Export(IKvModule* target) override;
    HRESULT Use(IKvSrcItem* item) override;
    HRESULT get_ReparsePointList(IKvIntegerList** result) override;
    HRESULT AddReparsePoint(LONG line) override;
    HRESULT FindReparsePoint(LONG line, LONG* result) override;
    HRESULT ClearReparsePoints(LONG line) override;

private:
    Text filePath_;
    PointerSet<SrcItem> isUsed_;
    ReparsePoints& reparsePoints_;
};
inline CKvModule* own(IKvModule* module) { return static_cast<CKvModule*>(module); }

}
