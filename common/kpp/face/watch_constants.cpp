#include "common/kpp/face/watch_constants.h"

#include "common/model/value.h"
#include "system/calls.h"

namespace kpp {

static Ref<IKvValue> simpleConstant(IKvTypeMgr& types, EKvType kind, const void* bytes) {
    return com::make<CKvValue>(com::call(types, &IKvTypeMgr::GetSimpleType, kind).get(), bytes);
}

// "abc" is 03 03 61 62 63.
static Ref<IKvValue> stringConstant(IKvTypeMgr& types, std::string_view characters) {
    if (characters.size() > UINT8_MAX) return nullptr;
    const std::string bytes = std::string(2, char(characters.size())).append(characters);
    return com::make<CKvValue>(com::call(types, &IKvTypeMgr::GetStringType, characters.size()).get(), bytes.data());
}

Ref<IKvValue> MakeWatchTruth(IKvTypeMgr& types, bool truth) { return simpleConstant(types, EKvType_Bool, &truth); }

Ref<IKvValue> MakeWatchConstant(IKvTypeMgr& types, const TToken& token) {
    if (token.code == tokenLiteral) return stringConstant(types, token.text);
    if (token.code == tokenReal) {
        const float real = float(token.real);
        return simpleConstant(types, EKvType_Float, &real);
    }
    const uint32_t integer = uint32_t(token.integer);
    const EKvType kind = integer <= INT16_MAX ? EKvType_Int16 : integer <= INT32_MAX ? EKvType_Int32 : EKvType_UInt32;
    return simpleConstant(types, kind, &integer);
}

}
