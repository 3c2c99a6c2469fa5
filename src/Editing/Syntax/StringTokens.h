// Strings that hold boxes: their source text, in which linear syntax stands escaped, becomes tokens and
// boxes, and tokens become source text again.
#pragma once

#include "Boxes/Box.h"

#include <string>
#include <string_view>

// Where the text comes from.
struct StringReading
{
    int levels = 1;   // of strings in strings
    int position = 0; // of the text, in characters from the root: the selection stays with its characters
    int groups = 0;   // open ones around the text
    bool isInString = false; // the text begins inside a string
    bool isGroup = false;    // and is the inside of \( and \)
    bool keepsLines = false; // line breaks are part of it
    CellStyle* style = nullptr;
    FormatPass* info = nullptr;
};

// From source text. Null when it is malformed: the selection is then at the fault.
BoxSlot ScanAndTokenizeString(std::u16string_view source, StringReading const& reading);
// From characters whose escapes are resolved.
BoxSlot TokenizeString(std::u16string_view text, StringReading const& reading);
// The source text of such characters; `isQuoted` says that they stand behind an opening quote.
std::u16string StringSourceOf(std::u16string_view text, bool isQuoted = false);
