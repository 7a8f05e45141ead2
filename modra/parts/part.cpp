#include "modra/parts/part.h"

#include "modra/module/module.h"

namespace modra {

Text Owner::path(TextView path) {
    if (path.empty()) return {};
    if (path == lastPath_.view()) return lastPath_;
    const Text* stored = paths_.find(path);
    if (!stored) {
        stored = &memory_.make<Text>(memory_, path);
        paths_.add(memory_, *stored, stored);
    }
    return lastPath_ = *stored;
}

// A state of the super-module holds its modules itself, and so none of them may hold it.
bool Owner::holdAnother(const Owner& other) {
    return module_ && other.module_ && module_->imports.hold(*other.module_);
}

}
