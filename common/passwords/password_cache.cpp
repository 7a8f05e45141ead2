#include "common/passwords/password_cache.h"

#include "common/passwords/secrets.h"
#include "system/errors.h"

namespace {

// All of the changes are stored, or none.
bool change(const std::function<void()>& changes) try {
    settings::together(changes);
    return true;
} catch (const errors::SystemError&) {
    return false;
}

}

bool CPasswordCache::Open(std::string_view store) {
    key_ = settings::Key("Kavor/Passwords").child(store);
    return true;
}

// A value is its own name and the password, encrypted: "0.1.2.3.4.5s3cret".
void CPasswordCache::store(std::string_view name, std::string_view password) {
    if (name.empty()) return;
    if (password.empty()) return key_->removeValue(name);
    key_->set(name, secrets::encrypt(std::string(name).append(password)));
}

std::string CPasswordCache::Read(std::string_view name) const {
    if (!key_ || name.empty()) return {};
    auto value = key_->binary(name);
    auto text = value ? secrets::decrypt(*value) : std::nullopt;
    return text && text->size() > name.size() ? text->substr(name.size()) : "";
}

bool CPasswordCache::Write(std::string_view name, std::string_view password) {
    if (!key_ || name.empty() || (password.empty() && !key_->binary(name))) return false;
    return change([&] { store(name, password); });
}

void CPasswordCache::Rename(std::string_view newName, std::string_view oldName) {
    if (!key_) return;
    change([&] {
        std::string password = Read(oldName);
        store(oldName, "");
        store(newName, password);
    });
}

void CPasswordCache::Clear() {
    if (!IsEmpty()) change([&] { key_->remove(); });
}

bool CPasswordCache::IsEmpty() const { return !key_ || key_->values().empty(); }
