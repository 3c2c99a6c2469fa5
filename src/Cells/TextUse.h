// What the text of a content is for.
#pragma once

#include <cstdint>

enum class TextUse : std::uint8_t
{
    Reading,  // by people, as it shows; code, where the cell's TextClipboardType asks for that
    Plain,    // put among other characters, it still says what a kernel needs to know
    Input,    // typed, or sent to a kernel, it means the same again
    Package,  // as code in a file
    Spelling, // each character at its place, and blanks for what is none
};

// Others read all that is there.
constexpr bool LeavesOutHidden(TextUse use)
{
    return use == TextUse::Reading || use == TextUse::Plain;
}
