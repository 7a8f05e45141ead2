#pragma once
// Objects that exist once in a module: built on first use, destroyed in reverse order when the module is unloaded.

#include "common/orx/g/module_state.h"

namespace orx::sl {

// Of all threads that come, the first runs the function; the others wait until it has.
class Once {
public:
    void Call(void (*function)()) {
        while (state_.load(std::memory_order_acquire) != State::done) // again after a wait, which no sanitizer sees
            Race(function);
    }

private:
    enum class State : int32_t { notBegun, running, done };
    void Race(void (*function)());

    std::atomic<State> state_ = State::notBegun;
};

template <class T> class DestructSingleton final : public ref::RefCount, public g::Finalizer {
public:
    explicit DestructSingleton(T* singleton) : singleton_(singleton) {}
    void Finalize() override { singleton_->~T(); }

private:
    T* singleton_;
};

// Builds an object in static storage and has it destroyed with the module.
template <class T> T* CreateDestructSingleton(void* storage) {
    T* const singleton = new (storage) T();
    g::GetModuleState().AddFinalizer(ref::Create<DestructSingleton<T>>(singleton));
    return singleton;
}

template <class T> T& GetSingleton() {
    alignas(T) static std::byte storage[sizeof(T)];
    static constinit Once once;
    once.Call([] { CreateDestructSingleton<T>(storage); });
    return *std::launder(reinterpret_cast<T*>(storage));
}

}
