// Styled text of word processors as that of cells: TextData[{"plain ", StyleBox["bold", …], …}], with
// pictures as cells inside. What most of a text looks like is not taken along: it shall look like its new
// surroundings.
#pragma once

#include "Expressions/ExprObject.h"

#include <string_view>

// Null for what is no RTF, or holds no text.
ExprRef ReadRTF(std::string_view text);
