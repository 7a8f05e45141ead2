#pragma once
// What every component object shares: counting, QueryInterface, aggregation; and how a library lists its classes.

#include "system/com.h"

#include <atomic>
#include <span>

namespace com {

// Objects and locks that keep the module (this program or component library) in use.
inline std::atomic<int> moduleUseCount{0};

// Base of a component object: class CMofaFile : public com::Object<IMofaFile, ISupportErrorInfo> { ... };
// QueryInterface answers the listed interfaces, their parents, and what findInterface adds. An object starts with one
// reference, which com::make hands out. Inside an outer object it counts and answers through that one.
template <class First, class... More> class Object : public First, public More... {
public:
    HRESULT QueryInterface(const GUID& iid, void** object) final { return outer_->QueryInterface(iid, object); }
    ULONG AddRef() final { return outer_ == &own_ ? own_.AddRef() : outer_->AddRef(); }
    ULONG Release() final { return outer_ == &own_ ? own_.Release() : outer_->Release(); }

    // For class factories: the object's own IUnknown, which an outer object holds.
    IUnknown* ownUnknown() { return &own_; }
    void setOuter(IUnknown* outer) { outer_ = outer ? outer : &own_; }

    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

protected:
    Object() { ++moduleUseCount; }
    virtual ~Object() { --moduleUseCount; }

    // The face for an interface that is none of the listed ones, or null. No reference is added.
    virtual void* findInterface(const GUID&) { return nullptr; }

private:
    struct Own final : IUnknown {
        explicit Own(Object& owner) : owner(owner) {}
        HRESULT QueryInterface(const GUID& iid, void** object) override {
            if (!object) return E_POINTER;
            *object = iid == IUnknown::iid ? this : owner.listedInterface(iid);
            if (!*object) *object = owner.findInterface(iid);
            if (!*object) return E_NOINTERFACE;
            iid == IUnknown::iid ? AddRef() : owner.AddRef();
            return S_OK;
        }
        ULONG AddRef() override { return count.fetch_add(1, std::memory_order_relaxed) + 1; }
        ULONG Release() override {
            ULONG left = count.fetch_sub(1, std::memory_order_acq_rel) - 1;
            if (left == 0) {
                // References that are taken while it is destroyed must not destroy it again.
                count.store(1 << 30, std::memory_order_relaxed);
                delete &owner;
            }
            return left;
        }
        Object& owner;
        std::atomic<ULONG> count{1};
    };

    template <class Face, class Candidate> static void* match(Face* face, const GUID& iid) {
        if constexpr (std::is_same_v<Candidate, IUnknown>)
            return nullptr;
        else if (iid == Candidate::iid)
            return static_cast<Candidate*>(face);
        else
            return match<Face, typename Candidate::Parent>(face, iid);
    }
    void* listedInterface(const GUID& iid) {
        void* found = match<First, First>(this, iid);
        ((found = found ? found : match<More, More>(this, iid)), ...);
        return found;
    }

    Own own_{*this};
    IUnknown* outer_ = &own_;
};

// A face with a state of its own: a member of the object that offers it through findInterface. It counts and answers
// through that object.
//   class CKvCmdTargetImpl : public com::Part<IKvCmdTarget> { ... };
template <class Face> class Part : public Face {
public:
    HRESULT QueryInterface(const GUID& iid, void** object) final { return object_.QueryInterface(iid, object); }
    ULONG AddRef() final { return object_.AddRef(); }
    ULONG Release() final { return object_.Release(); }

    Part(const Part&) = delete;
    Part& operator=(const Part&) = delete;

protected:
    explicit Part(IUnknown& object) : object_(object) {}
    ~Part() = default;

private:
    IUnknown& object_;
};

// Names the interfaces whose failures leave a text in the thread's error object:
//   class CMofaFile : public com::Object<IMofaFile, com::ErrorInfoFor<IMofaFile, IMofaFileBase>> { ... };
template <class... Faces> class ErrorInfoFor : public ISupportErrorInfo {
public:
    HRESULT InterfaceSupportsErrorInfo(const GUID& iid) final { return ((iid == Faces::iid) || ...) ? S_OK : S_FALSE; }

protected:
    ~ErrorInfoFor() = default;
};

// Makes an object and holds its first reference.
template <class T, class... Arguments> Ref<T> make(Arguments&&... arguments) {
    return Ref<T>::adopt(new T(std::forward<Arguments>(arguments)...));
}

using CreateFunction = HRESULT (*)(IUnknown* outer, const GUID& iid, void** object);

// Creates a T as a class factory does, also inside an outer object.
template <class T> HRESULT createObject(IUnknown* outer, const GUID& iid, void** object) {
    if (!object) return fail(E_POINTER);
    *object = nullptr;
    if (outer && iid != IUnknown::iid) return fail(E_INVALIDARG);
    return guard([&] {
        T* created = new T();
        created->setOuter(outer);
        IUnknown* own = created->ownUnknown();
        HRESULT result = own->QueryInterface(iid, object);
        own->Release();
        return SUCCEEDED(result) ? result : fail(result);
    });
}

// One class that others can create. The ProgID is the version-independent one: "Mofa.MofaFile".
struct ComponentClass {
    GUID clsid;
    const char* progId;
    int version;
    const char* description;
    CreateFunction create;
};

}

// Defined once in each component library: the classes that it offers.
std::span<const com::ComponentClass> componentClasses();
