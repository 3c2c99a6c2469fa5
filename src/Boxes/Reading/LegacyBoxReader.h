// The lines of a cell as versions 2 to 5 wrote them: each stands for itself, with its spaces, and what
// belongs to one statement may be divided among rows.
#pragma once

#include "Boxes/Reading/BoxDataReader.h"

BoxDataContent ReadLegacyBoxDataFromLink(SYLink* link);
