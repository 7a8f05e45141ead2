#include "colra/lexers.h"

#include "system/text.h"

#include <new>

namespace colra {

int LexKvBase::PropertySet(const char* key, const char* value) try {
    if (!key || !value) return restyleNothing;
    std::string& stored = properties_[key];
    if (stored == value) return restyleNothing;
    stored = value;
    return restyleAll;
} catch (const std::bad_alloc&) {
    return restyleNothing;
}

int LexKvBase::property(std::string_view key, int standard) const {
    const auto found = properties_.find(key);
    return found == properties_.end() || found->second.empty() ? standard : int(text::leadingNumber(found->second));
}

int LexKvBase::WordListSet(int n, const char* text) try {
    return size_t(n) < lists_.size() && text && lists_[size_t(n)].Set(text) ? restyleAll : restyleNothing;
} catch (const std::bad_alloc&) {
    return restyleNothing;
}

int LexKvC::PropertySet(const char* key, const char* value) {
    if (key && value && key == std::string_view("fold") && value[0] == '1') folds_ = true;
    return restyleNothing;
}

int LexKvC::WordListSet(int n, const char* text) try {
    if (size_t(n) >= lists_.size() || !text) return restyleNothing;
    lists_[size_t(n)].Set(text);
    return restyleAll;
} catch (const std::bad_alloc&) {
    return restyleNothing;
}

}
