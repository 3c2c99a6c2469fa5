// What the bytes of a text mean in a font.
#pragma once

#include "Foundation/Types.h"

#include <string_view>

struct sNoteFont;

// Replaces codes of the font's encoding by the characters that they stand for and answers how many there are
// then; `out` may be the input.
int DoInputCharacterSubstitution(const Unicode* characters, int count, sNoteFont* font, Unicode* out);
// 1 or 2 bytes, never more than remain.
int CharacterByteLength(const char* text, int remaining, sNoteFont* font);
bool IsDoubleByteFont(sNoteFont* font);
bool NoteFontIsMacintoshRoman(sNoteFont* font);
bool FontHasGreekEncoding();

Unicode ShiftJISToUnicode(const char* bytes, int length);

// The encoding of the system, and of a family that belongs to one script; interned names.
const char* AppFontScriptEncoding();
const char* FamilyScriptEncoding(const char* family);
// The encoding that a rich-text character set names.
const char* CharsetToEncoding(int charset);
