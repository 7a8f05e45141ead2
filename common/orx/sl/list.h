#pragma once
// Doubly linked lists: one that links objects which belong to somebody else, and one that owns its values.

#include "common/orx/ref/ref_count.h"

#include <cstdlib>
#include <type_traits>

namespace orx::sl {

template <class T> struct ListLink {
    T* next = nullptr;
    T* prev = nullptr;
};

// The link lies inside the listed objects: AuxList<Entry, &Entry::bucketLink>.
template <class T, ListLink<T> T::* link> class AuxList {
public:
    struct Iterator {
        T& operator*() const { return *at; }
        Iterator& operator++() { return at = (at->*link).next, *this; }
        bool operator==(const Iterator&) const = default;
        T* at;
    };

    size_t GetCount() const { return count_; }
    bool IsEmpty() const { return count_ == 0; }
    T* GetHead() const { return head_; }
    T* GetTail() const { return tail_; }
    Iterator begin() const { return {head_}; }
    Iterator end() const { return {nullptr}; }

    // Before null is at the tail.
    void InsertBefore(T* position, T* object) { Link(position, object, object, 1); }
    void InsertHead(T* object) { InsertBefore(head_, object); }
    void InsertTail(T* object) { InsertBefore(nullptr, object); }
    // Takes all objects of the other list, in their order.
    void InsertListBefore(T* position, AuxList& other) {
        if (other.IsEmpty()) return;
        Link(position, other.head_, other.tail_, other.count_);
        other.Clear();
    }

    void Remove(T* object) {
        const auto [next, prev] = object->*link;
        NextOf(prev) = next, PrevOf(next) = prev;
        --count_;
    }
    void Clear() { *this = AuxList(); }

private:
    T*& NextOf(T* object) { return object ? (object->*link).next : head_; }
    T*& PrevOf(T* object) { return object ? (object->*link).prev : tail_; }

    void Link(T* position, T* first, T* last, size_t count) {
        T* const prev = PrevOf(position);
        (first->*link).prev = prev, (last->*link).next = position;
        NextOf(prev) = first, PrevOf(position) = last;
        count_ += count;
    }

    T* head_ = nullptr;
    T* tail_ = nullptr;
    size_t count_ = 0;
};

// Values stay where they are for as long as their node lives, also when it moves to another list.
template <class T> class List {
public:
    struct Node {
        Node* GetNext() const { return link.next; }
        Node* GetPrev() const { return link.prev; }

        ListLink<Node> link;
        T value;
    };

    template <class Value> struct Iterator {
        Value& operator*() const { return at->value; }
        Value* operator->() const { return &at->value; }
        Iterator& operator++() { return at = at->link.next, *this; }
        bool operator==(const Iterator&) const = default;
        Node* at;
    };

    List() = default;
    List(List&& other) noexcept { InsertListTail(other); }
    List& operator=(List&& other) noexcept {
        List taken(std::move(other));
        std::swap(nodes_, taken.nodes_);
        return *this;
    }
    ~List() { Clear(); }

    size_t GetCount() const { return nodes_.GetCount(); }
    bool IsEmpty() const { return nodes_.IsEmpty(); }
    Node* GetHead() const { return nodes_.GetHead(); }
    Node* GetTail() const { return nodes_.GetTail(); }
    Iterator<T> begin() { return {GetHead()}; }
    Iterator<T> end() { return {nullptr}; }
    Iterator<const T> begin() const { return {GetHead()}; }
    Iterator<const T> end() const { return {nullptr}; }

    // The value is made of the arguments. Null without memory. Before null is at the tail.
    template <class... Arguments> Node* InsertBefore(Node* position, Arguments&&... arguments) {
        void* const memory = ref::Allocate(sizeof(Node));
        if (!memory) return nullptr;
        Node* const node = new (memory) Node{{}, T(std::forward<Arguments>(arguments)...)};
        nodes_.InsertBefore(position, node);
        return node;
    }
    template <class... Arguments> Node* InsertHead(Arguments&&... arguments) {
        return InsertBefore(GetHead(), std::forward<Arguments>(arguments)...);
    }
    template <class... Arguments> Node* InsertTail(Arguments&&... arguments) {
        return InsertBefore(nullptr, std::forward<Arguments>(arguments)...);
    }

    // Nodes change lists without being copied: all of the other list in their order, or one.
    void InsertListHead(List& other) { nodes_.InsertListBefore(GetHead(), other.nodes_); }
    void InsertListTail(List& other) { nodes_.InsertListBefore(nullptr, other.nodes_); }
    void TakeBefore(Node* position, List& other, Node* node) {
        other.nodes_.Remove(node);
        nodes_.InsertBefore(position, node);
    }
    void TakeAsHead(List& other, Node* node) {
        other.nodes_.Remove(node);
        nodes_.InsertHead(node);
    }
    void TakeAsTail(List& other, Node* node) { TakeBefore(nullptr, other, node); }

    T Remove(Node* node) {
        T value = std::move(node->value);
        Erase(node);
        return value;
    }
    void Erase(Node* node) {
        nodes_.Remove(node);
        Free(node);
    }
    void Clear() {
        for (Node* node = std::exchange(nodes_, {}).GetHead(); node;)
            Free(std::exchange(node, node->link.next));
    }

private:
    static void Free(Node* node) {
        node->~Node();
        std::free(node);
    }

    AuxList<Node, &Node::link> nodes_;
};

}
