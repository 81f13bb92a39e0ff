// The standard map with nodes from pools: a node that was made once is used again and never goes back to the
// heap, so that hours of small changes don't fragment it. ShowNodes prints the pools.

#pragma once

#include <cstddef>
#include <map>
#include <new>

struct CStaticNode {
    static void* Alloc(std::size_t size);  // 16-byte aligned; std::bad_alloc when the heap has none left
    static void Free(void* block);         // null is fine
};

template <class T>
struct Pooled {
    using value_type = T;
    Pooled() = default;
    template <class Other>
    Pooled(const Pooled<Other>&)
    {
    }
    T* allocate(std::size_t count) { return static_cast<T*>(CStaticNode::Alloc(count * sizeof(T))); }
    void deallocate(T* block, std::size_t) { CStaticNode::Free(block); }
    template <class Other>
    bool operator==(const Pooled<Other>&) const
    {
        return true;
    }
};

template <class Key, class T>
using PooledMap = std::map<Key, T, std::less<Key>, Pooled<std::pair<const Key, T>>>;

int ShowNodes();  // shell
