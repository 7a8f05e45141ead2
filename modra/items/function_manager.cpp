#include "modra/items/function_manager.h"

#include "modra/items/addresses.h"
#include "modra/module/module.h"
#include "modra/parts/links.h"
#include "modra/scopes/scope_manager.h"
#include "modra/types/type_manager.h"

namespace modra {

static bool isStdFunction(EKvStdFunc function) { return ULONG(function) < EKvStdFunc__Count; }

TextView stdFunctionName(EKvStdFunc function) {
    static constexpr TextView names[] = {
        u"!strload",  u"!strcpy",        u"!strcmp",   u"!strcat",  u"!load",     u"!memcpy",   u"!chkptr", u"!jmptbl",
        u"!gotohtml", u"!finalgotohtml", u"!doevents", u"!initobj", u"!sto32",    u"!sto32i",   u"!stof",   u"!stofi",
        u"!ltof",     u"!ultof",         u"!round",    u"!lround",  u"val",       u"lval",      u"strtof",  u"str",
        u"stri",      u"lstr",           u"lstri",     u"!fstr",    u"!bintostr", u"!strtobin", u"!lneg",   u"!lnot",
        u"!ladd",     u"!lsub",          u"!lmul",     u"!ldiv",    u"!ldivi",    u"!lmod",     u"!lmodi",  u"!land",
        u"!lor",      u"!lxor",          u"!lshl",     u"!lshr",    u"!lcmp",     u"!fneg",     u"!fadd",   u"!fsub",
        u"!fmul",     u"!fdiv",          u"!fcmp",
    };
    static_assert(std::size(names) == EKvStdFunc__Count);
    return isStdFunction(function) ? names[function] : u"?";
}

// `int f(char a, long b)` gets the variables f:0 and f:1, and f:3 for the reference to its result.
CKvFunction& CKvFunctionMgr::create(TextView name, CKvFunctionType& type) {
    auto& function = owner().make<CKvFunction>(owner().text(name), &type);
    if (type.convention == EKvCallConv_Pcall)
        function.address = &module().addresses.create(EKvAddress_Code, owner().text({u"?F:", name}));
    for (CKvTypeRoot* argument : type.arguments) {
        function.arguments.add(&createSlot(function, EKvVariable_Arg, function.arguments.size(), *argument));
        function.frameSize += argument->size;
    }
    if (CKvTypeRoot& returned = required(type.returnType); returned.kind != EKvType_Void) {
        CKvTypeRoot& reference = returned.modify(EKvModifyType_Reference);
        function.result = &createSlot(function, EKvVariable_RetVal, function.arguments.size() + 1, reference);
        function.frameSize += module().dataAddressSize;
    }
    enter(function);
    return function;
}

// The slots of all system calls lie in one area from address 0, which the linker need not know.
CKvVariable& CKvFunctionMgr::createSlot(CKvFunction& function, EKvVariable kind, uint32_t number, CKvTypeRoot& type) {
    const Text name = owner().text({function.name, u":", Decimal(number)});
    CKvVariable& slot = module().variables.create(kind, name, &type, nullptr);
    if (!function.address) {
        slot.address->tag = {};
        slot.address->define(function.frameSize);
    }
    return slot;
}

void CKvFunctionMgr::makeRoom(size_t count) {
    list.makeRoom(count);
    byName_.makeRoom(memory(), count);
    byAddress.makeRoom(memory(), count);
}

void CKvFunctionMgr::enter(CKvFunction& function) {
    list.add(&function);
    byName_.add(memory(), function.name, &function);
}

CKvFunction* CKvFunctionMgr::stdFunction(EKvStdFunc function) {
    if (!isStdFunction(function)) throw com::ComError(E_INVALIDARG);
    CKvFunction*& known = stdFunctions_[function];
    return known ? known : known = platformFunction(stdFunctionName(function));
}

CKvFunction* CKvFunctionMgr::platformFunction(TextView name) {
    CKvDecl* decl = required(module().scopes.global()).find(name);
    return decl ? decl->item.as<CKvFunction>() : nullptr;
}

static CKvFunctionType* functionTypeOf(const CKvFunction* function) {
    if (!function || !function->type || function->type->kind != EKvType_Function) return nullptr;
    return static_cast<CKvFunctionType*>(function->type);
}

CKvProperty& CKvFunctionMgr::createProperty(TextView name, CKvFunction* getter, CKvFunction* setter) {
    CKvTypeRoot& type = module().types.propertyType(functionTypeOf(getter), functionTypeOf(setter));
    auto& property = owner().make<CKvProperty>(owner().text(name), &type, getter, setter);
    properties.add(&property);
    propertiesByName_.add(memory(), property.name, &property);
    return property;
}

CKvObject& CKvFunctionMgr::createObject(TextView name) {
    auto& object = owner().make<CKvObject>(owner().text(name));
    objects.add(&object);
    objectsByName_.add(memory(), object.name, &object);
    return object;
}

void CKvFunctionMgr::exportTo(CKvFunctionMgr& target) const {
    for (CKvFunction* function : list)
        if (function->syscall != -1 || (function->address && function->address->isNeeded()))
            target.list.import(*function);
    for (CKvObject* object : objects)
        target.objects.import(*object);
}

HRESULT CKvFunctionMgr::Clear() {
    list.clear();
    byName_.clear();
    byAddress.clear();
    bySyscall.clear();
    std::ranges::fill(stdFunctions_, nullptr);
    properties.clear();
    propertiesByName_.clear();
    objects.clear();
    objectsByName_.clear();
    return S_OK;
}

HRESULT CKvFunctionMgr::get_FunctionList(IKvFunctionList** result) { return give(&list, result); }

HRESULT CKvFunctionMgr::ImportFunction(IKvFunction* function) {
    return com::guard([&] { list.import(required(own(function))); });
}

HRESULT CKvFunctionMgr::CreateFunction(BSTR name, IKvFunctionType* type, IKvFunction** result) {
    return com::guard([&] {
        auto& kept = static_cast<CKvFunctionType&>(required(module().keep(type)));
        return giveIfWanted(&create(terminatedText(name), kept), result);
    });
}

HRESULT CKvFunctionMgr::FindFunctionByName(BSTR name, IKvFunction** result) {
    return give(find(terminatedText(name)), result);
}

HRESULT CKvFunctionMgr::FindFunctionByNameNoCase(BSTR name, IKvFunction** result) {
    return give(find({terminatedText(name), Case::ignored}), result);
}

HRESULT CKvFunctionMgr::FindFunctionByAddress(ULONG_PTR address, IKvFunction** result) {
    return give(byAddress.find(uint32_t(address)), result);
}

HRESULT CKvFunctionMgr::FindSyscall(LONG syscall, IKvFunction** result) {
    return give(bySyscall.find(uint32_t(syscall)), result);
}

HRESULT CKvFunctionMgr::get_StdFunction(EKvStdFunc function, IKvFunction** result) {
    return com::guard([&] { return give(stdFunction(function), result); });
}

HRESULT CKvFunctionMgr::get_StdFunctionName(EKvStdFunc function, BSTR* result) {
    return returnText(stdFunctionName(function), result);
}

HRESULT CKvFunctionMgr::get_PropertyReadWriteAddress(ULONG_PTR* result) {
    const CKvAllocInfo& sizes = module().allocInfo;
    return returnValue(sizes.platformSize + sizes.globalSize + sizes.localSize + sizes.stackSize, result);
}

HRESULT CKvFunctionMgr::get_PropertyList(IKvPropertyList** result) { return give(&properties, result); }

HRESULT CKvFunctionMgr::CreateProperty(BSTR name, IKvFunction* getter, IKvFunction* setter, IKvProperty** result) {
    return com::guard([&] {
        CKvProperty& property =
            createProperty(terminatedText(name), held(owner(), own(getter)), held(owner(), own(setter)));
        return giveIfWanted(&property, result);
    });
}

HRESULT CKvFunctionMgr::FindProperty(BSTR name, IKvProperty** result) {
    return give(propertiesByName_.find(terminatedText(name)), result);
}

HRESULT CKvFunctionMgr::FindPropertyNoCase(BSTR name, IKvProperty** result) {
    return give(propertiesByName_.find({terminatedText(name), Case::ignored}), result);
}

HRESULT CKvFunctionMgr::get_ObjectList(IKvObjectList** result) { return give(&objects, result); }

HRESULT CKvFunctionMgr::ImportObject(IKvObject* object) {
    return com::guard([&] { objects.import(required(own(object))); });
}

HRESULT CKvFunctionMgr::CreateObject(BSTR name, IKvObject** result) {
    return com::guard([&] { return giveIfWanted(&createObject(terminatedText(name)), result); });
}

HRESULT CKvFunctionMgr::FindObject(BSTR name, IKvObject** result) {
    return give(objectsByName_.find(terminatedText(name)), result);
}

HRESULT CKvFunctionMgr::FindObjectNoCase(BSTR name, IKvObject** result) {
    return give(objectsByName_.find({terminatedText(name), Case::ignored}), result);
}

}
