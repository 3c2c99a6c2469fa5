// Loads what is known about characters: their names and classes, and the fonts that draw them. It comes from
// the caches of the last run, or from the text resources.
#pragma once

#include "Resources/UnicodeFontMapping.h"

// The layer that owns the fonts.
class FontMappingReceiver
{
public:
    virtual ~FontMappingReceiver() = default;

    // The fonts of the mapping; the internal one's index is their number.
    virtual void BuildFontMappingFontLists(std::span<FontMappingFont const> fonts) = 0;

    // The records of the mapping, and later those of each include file that a missing character calls for.
    // Plain ones are looked up here; those that stretch are the receiver's.
    virtual void InstallFontMappingRecords(std::span<FontMappingRecord const> records) = 0;
};

// False, with a start-up message, when a table is missing. Without a receiver only the names and classes are
// loaded. The receiver stays the caller's and must outlive all look-ups.
bool LoadCharacterTables(FontMappingReceiver* receiver);

// The mapping's answer for a character. One that no record covers looks into the include files that were not
// read yet. False when there is none: `glyph` is then the internal font's sign for a missing character.
bool LookupMappedGlyph(Unicode character, GlyphRecord& glyph);
