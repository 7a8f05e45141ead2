#pragma once
// What a program or component library knows of the machine, and what it has to do when it is unloaded.

#include "common/orx/sl/list.h"

#include <mutex>

namespace orx::g {

class Finalizer {
public:
    virtual void Finalize() = 0;

protected:
    ~Finalizer() = default;
};

class ModuleState {
public:
    ModuleState();
    ~ModuleState(); // runs the finalizers, the last one first

    size_t GetProcessorCount() const { return processorCount_; }
    size_t GetPageSize() const { return pageSize_; }
    size_t GetAllocationGranularity() const { return pageSize_; } // of the offsets of mappings

    bool AddFinalizer(const ref::StrongRef<Finalizer>& finalizer);

private:
    ref::StrongRef<Finalizer> TakeLastFinalizer();

    size_t processorCount_, pageSize_;
    std::mutex lock_;
    sl::List<ref::StrongRef<Finalizer>> finalizers_;
};

ModuleState& GetModuleState();

}
