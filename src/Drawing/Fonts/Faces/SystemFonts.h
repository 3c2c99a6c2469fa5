// The system's fonts, for characters that a font lacks. For the sources of this floor only.
#pragma once

#include "Drawing/Fonts/Faces/FontFace.h"

// The first family that has the character, in the system's own order of what comes closest to the family and
// style, and for bold text the first that is bold; empty when none has.
std::string SystemFamilyFor(char32_t character, std::string const& family, FontStyle style);
// How PostScript calls the installed font; empty when nobody knows.
std::string SystemPostScriptName(std::string const& family, FontStyle style);
void ForgetSystemFonts();
