#pragma once
// The bytes of one section, for clients that read and write them raw.

#include "common/container/file.h"
#include "system/object.h"

#include <memory>

class CMofaSection : public com::Object<IMofaSection> {
public:
    CMofaSection(std::shared_ptr<container::File> file, LONG number) : file_(std::move(file)), number_(number) {}

    HRESULT GetIdx(LONG* pnIdx) override;
    HRESULT GetOffset(LONG* pnOffset) override;
    HRESULT GetSize(LONG* pnSize) override;
    HRESULT Write(const void* pvData, LONG nSize) override;
    HRESULT WriteTo(LONG nOffset, const void* pvData, LONG nSize) override;
    HRESULT Read(void* pvData, LONG nSize) override;
    HRESULT ReadFrom(LONG nOffset, void* pvData, LONG nSize) override;
    HRESULT Clear() override;

private:
    container::Section& section() { return file_->sections[size_t(number_)]; }

    std::shared_ptr<container::File> file_;
    LONG number_;
};
