#pragma once
// Short ways to make constants of any type, and to tell what came of a call.

#include "modra/types/test/test_types.h"

struct TestConstants : TestTypes {
    using Value = Ref<IKvValue>;

    const Ref<IKvOperatorMgr> operators = com::get(*module, &IKvModule::get_OperatorMgr);
    const Ref<IKvMoveMgr> moves = com::get(*module, &IKvModule::get_MoveMgr);
    const Type boolean = simple(EKvType_Bool), dword = simple(EKvType_UInt32), real = simple(EKvType_Float);

    // Of at most 8 bytes.
    Value image(const Type& type, int64_t bytes) const {
        return resultOf(*constants, &IKvConstMgr::CreateValue, type.get(), &bytes);
    }
    Value fraction(float value) const { return resultOf(*constants, &IKvConstMgr::CreateFloatValue, value); }
    Value literal(std::string_view text) const {
        return resultOf(*constants, &IKvConstMgr::CreateLiteralValue, text.data(), text.size(), VARIANT_FALSE);
    }
    Value stringOf(std::string_view text) const {
        return resultOf(*constants, &IKvConstMgr::CreateStringValue, text.data(), text.size());
    }
};

// The text that the call gives, or that of its failure.
template <class Call> std::string outcomeOf(Call call) {
    try {
        return call();
    } catch (const com::ComError& error) {
        return error.what();
    }
}
