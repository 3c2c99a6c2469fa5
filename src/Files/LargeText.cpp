#include "Files/LargeText.h"

#include <cstdint>
#include <sys/mman.h>

void ReserveLargeText(std::string& text, std::size_t length)
{
    constexpr std::uintptr_t largePage = std::uintptr_t(2) << 20;
    text.reserve(length);
    const auto start = reinterpret_cast<std::uintptr_t>(text.data());
    const std::uintptr_t first = (start + largePage - 1) / largePage * largePage,
                         end = (start + length) / largePage * largePage;
    if (first < end)
        madvise(text.data() + (first - start), end - first, MADV_HUGEPAGE);
}
