#pragma once
// A chained hash table that is walked in the order of insertion. Entries stay where they are until they are removed.

#include "common/orx/sl/array.h"
#include "common/orx/sl/hash.h"
#include "common/orx/sl/list.h"

namespace orx::sl {

template <class Key, class Value> struct HashTableEntry {
    const Key key;
    Value value;
    uint32_t hash;
    ListLink<HashTableEntry> link, bucketLink;
};

// HashTable<String, int> is searched with any text; NoCaseHashTable<String, int> without regard to case.
template <class Key, class Value, class Traits = HashTraits<Key>> class HashTable {
public:
    using Entry = HashTableEntry<Key, Value>;
    using Lookup = typename Traits::Lookup;

    HashTable() = default;
    HashTable(HashTable&& other) noexcept { Swap(other); }
    HashTable& operator=(HashTable&& other) noexcept {
        HashTable(std::move(other)).Swap(*this);
        return *this;
    }
    ~HashTable() { Clear(); }

    size_t GetCount() const { return entries_.GetCount(); }
    bool IsEmpty() const { return entries_.IsEmpty(); }
    size_t GetBucketCount() const { return buckets_.GetCount(); }
    Entry* GetHead() const { return entries_.GetHead(); }
    Entry* GetTail() const { return entries_.GetTail(); }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

    // A key that is looked for in several tables needs to be hashed only once.
    static uint32_t Hash(const Lookup& key) { return Traits::Hash(key); }
    Entry* Find(const Lookup& key) const { return Find(key, Hash(key)); }
    Entry* Find(const Lookup& key, uint32_t hash) const {
        if (IsEmpty()) return nullptr;
        for (Entry& entry : buckets_[BucketOf(hash, GetBucketCount())])
            if (entry.hash == hash && Traits::Equal(entry.key, key)) return &entry;
        return nullptr;
    }
    Value FindValue(const Lookup& key, Value missing = Value()) const {
        const Entry* const entry = Find(key);
        return entry ? entry->value : missing;
    }

    // A new entry has a zero value. Null without memory.
    template <std::convertible_to<Lookup> Given> Entry* FindOrInsert(const Given& key) {
        const uint32_t hash = Hash(key);
        if (Entry* const found = Find(key, hash)) return found;
        if (buckets_.IsEmpty() && !Rehash(firstBucketCount)) return nullptr;
        void* const memory = ref::Allocate(sizeof(Entry));
        if (!memory) return nullptr;
        Entry* const entry = new (memory) Entry{Key(key), Value(), hash, {}, {}};
        if (!Traits::Equal(entry->key, key)) return Free(entry), nullptr; // a text that could not be copied
        entries_.InsertTail(entry);
        BucketOf(*entry).InsertTail(entry);
        if (GetCount() * 100 / GetBucketCount() > loadFactor) Rehash(GetBucketCount() * 2);
        return entry;
    }
    // The same, and the entry has this value afterwards.
    template <std::convertible_to<Lookup> Given> Entry* Set(const Given& key, Value value) {
        Entry* const entry = FindOrInsert(key);
        if (entry) entry->value = std::move(value);
        return entry;
    }

    bool Rehash(size_t bucketCount) {
        Array<Bucket> buckets;
        if (!buckets.SetCount(std::max<size_t>(bucketCount, 1))) return false;
        buckets_.Move(buckets);
        for (Entry& entry : entries_)
            BucketOf(entry).InsertTail(&entry);
        return true;
    }

    void Remove(Entry* entry) {
        BucketOf(*entry).Remove(entry);
        entries_.Remove(entry);
        Free(entry);
    }
    void Clear() {
        buckets_.Release();
        for (Entry* entry = std::exchange(entries_, {}).GetHead(); entry;)
            Free(std::exchange(entry, entry->link.next));
    }

private:
    using Bucket = AuxList<Entry, &Entry::bucketLink>;
    static constexpr size_t firstBucketCount = 32;
    static constexpr size_t loadFactor = 75; // per cent

    // Pointers and other regular keys differ in few bits. The product spreads them over its upper bits, which count.
    static size_t BucketOf(uint32_t hash, size_t bucketCount) {
        return (hash * uint64_t(0x9E3779B97F4A7C15) >> 32) * bucketCount >> 32;
    }
    Bucket& BucketOf(const Entry& entry) { return buckets_.Edit()[BucketOf(entry.hash, GetBucketCount())]; }

    static void Free(Entry* entry) {
        entry->~Entry();
        std::free(entry);
    }
    void Swap(HashTable& other) { std::swap(entries_, other.entries_), std::swap(buckets_, other.buckets_); }

    AuxList<Entry, &Entry::link> entries_;
    Array<Bucket> buckets_;
};

template <class Key, class Value> using NoCaseHashTable = HashTable<Key, Value, IgnoreCase<Key>>;

}
