#include "Files/NotebookText.h"

#include <algorithm>

FilePosition NotebookText::position()
{
    lines += std::count(characters.begin() + std::ptrdiff_t(counted), characters.end(), '\n');
    counted = characters.size();
    return {long(characters.size()), lines};
}

void AppendToLiteral(std::string& literal, char16_t c)
{
    constexpr char digits[] = "0123456789abcdef";
    if (c == '\n')
        literal += "\\n";
    else if (c == '\t')
        literal += "\\t";
    else if (c == '"' || c == '\\')
        literal += {'\\', char(c)};
    else if (c >= ' ' && c <= '~')
        literal += char(c);
    else
        literal += {'\\', ':', digits[c >> 12], digits[c >> 8 & 15], digits[c >> 4 & 15], digits[c & 15]};
}
