// A text in an encoding where characters can take several bytes, as the line breaker wants it: one byte for
// each.
#pragma once

#include "Foundation/Streams/PendingText.h"
#include "Foundation/Streams/StreamEncoding.h"

#include <string>
#include <vector>

class CharacterView
{
public:
    CharacterView(std::string_view text, std::span<const TextRun> runs, CharacterSetKind encoding);

    std::string_view characters() const { return asciiOrMark; }
    std::span<const TextRun> runs() const { return characterRuns; }
    // Where a character begins in the text.
    int byteAt(int character) const { return starts[std::size_t(character)]; }

private:
    std::string asciiOrMark;
    std::vector<int> starts;
    std::vector<TextRun> characterRuns;
};
