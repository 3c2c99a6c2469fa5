#include "Files/NotebookText.h"

#include <algorithm>

FilePosition NotebookText::position()
{
    lines += std::count(characters.begin() + std::ptrdiff_t(counted), characters.end(), '\n');
    counted = characters.size();
    return {long(characters.size()), lines};
}
