#pragma once
// What is known of an operand or a result.

#include "interfaces/wexo.h"
#include "system/object.h"

namespace wexo {

struct WatchValue {
    static WatchValue ofType(Ref<IKvType> type) { return {EKvWatchValue_Type, std::move(type)}; }
    static WatchValue ofConstant(Ref<IKvValue> constant);
    static WatchValue at(ULONG_PTR address, Ref<IKvType> type) {
        return {EKvWatchValue_Address, std::move(type), uint32_t(address)};
    }

    EKvWatchValue kind = EKvWatchValue_Const;
    Ref<IKvType> type = {};
    ULONG_PTR address = KV_NONE;
    Ref<IKvSrcItem> item = {};
    Ref<IKvValue> constant = {};
};

// The same for the client, who never sees a reference: only the type that it refers to.
class CKvWatchValue final : public com::Object<IKvWatchValue> {
public:
    explicit CKvWatchValue(WatchValue value);

    HRESULT get_Kind(EKvWatchValue* kind) override { return returnValue(value_.kind, kind); }
    HRESULT get_Type(IKvType** type) override { return returnObject(value_.type.get(), type); }
    HRESULT get_Address(ULONG_PTR* address) override { return returnValue(value_.address, address); }
    HRESULT get_SrcItem(IKvSrcItem** item) override { return returnObject(value_.item.get(), item); }
    HRESULT get_Value(IKvValue** value) override { return returnObject(value_.constant.get(), value); }

private:
    const WatchValue value_;
};

}
