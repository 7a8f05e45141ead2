#pragma once
// Finding parts by name or by number. Of two entries with one key the later is found; nothing is ever taken out.

#include "modra/parts/sequence.h"
#include "modra/parts/text.h"

#include <algorithm>

namespace modra {

// A few entries are searched from the last to the first; more get buckets, whose chains run in the same order.
template <class Payload> class HashChains {
public:
    struct Entry {
        uint32_t hash;
        uint32_t earlier; // the next entry of the chain, counted from 1
        Payload payload;
    };

    void add(Arena& memory, uint32_t hash, Payload payload) {
        makeRoom(memory, 1);
        entries_.add(memory, {hash, entries_.size(), payload});
        if (buckets_) chain(entries_.size() - 1);
    }

    void makeRoom(Arena& memory, size_t count) {
        const size_t before = entries_.capacity(), capacity = entries_.capacityFor(count);
        if (capacity == before) return;
        void* buckets = capacity > few ? memory.allocate(sizeof(uint32_t) * capacity) : nullptr;
        entries_.makeRoom(memory, count);
        if (!buckets) return;
        memory.retire(buckets_, sizeof(uint32_t) * before);
        buckets_ = static_cast<uint32_t*>(buckets);
        emptyBuckets();
        for (uint32_t index = 0; index < entries_.size(); ++index)
            chain(index);
    }

    template <class Test> const Payload* find(uint32_t hash, Test isWanted) const {
        for (uint32_t number = buckets_ ? bucketOf(hash) : entries_.size(); number;) {
            const Entry& entry = entries_[number - 1];
            if (entry.hash == hash && isWanted(entry.payload)) return &entry.payload;
            number = entry.earlier;
        }
        return nullptr;
    }

    // The later entries first.
    template <class Visit> void forEach(uint32_t hash, Visit visit) const {
        find(hash, [&](const Payload& payload) { return visit(payload), false; });
    }

    const Sequence<Entry>& entries() const { return entries_; }

    void clear() {
        entries_.clear();
        if (buckets_) emptyBuckets();
    }

private:
    static constexpr uint32_t few = 8;

    // The high bits of the product depend on all bits of the hash: addresses and pointers end in zeros.
    uint32_t& bucketOf(uint32_t hash) const {
        return buckets_[uint64_t(hash * 2654435769u) * entries_.capacity() >> 32];
    }
    void chain(uint32_t index) { entries_[index].earlier = std::exchange(bucketOf(entries_[index].hash), index + 1); }
    void emptyBuckets() { std::fill_n(buckets_, entries_.capacity(), 0); }

    Sequence<Entry> entries_;
    uint32_t* buckets_ = nullptr; // as many as the entries' capacity
};

// One index answers both the exact look-up and the one without regard to case.
template <class T> class NameIndex {
public:
    void add(Arena& memory, Text name, T* part) { chains_.add(memory, Name(name).hash(), {name, part}); }
    void makeRoom(Arena& memory, size_t count) { chains_.makeRoom(memory, count); }
    T* find(const Name& name) const {
        const Named* found = chains_.find(name.hash(), [&](const Named& entry) { return name.matches(entry.name); });
        return found ? found->part : nullptr;
    }
    template <class Visit> void forEach(Visit visit) const {
        for (const auto& entry : chains_.entries())
            visit(*entry.payload.part);
    }
    template <class Visit> void forEach(const Name& name, Visit visit) const {
        chains_.forEach(name.hash(), [&](const Named& entry) {
            if (name.matches(entry.name)) visit(*entry.part);
        });
    }
    void clear() { chains_.clear(); }

private:
    struct Named {
        Text name;
        T* part;
    };
    HashChains<Named> chains_;
};

// Something for each file, whose path is compared without regard to case.
template <class T> class FileIndex {
public:
    // Made when it is first asked for. The path is one that Owner::path has stored.
    T& of(Arena& memory, Text path) {
        if (last_ && path.c_str() == lastPath_.c_str()) return *last_;
        T* file = find(path);
        if (!file) files_.add(memory, path, file = &memory.make<T>());
        lastPath_ = path;
        return *(last_ = file);
    }
    T* find(TextView path) const { return files_.find({path, Case::ignored}); }
    template <class Visit> void forEach(Visit visit) const { files_.forEach(visit); }
    void clear() {
        files_.clear();
        last_ = nullptr;
    }

private:
    NameIndex<T> files_;
    Text lastPath_;
    T* last_ = nullptr;
};

template <class T> class NumberIndex {
public:
    void add(Arena& memory, uint32_t number, T* part) { chains_.add(memory, number, part); }
    void makeRoom(Arena& memory, size_t count) { chains_.makeRoom(memory, count); }
    T* find(uint32_t number) const {
        T* const* found = chains_.find(number, [](T*) { return true; });
        return found ? *found : nullptr;
    }
    template <class Test> bool any(Test test) const {
        return std::ranges::any_of(chains_.entries(), [&](const auto& entry) { return test(*entry.payload); });
    }
    void clear() { chains_.clear(); }

private:
    HashChains<T*> chains_;
};

template <class T> class PointerSet {
public:
    // False when it is there already.
    bool add(Arena& memory, const T* member) {
        if (contains(member)) return false;
        chains_.add(memory, hashOf(member), member);
        return true;
    }
    bool contains(const T* member) const {
        return chains_.find(hashOf(member), [&](const T* entry) { return entry == member; });
    }
    void clear() { chains_.clear(); }

private:
    static uint32_t hashOf(const T* member) { return uint32_t(reinterpret_cast<uintptr_t>(member)); }

    HashChains<const T*> chains_;
};

}
