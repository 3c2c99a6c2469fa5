// Fonts by their PostScript names, such as Times-BoldItalic.
#pragma once

#include <string_view>

struct Font;

// From the table of the resources, or else by the words that the name consists of.
Font* PostScriptFont(std::string_view name);
// The encoding of texts that name none.
char const* PostScriptFontEncoding(std::string_view name);
