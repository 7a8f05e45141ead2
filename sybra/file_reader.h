#pragma once
// The text of a file as it is on the disk.

#include "interfaces/sybra.h"
#include "system/files.h"
#include "system/object.h"

namespace sybra {

class CKvFileReader final : public com::Object<IKvReader> {
public:
    explicit CKvFileReader(std::string path) : path_(std::move(path)) {}

    HRESULT Read(IKvBuffer* text) override {
        if (!text) return com::fail(E_POINTER);
        return com::guard([&] {
            // Nobody has written that much, and the project would not open before it is parsed.
            constexpr uint64_t mostBytes = 64 << 20;
            if (files::size(path_) > mostBytes) throw errors::SystemError(errors::notEnoughMemory, path_);
            const std::vector<uint8_t> bytes = files::read(path_);
            return text->Write(bytes.data(), bytes.size());
        });
    }

private:
    const std::string path_;
};

}
