// Characters that do more in a text than show a glyph.
#pragma once

#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Types.h"

inline constexpr Unicode SoftHyphen = 0x00AD;
inline constexpr Unicode LineSeparator = 0x2028, ParagraphSeparator = 0x2029;
// These end lines and paragraphs in fonts that leave the operators to the program.
inline constexpr Unicode SoftLineSeparator = 0xF76E, SoftParagraphSeparator = 0xF76F;

enum class CharacterRole
{
    Glyph,
    Tab,
    Invisible, // without width
    LineBreak,
    ParagraphBreak
};

constexpr CharacterRole RoleOfCharacter(Unicode character, bool hasSoftSeparators)
{
    // Nearly all text is decided here.
    if (character >= ' ' && character < SoftHyphen)
        return CharacterRole::Glyph;
    switch (character) {
    case '\t':
        return CharacterRole::Tab;
    case 0:
    case SoftHyphen:
        return CharacterRole::Invisible;
    case '\n':
    case '\r':
    case ParagraphSeparator:
        return CharacterRole::ParagraphBreak;
    case LineSeparator:
    case IndentingNewlineCharacter:
        return CharacterRole::LineBreak;
    case SoftLineSeparator:
        return hasSoftSeparators ? CharacterRole::LineBreak : CharacterRole::Glyph;
    case SoftParagraphSeparator:
        return hasSoftSeparators ? CharacterRole::ParagraphBreak : CharacterRole::Glyph;
    default:
        return CharacterRole::Glyph;
    }
}

constexpr bool IsBreak(CharacterRole role)
{
    return role >= CharacterRole::LineBreak;
}

// Blanks, tabs and breaks: what lies between words, and hangs over at the end of a line.
bool IsBlankCharacter(Unicode character);
