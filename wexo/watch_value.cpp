#include "wexo/watch_value.h"

#include "wexo/database.h"

namespace wexo {

WatchValue WatchValue::ofConstant(Ref<IKvValue> constant) {
    return {.kind = EKvWatchValue_Const, .type = constant ? typeOf(constant) : nullptr, .constant = constant};
}

CKvWatchValue::CKvWatchValue(WatchValue value)
    : value_(isReference(value.type) ? WatchValue::ofType(targetOf(value.type)) : std::move(value)) {}

}
