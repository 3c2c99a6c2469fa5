// Takes the bytes of a store away in order, for files and other processes.
#pragma once

#include "Synaptor/Tokens/TokenStore.h"

#include <string_view>

class StoreOutlet
{
public:
    explicit StoreOutlet(TokenStore const& tokens)
        : store(tokens), block(tokens.lastBlock()), taken(block->readable)
    {}

    // The next bytes of complete expressions, as far as they lie together; with `unfinishedToo` also those of
    // one that is still being put, but for its last block. Empty when there are none.
    std::string_view next(bool unfinishedToo = false);
    void take(std::size_t size) { taken += size; }
    // What keeps the bytes given last.
    BlockRef const& keeper() const { return block; }

    std::uint64_t offset() const { return block->start + taken; }
    // The store has dropped an expression: true when some of it was taken already.
    bool resumeAfterDrop();

private:
    TokenStore const& store;
    BlockRef block;
    std::size_t taken;
};
