#include "common/model/file_name_list.h"

#include "common/model/methods.h"

HRESULT IKvFileNameListImpl::Clear() {
    names_.clear();
    texts_.clear();
    return S_OK;
}

HRESULT IKvFileNameListImpl::get_Item(ULONG_PTR index, BSTR* name) {
    return index < names_.size() ? returnText(names_[index], name) : com::fail(E_INVALIDARG);
}

HRESULT IKvFileNameListImpl::Find(BSTR name, VARIANT_BOOL* isPresent) {
    return returnValue(texts_.contains(terminatedText(name)), isPresent);
}

HRESULT IKvFileNameListImpl::Add(BSTR name) {
    return com::guard([&] { return add(terminatedText(name)) ? S_OK : S_FALSE; });
}

bool IKvFileNameListImpl::add(std::u16string_view name) {
    if (texts_.contains(name)) return false;
    names_.push_back(*texts_.emplace(name).first);
    return true;
}
