// Variables as places in memory: their members and elements, and the headers that make them ready for use.

#include "modra/codegen/block.h"
#include "modra/codegen/generator.h"
#include "modra/codegen/moves/move_manager.h"
#include "modra/codegen/temporaries.h"
#include "modra/items/function.h"
#include "modra/module/module.h"
#include "modra/types/type_manager.h"

namespace modra {

CKvVariable& CKvCodeGenMgr::placeOf(const Value& value) {
    if (CKvVariable* variable = value.variable()) return *variable;
    CKvTypeRoot& type = required(value.type);
    CKvVariable& temporary = module().variables.createTemp(&type.modify(EKvModifyType_GetProperty));
    if (value.isConstant() && type.kind == EKvType_Reference) {
        createRegLoad(value, EKvReg_A);
        createRegStoreVariable(temporary, EKvIndir_Direct);
    } else {
        module().moves.move(temporary, value);
    }
    return temporary;
}

// The parameters of system calls have addresses that the linker never sees, and so have their parts.
static CKvAddress& addressIn(CKvModule& module, CKvAddress& whole, uint32_t offset) {
    if (!whole.tag.empty()) return whole.at(offset);
    CKvAddress& address = module.addresses.create(whole.kind, {});
    address.define(whole.value + offset);
    return address;
}

CKvVariable& CKvCodeGenMgr::partOf(CKvVariable& whole, uint32_t offset, CKvTypeRoot& type) {
    if (!whole.address) module().variables.allocate(whole);
    CKvVariable& part = module().variables.createTemp(&type);
    part.address = &addressIn(module(), *whole.address, offset);
    part.isPart = true;
    keepFor(part, temporaryAround(whole));
    return part;
}

void CKvCodeGenMgr::prepareForWriting(CKvVariable& variable) {
    if (isTemporary(variable) && variable.constructedIn != currentBlock().number && variable.type->isHeaderInit())
        createAlloc(variable);
}

void CKvCodeGenMgr::construct(CKvVariable& variable, CKvTypeRoot& type) {
    if (!type.isHeaderInit()) return;
    constructAt(variable, type, 0);
    if (isTemporary(variable)) variable.constructedIn = currentBlock().number;
}

// A string gets the length 0 and its capacity.
void CKvCodeGenMgr::constructAt(CKvVariable& variable, CKvTypeRoot& type, uint32_t depth) {
    if (depth > deepestNesting) ThrowError(errors::invalidData, "type is nested too deeply");
    const auto constructPart = [&](uint32_t offset, CKvTypeRoot& partType) {
        constructAt(partOf(variable, offset, partType), partType, depth + 1);
    };
    if (auto* string = type.as<CKvStringType>()) {
        createRegLoad(module().constants.uintValue(string->maxLength << 8), EKvReg_A);
        createRegStoreVariable(variable, EKvIndir_Direct);
    } else if (auto* array = type.as<CKvArrayType>()) {
        if (type.kind == EKvType_ArrayB) return createInitObject(variable, type, array->fixups);
        for (uint32_t index = 0; index < array->elementCount; ++index)
            constructPart(array->offsetOf(index), array->base);
    } else if (auto* structure = type.as<CKvStructType>()) {
        if (type.kind == EKvType_StructB) return createInitObject(variable, type, structure->fixups);
        for (const CKvStructMember* member : structure->members)
            if (member->type && member->type->isHeaderInit()) constructPart(member->offset, *member->type);
    }
}

// BASIC finds the elements of its arrays and structures by a header, which names the record of their type. The device
// writes it, and those of all that is inside: !initobj(variable, record).
void CKvCodeGenMgr::createInitObject(CKvVariable& variable, CKvTypeRoot& type, FixupList& recordUses) {
    CKvFunction& initializer = stdFunction(EKvStdFunc_initobj, 2);
    module().moves.moveRef(*initializer.arguments[0], variable);
    createRegLoadTypeRecord(type, recordUses);
    storeAddressIn(*initializer.arguments[1]);
    createInvoke(initializer);
}

}
