#include "Platform/CharacterClusters.h"

#include <algorithm>
#include <QTextBoundaryFinder>

namespace {

// Before these a cluster always ends: most text is made of them.
bool startsCluster(char16_t character)
{
    return character < 0x300 || (character >= 0x3400 && character <= 0x9FFF) ||
           (character >= 0xE000 && character <= 0xF8FF);
}

}

bool IsWithinCluster(std::u16string_view text, std::size_t position)
{
    constexpr std::size_t longest = 64;
    if (position == 0 || position >= text.size() || startsCluster(text[position]))
        return false;
    std::size_t start = position - 1;
    while (start > 0 && position - start < longest && !startsCluster(text[start]))
        --start;
    const std::size_t end = std::min(position + longest, text.size());
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme,
                               reinterpret_cast<QChar const*>(text.data() + start), qsizetype(end - start));
    finder.setPosition(qsizetype(position - start));
    return !finder.isAtBoundary();
}
