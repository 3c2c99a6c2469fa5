#include "Synaptor/LentTexts.h"

#include "Synaptor/Tokens/TokenStore.h"

#include <algorithm>
#include <functional>

namespace {

constexpr std::size_t ChunkSize = 4096;

}

char* LentTexts::lend(std::size_t size)
{
    size = (std::max<std::size_t>(size, 1) + 1) & ~std::size_t(1);
    if (chunks.empty() || chunks.back().size - chunks.back().used < size) {
        const std::size_t chunkSize = std::max(size, ChunkSize);
        chunks.push_back({AllocateTokenBytes(chunkSize), chunkSize});
    }
    Chunk& chunk = chunks.back();
    char* const text = chunk.bytes.get() + chunk.used;
    chunk.used += size;
    ++chunk.lent;
    ++lent;
    return text;
}

void LentTexts::takeBack(const void* text)
{
    const char* const place = static_cast<const char*>(text);
    const auto holdsText = [place](Chunk const& chunk) {
        const char* const begin = chunk.bytes.get();
        return !std::less<>()(place, begin) && std::less<>()(place, begin + chunk.used);
    };
    const bool isInFirst = !chunks.empty() && holdsText(chunks.front());
    const auto found =
        isInFirst ? std::prev(chunks.rend()) : std::find_if(chunks.rbegin(), chunks.rend(), holdsText);
    if (found == chunks.rend())
        return;
    --lent;
    if (--found->lent == 0) {
        found->used = 0;
        if (chunks.size() > 1 || found->size > ChunkSize)
            chunks.erase(std::next(found).base());
    }
}
