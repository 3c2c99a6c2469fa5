// Styled text of word processors as that of cells: TextData[{"plain ", StyleBox["bold", …], …}], with
// pictures as cells inside. The family and size of most of the text are not taken along: it shall look like
// its new surroundings.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>
#include <string_view>
#include <vector>

// Null for what is no RTF, or holds no text. Its language is empty where it says none that is known.
ExprRef ReadRTF(std::string_view text, std::string* language = nullptr);
// Plain text with tables in the same way; null where no lines are divided by tabs into columns.
ExprRef ReadTabbedText(std::u16string_view text);
// A whole document as cells: each paragraph is one, and so are the rows of a table together.
std::vector<ExprRef> ReadRTFCells(std::string_view text, std::string* language = nullptr);
