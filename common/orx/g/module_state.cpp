#include "common/orx/g/module_state.h"

#include <algorithm>

#include <unistd.h>

namespace orx::g {
namespace {

// Built before all other static objects of the module, and so destroyed after them: they may use singletons to the end.
[[gnu::init_priority(101)]] ModuleState moduleState;

}

ModuleState::ModuleState()
    : processorCount_(size_t(std::max(sysconf(_SC_NPROCESSORS_ONLN), 1L))), pageSize_(size_t(sysconf(_SC_PAGESIZE))) {}

ModuleState::~ModuleState() {
    while (const ref::StrongRef<Finalizer> finalizer = TakeLastFinalizer())
        finalizer->Finalize();
}

bool ModuleState::AddFinalizer(const ref::StrongRef<Finalizer>& finalizer) {
    // The node is made outside the lock: a failure builds the error manager, which adds a finalizer of its own.
    sl::List<ref::StrongRef<Finalizer>> added;
    if (!finalizer || !added.InsertTail(finalizer)) return false;
    const std::lock_guard locked(lock_);
    finalizers_.InsertListTail(added);
    return true;
}

ref::StrongRef<Finalizer> ModuleState::TakeLastFinalizer() {
    const std::lock_guard locked(lock_);
    return finalizers_.IsEmpty() ? nullptr : finalizers_.Remove(finalizers_.GetTail());
}

ModuleState& GetModuleState() { return moduleState; }

}
