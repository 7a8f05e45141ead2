#include "modra/module/module.h"

#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/operators/operator_manager.h"
#include "modra/codegen/registers.h"
#include "modra/items/addresses.h"
#include "modra/items/constants.h"
#include "modra/items/function_manager.h"
#include "modra/module/files.h"
#include "modra/module/lines.h"
#include "modra/module/macros.h"
#include "modra/module/reparse_points.h"
#include "modra/scopes/scope_manager.h"
#include "modra/types/type_manager.h"

namespace modra {

CKvModule::CKvModule()
    : Owner(static_cast<IKvModule&>(*this), this), allocInfo(*this), imports(*this), usedImports(*this),
      types(make<CKvTypeMgr>()), constants(make<CKvConstMgr>()), variables(make<CKvVariableMgr>()),
      functions(make<CKvFunctionMgr>()), decls(make<CKvDeclMgr>()), scopes(make<CKvScopeMgr>()),
      addresses(make<CKvAddressMgr>()), files(make<CKvFileMgr>()), lines(make<CKvLineInfoMgr>()),
      macros(make<CKvMacroMgr>()), operators(make<CKvOperatorMgr>()), moves(make<CKvMoveMgr>()),
      registers(make<CKvRegisterMgr>()), generator(make<CKvCodeGenMgr>()), reparsePoints_(make<ReparsePoints>()) {}

// The parts go before the modules that they point into.
CKvModule::~CKvModule() { memory().destroyObjects(); }

TextView CKvModule::fileName() const {
    TextView path = filePath_;
    if (path.size() >= 2 && path[1] == u':') path.remove_prefix(2);
    return path.substr(path.find_last_of(u"/\\") + 1);
}

CKvTypeRoot* CKvModule::keep(CKvTypeRoot* type) {
    if (!type || (type->manager && hold(type->manager->owner()))) return type;
    return &types.registerType(*type);
}

CKvTypeRoot* CKvModule::keep(IKvType* type) { return keep(own(type)); }

void CKvModule::exportTo(CKvModule& target) {
    if (!target.imports.hold(*this)) return;
    types.exportTo(target.types);
    addresses.exportTo(target.addresses);
    variables.exportTo(target.variables);
    functions.exportTo(target.functions);
    files.exportTo(target.files);
}

HRESULT CKvModule::Clear() {
    return com::guard([&] {
        allocInfo.Clear();
        com::check(types.Clear());
        constants.Clear();
        variables.Clear();
        functions.Clear();
        decls.Clear();
        com::check(scopes.Clear());
        addresses.Clear();
        files.Clear();
        lines.Clear();
        macros.Clear();
        registers.Clear();
        generator.Clear();
        reparsePoints_.items.clear();
        imports.clear();
        usedImports.clear();
        isUsed_.clear();
    });
}

HRESULT CKvModule::get_AllocInfo(IKvAllocInfo** result) { return give(&allocInfo, result); }
HRESULT CKvModule::get_FilePath(BSTR* result) { return returnText(filePath_.view(), result); }
HRESULT CKvModule::put_FilePath(BSTR argument) {
    return com::guard([&] { filePath_ = path(terminatedText(argument)); });
}
HRESULT CKvModule::get__FilePath(void** result) { return giveUnits(filePath_, result); }
HRESULT CKvModule::get_FileName(BSTR* result) { return returnText(fileName(), result); }

HRESULT CKvModule::get_TypeMgr(IKvTypeMgr** result) { return give(&types, result); }
HRESULT CKvModule::get_ConstMgr(IKvConstMgr** result) { return give(&constants, result); }
HRESULT CKvModule::get_VariableMgr(IKvVariableMgr** result) { return give(&variables, result); }
HRESULT CKvModule::get_FunctionMgr(IKvFunctionMgr** result) { return give(&functions, result); }
HRESULT CKvModule::get_DeclMgr(IKvDeclMgr** result) { return give(&decls, result); }
HRESULT CKvModule::get_ScopeMgr(IKvScopeMgr** result) { return give(&scopes, result); }
HRESULT CKvModule::get_AddressMgr(IKvAddressMgr** result) { return give(&addresses, result); }
HRESULT CKvModule::get_FileMgr(IKvFileMgr** result) { return give(&files, result); }
HRESULT CKvModule::get_LineInfoMgr(IKvLineInfoMgr** result) { return give(&lines, result); }
HRESULT CKvModule::get_MacroMgr(IKvMacroMgr** result) { return give(&macros, result); }
HRESULT CKvModule::get_OperatorMgr(IKvOperatorMgr** result) { return give(&operators, result); }
HRESULT CKvModule::get_MoveMgr(IKvMoveMgr** result) { return give(&moves, result); }
HRESULT CKvModule::get_RegisterMgr(IKvRegisterMgr** result) { return give(&registers, result); }
HRESULT CKvModule::get_CodeGenMgr(IKvCodeGenMgr** result) { return give(&generator, result); }

HRESULT CKvModule::get_ImportList(IKvModuleList** result) { return give(&imports.list, result); }
HRESULT CKvModule::get_UsedImportList(IKvSrcItemList** result) { return give(&usedImports, result); }

HRESULT CKvModule::Import(IKvModule* other) {
    return com::guard([&] { imports.add(required(own(other))); });
}

HRESULT CKvModule::Export(IKvModule* target) {
    return com::guard([&] { exportTo(required(own(target))); });
}

HRESULT CKvModule::Use(IKvSrcItem* argument) {
    return com::guard([&] {
        SrcItem& item = required(own(argument));
        if (item.declaringModule == this) {
            item.setUsage(EKvSrcItemUsage_Internal);
            return S_OK;
        }
        if (isUsed_.contains(&item) || !hold(item.owner())) return S_FALSE;
        usedImports.add(&item);
        isUsed_.add(memory(), &item);
        return S_OK;
    });
}

HRESULT CKvModule::get_ReparsePointList(IKvIntegerList** result) { return give(&reparsePoints_, result); }

// Without the point a parser only starts further up.
HRESULT CKvModule::AddReparsePoint(LONG line) {
    com::guard([&] { reparsePoints_.items.push_back(line); });
    return S_OK;
}

HRESULT CKvModule::FindReparsePoint(LONG line, LONG* result) {
    return returnValue(reparsePoints_.lastUpTo(line), result);
}

HRESULT CKvModule::ClearReparsePoints(LONG line) {
    reparsePoints_.keepUpTo(line);
    return S_OK;
}

}
