// The code that makes a variable ready for use: each string in it gets the length 0 and its capacity.

#include "common/model/methods.h"
#include "modra/types/type_manager.h"
#include "system/properties.h"

namespace modra {

namespace {

class Constructor {
public:
    // The variable's module is the one being compiled; the type's may be a header's.
    Constructor(IKvVariable& variable, IKvCodeGenMgr& generator)
        : generator_(generator), module_(com::get(variable, &IKvVariable::get_Module)) {}

    void construct(const CKvTypeRoot& type, IKvVariable& variable, uint32_t depth = 0) {
        if (depth > deepestNesting) ThrowError(errors::invalidData, "type is nested too deeply");
        if (auto* string = type.as<CKvStringType>()) {
            storeHeader(*string, variable);
        } else if (auto* array = type.as<CKvArrayType>()) {
            for (uint32_t index = 0; index < array->elementCount; ++index)
                construct(array->base, *partOf(variable, array->offsetOf(index), array->base), depth + 1);
        } else {
            for (const CKvStructMember* member : type.as<CKvStructType>()->members)
                if (member->type && member->type->isHeaderInit())
                    construct(*member->type, *partOf(variable, member->offset, *member->type), depth + 1);
        }
    }

private:
    void storeHeader(const CKvStringType& type, IKvVariable& variable) {
        const Ref<IKvConstMgr> constants = com::get(*module_, &IKvModule::get_ConstMgr);
        const Ref<IKvValue> header = com::get(*constants, &IKvConstMgr::CreateUIntValue, LONG(type.maxLength << 8));
        const Ref<IKvCodeGenValue> value = com::get(generator_, &IKvCodeGenMgr::CreateValue);
        com::check(value->SetConst(header.get()));
        com::check(generator_.CreateRegLoadTac(value.get(), EKvReg_A));
        com::check(generator_.CreateRegStoreVariableTac(&variable, EKvIndir_Direct));
    }

    Ref<IKvVariable> partOf(IKvVariable& variable, uint32_t offset, const CKvTypeRoot& type) {
        const Ref<IKvOperatorMgr> operators = com::get(*module_, &IKvModule::get_OperatorMgr);
        const Ref<IKvCodeGenValue> value = com::get(generator_, &IKvCodeGenMgr::CreateValue);
        com::check(value->SetVariable(&variable));
        com::check(required(operators.get()).CodeGenOffsetOperator(value.get(), offset, type.face()));
        return &required(com::get(*value, &IKvCodeGenValue::get_Variable).get());
    }

    IKvCodeGenMgr& generator_;
    const Ref<IKvModule> module_;
};

}

void CKvTypeRoot::constructVariable(IKvVariable& variable, IKvCodeGenMgr& generator) const {
    if (isHeaderInit()) Constructor(variable, generator).construct(*this, variable);
}

}
