// The texts a link has lent out. They lie side by side in chunks, and a chunk is used again as soon as all of
// its texts are given back, so lending and giving back cost next to nothing.
#pragma once

#include <cstddef>
#include <list>
#include <memory>

class LentTexts
{
public:
    // Room for a text of this many bytes, aligned for 16-bit characters.
    char* lend(std::size_t size);
    void takeBack(const void* text);
    int count() const { return lent; }

private:
    struct Chunk
    {
        std::shared_ptr<char> bytes;
        std::size_t size;
        std::size_t used = 0;
        int lent = 0;
    };
    std::list<Chunk> chunks; // the last one is being filled
    int lent = 0;
};
