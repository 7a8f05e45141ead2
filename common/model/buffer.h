#pragma once
// Bytes that cross an interface: a section of an object file, a resource, the text of a source.

#include "interfaces/modra.h"
#include "system/object.h"

#include <span>
#include <vector>

// Over bytes that may be somebody else's. One that can't grow keeps what it has.
class IKvBufferImpl : public IKvBuffer {
public:
    HRESULT get_Size(ULONG_PTR* size) final { return returnValue(bytes().size(), size); }
    HRESULT put_Size(ULONG_PTR size) final;
    HRESULT get_Buffer(BYTE** start) final { return returnValue(bytes().data(), start); }
    HRESULT Read(void* target, ULONG_PTR room, ULONG_PTR* copied) final;
    HRESULT Write(const void* source, ULONG_PTR size) final;
    HRESULT Append(const void* source, ULONG_PTR size) final;
    HRESULT Clear() final { return put_Size(0); }

    virtual std::vector<BYTE>& bytes() = 0;

protected:
    ~IKvBufferImpl() = default;

private:
    HRESULT replaceFrom(size_t offset, const void* source, DWORD size);
};

class CKvBuffer final : public com::Object<IKvBufferImpl> {
public:
    explicit CKvBuffer(std::vector<BYTE> bytes = {}) : bytes_(std::move(bytes)) {}
    std::vector<BYTE>& bytes() override { return bytes_; }

private:
    std::vector<BYTE> bytes_;
};

// The content of any buffer, valid until that changes. A failure is thrown.
std::span<const BYTE> bytesOf(IKvBuffer& buffer);
