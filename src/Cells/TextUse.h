// What the text of a content is for.
#pragma once

#include <cstdint>

enum class TextUse : std::uint8_t
{
    Reading,  // by people, in the form that the cell's TextClipboardType names
    Input,    // typed, or sent to a kernel, it means the same again
    Package,  // as code in a file
    Spelling, // each character at its place, and blanks for what is none
};
