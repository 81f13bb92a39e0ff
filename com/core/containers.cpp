#include "com/core/containers.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// Every block has its size in front.
struct alignas(16) Header {
    std::size_t size;
    Header* nextFree;
};

// The free blocks of one size.
struct Pool {
    Header* free = nullptr;
    unsigned shift = 4;  // the next refill makes 1 << shift blocks
    unsigned made = 0, used = 0;
};

struct Pools {
    std::map<std::size_t, Pool> ofSize{{16, {}}, {32, {}}};  // the most frequent ones, always shown, and first
    std::size_t fromHeap = 0, used = 0, mostUsed = 0;

    void refill(Pool& pool, std::size_t size);
};

static Pools& pools()
{
    static Pools& all = *new Pools;  // outlives whatever uses it
    return all;
}

static constexpr std::size_t SMALLEST = 12, SMALL = 255, LARGEST_REFILL = 0xFFF;  // bytes

void Pools::refill(Pool& pool, std::size_t size)
{
    if (pool.shift == 4 && size > SMALL)
        pool.shift = 0;
    const std::size_t distance = sizeof(Header) + ((size + 15) & ~std::size_t{15});
    char* const blocks = static_cast<char*>(::operator new(distance << pool.shift));
    for (unsigned i = 0; i < 1u << pool.shift; ++i)
        pool.free = new (blocks + i * distance) Header{size, pool.free};
    pool.made += 1u << pool.shift;
    fromHeap += size << pool.shift;
    if (size << pool.shift <= LARGEST_REFILL)
        ++pool.shift;
}

void* CStaticNode::Alloc(std::size_t size)
{
    size = std::max(size, SMALLEST);
    Pools& all = pools();
    Pool& pool = all.ofSize[size];
    if (pool.free == nullptr)
        all.refill(pool, size);
    Header* const block = pool.free;
    pool.free = block->nextFree;
    ++pool.used;
    all.used += size;
    all.mostUsed = std::max(all.mostUsed, all.used);
    return block + 1;
}

void CStaticNode::Free(void* memory)
{
    if (memory == nullptr)
        return;
    Pools& all = pools();
    Header* const block = static_cast<Header*>(memory) - 1;
    Pool& pool = all.ofSize[block->size];
    block->nextFree = pool.free;
    pool.free = block;
    --pool.used;
    all.used -= block->size;
}

int ShowNodes()
{
    const Pools& all = pools();
    io::printf("Nodes: %d bytes allocated, %d(%d) bytes used.\n", static_cast<int>(all.fromHeap),
               static_cast<int>(all.used), static_cast<int>(all.mostUsed));
    for (const bool isFrequent : {true, false})
        for (const auto& [size, pool] : all.ofSize)
            if ((size == 16 || size == 32) == isFrequent)
                io::printf("%u times %d byte, %u used\n", pool.made, static_cast<int>(size), pool.used);
    return 0;
}
SHELL_COMMAND(ShowNodes);
