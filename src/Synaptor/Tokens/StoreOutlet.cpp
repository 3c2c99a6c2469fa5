#include "Synaptor/Tokens/StoreOutlet.h"

std::string_view StoreOutlet::next(bool unfinishedToo)
{
    for (BlockRef from = block; from; from = from->next) {
        const std::size_t end = unfinishedToo && from->next ? from->used : from->readable;
        const std::size_t begin = from == block ? taken : 0;
        if (begin < end) {
            block = std::move(from);
            taken = begin;
            return {block->begin() + begin, end - begin};
        }
        if (begin < from->used)
            break;
    }
    return {};
}

bool StoreOutlet::resumeAfterDrop()
{
    if (offset() < store.completeSize())
        return false;
    const bool wasTaken = offset() > store.completeSize();
    block = store.lastBlock();
    taken = block->readable;
    return wasTaken;
}
