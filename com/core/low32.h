// An address as the shell prints it: its lower 32 bits, which tell one record from another.

#pragma once

#include <cstdint>

inline unsigned low32(const void* place) { return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(place)); }
