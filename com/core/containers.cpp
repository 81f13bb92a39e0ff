#include "com/core/containers.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

// Blocks of one size.
struct Pool {
    struct Free {
        Free* next;
    };
    Free* free = nullptr;
    unsigned shift = 4;  // the next refill makes 1 << shift blocks
    unsigned made = 0, used = 0;

    void refill(std::size_t size)
    {
        constexpr std::size_t SMALL = 255, LARGEST_REFILL = 0xFFF;  // bytes
        if (shift == 4 && size > SMALL)
            shift = 0;
        char* const blocks = static_cast<char*>(::operator new(size << shift));
        for (std::size_t i = 0; i < std::size_t{1} << shift; ++i)
            free = new (blocks + i * size) Free{free};
        made += 1u << shift;
        if (size << shift <= LARGEST_REFILL)
            ++shift;
    }
};

class Pools final : public std::pmr::memory_resource {
public:
    void show() const
    {
        std::size_t fromHeap = 0;
        for (const auto& [size, pool] : ofSize)
            fromHeap += size * pool.made;
        io::printf("Nodes: %d bytes allocated, %d(%d) bytes used.\n", static_cast<int>(fromHeap),
                   static_cast<int>(used), static_cast<int>(mostUsed));
        for (const bool isFrequent : {true, false})
            for (const auto& [size, pool] : ofSize)
                if ((size == 16 || size == 32) == isFrequent)
                    io::printf("%u times %d byte, %u used\n", pool.made, static_cast<int>(size), pool.used);
    }

private:
    // The size of a node is a multiple of its alignment, so blocks lie side by side.
    void* do_allocate(std::size_t bytes, std::size_t) override
    {
        const std::size_t size = std::max(bytes, sizeof(Pool::Free));
        Pool& pool = ofSize[size];
        if (pool.free == nullptr)
            pool.refill(size);
        ++pool.used;
        used += size;
        mostUsed = std::max(mostUsed, used);
        return std::exchange(pool.free, pool.free->next);
    }
    void do_deallocate(void* block, std::size_t bytes, std::size_t) override
    {
        const std::size_t size = std::max(bytes, sizeof(Pool::Free));
        Pool& pool = ofSize[size];
        pool.free = new (block) Pool::Free{pool.free};
        --pool.used;
        used -= size;
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }

    std::map<std::size_t, Pool> ofSize{{16, {}}, {32, {}}};  // these are always shown, and first
    std::size_t used = 0, mostUsed = 0;                      // bytes
};

Pools& pools()
{
    static Pools& all = *new Pools;  // outlives whatever uses it
    return all;
}

}  // namespace

std::pmr::memory_resource* nodePools() { return &pools(); }

static void ShowNodes() { pools().show(); }
SHELL_COMMAND(ShowNodes);
