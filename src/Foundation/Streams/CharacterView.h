// A text in an encoding where characters can take several bytes, as the line cutter wants it: one byte for
// each.
#pragma once

#include "Foundation/Streams/PendingText.h"
#include "Foundation/Streams/StreamEncoding.h"

#include <vector>

class CharacterView
{
public:
    CharacterView(PendingText const& pending, CharacterSetKind encoding);

    PendingText const& characters() const { return asciiOrMarks; }
    // Where a character begins in the text.
    int byteAt(int character) const { return starts[std::size_t(character)]; }

private:
    PendingText asciiOrMarks;
    std::vector<int> starts;
};
