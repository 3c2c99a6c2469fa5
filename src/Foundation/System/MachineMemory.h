// How much memory the machine has, whoever uses it.
#pragma once

#include <cstddef>
#include <unistd.h>

inline std::size_t MachineMemory()
{
    return std::size_t(sysconf(_SC_PHYS_PAGES)) * std::size_t(sysconf(_SC_PAGESIZE));
}
