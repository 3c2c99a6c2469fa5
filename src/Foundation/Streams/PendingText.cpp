#include "Foundation/Streams/PendingText.h"

#include <algorithm>

void PendingText::removeFront(std::size_t n)
{
    size -= n;
    std::memmove(bytes.get(), bytes.get() + n, size);
    const TextRun* const end = textRuns.get() + runCount;
    const TextRun* const first = std::find_if(textRuns.get(), textRuns.get() + runCount,
                                              [n](TextRun run) { return run.end > int(n); });
    runCount = std::size_t(end - first);
    std::transform(first, end, textRuns.get(), [n](TextRun run) {
        return TextRun{run.end - int(n), run.attribute};
    });
}

void PendingText::grow(std::size_t n)
{
    constexpr std::size_t smallest = 512;
    const std::size_t newCapacity = std::max({smallest, 2 * capacity, size + n});
    auto newBytes = std::make_unique_for_overwrite<char[]>(newCapacity);
    std::copy_n(bytes.get(), size, newBytes.get());
    bytes = std::move(newBytes);
    capacity = newCapacity;
}

void PendingText::growRuns()
{
    constexpr std::size_t smallest = 64;
    runCapacity = std::max(smallest, 2 * runCapacity);
    auto newRuns = std::make_unique<TextRun[]>(runCapacity);
    std::copy_n(textRuns.get(), runCount, newRuns.get());
    textRuns = std::move(newRuns);
}
