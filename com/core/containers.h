// Pools for the nodes of containers that change as long as the panel runs: a node that was made once is used again and
// never goes back to the heap, so that months of small changes don't fragment it. ShowNodes prints the pools.
//
//     std::pmr::map<u32, Stream> streams{nodePools()};

#pragma once

#include <memory_resource>

std::pmr::memory_resource* nodePools();
