#include "Boxes/Tokens/TokenText.h"

#include "Foundation/Memory.h"

#include <memory>

void TokenText::share(std::u16string_view characters)
{
    Shared* const text = std::construct_at(
        static_cast<Shared*>(AllocateBlock(sizeof(Shared) + characters.size() * sizeof(Unicode))));
    text->length = std::uint32_t(characters.size());
    std::ranges::copy(characters, text->characters());
    std::memcpy(units, &text, sizeof text);
    units[ShortLength] = SharedMark;
}

void TokenText::releaseShared()
{
    Shared* const text = shared();
    if (--text->useCount == 0)
        ReleaseBlock(text, sizeof(Shared) + text->length * sizeof(Unicode));
}
