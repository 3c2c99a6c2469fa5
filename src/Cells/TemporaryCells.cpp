#include "Cells/TemporaryCells.h"

#include "Foundation/Everlasting.h"

#include <unordered_set>

static std::unordered_set<int>& numbers()
{
    static Everlasting<std::unordered_set<int>> only;
    return *only;
}

TemporaryCell::TemporaryCell(Cell& cell) : cell(cell), number(cell.number)
{
    numbers().insert(number);
}

TemporaryCell::~TemporaryCell()
{
    numbers().erase(number);
}

bool IsTemporary(Cell const& cell)
{
    return numbers().contains(cell.number);
}
