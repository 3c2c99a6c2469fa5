// The values of options that say something of single columns, rows and items of a grid, or of the lines
// between them:
//
//     {{{a, {b, c}, d}, {-1 -> e}}, {{f}, {}}, {{}, {{1, 2} -> g, {{2, 3}, {1, 2}} -> h}}}
//
// First the columns, then the rows, then the items, row by row. Each part has a list and rules. An element of
// the list that is a list itself is repeated as often as needed: over six columns the first one above is a,
// b, c, b, c, d. Rules name a place, from 1 on or from the end, or a block {{row, row}, {column, column}}.
#pragma once

#include "Expressions/ExprObject.h"
#include "Layout/Grids/GridBlock.h"

#include <optional>

class GridSpecification
{
public:
    GridSpecification() = default;
    explicit GridSpecification(ExprObject const* value);

    // What the list says, one element for each place.
    class Entries
    {
    public:
        Entries() = default;
        explicit Entries(ExprObject const* list);

        bool isEmpty() const { return !list || list->length() == 0; }
        // Null when nothing is said of the place. Of those in front of the repeated block and those behind
        // it, the nearer to their end of the grid count where there are too few places.
        ExprObject const* at(int place, int placeCount) const;

    private:
        ExprRef list;
        int blockPosition = 0; // of the repeated block, from 1 on; 0 without one
    };

    struct Part
    {
        Entries entries;
        ExprRef rules;

        bool isEmpty() const { return entries.isEmpty() && (!rules || rules->length() == 0); }
    };
    Part columns, rows, items;

    bool isEmpty() const { return columns.isEmpty() && rows.isEmpty() && items.isEmpty(); }
};

// What a rule's number counts, when it is a single one.
enum class GridAxis
{
    Rows,
    Columns
};

// How many rows and columns there are to name.
struct GridExtent
{
    int rows = 0, columns = 0;
};

// The block that a rule's left side names. Nothing when it lies outside or is no place at all.
std::optional<GridBlock> FindGridBlock(ExprObject const* place, GridAxis axis, GridExtent extent);

// Calls `apply` with the block and the value of each rule that names a place of the grid, in their order.
template <class Apply>
void ForEachGridRule(ExprRef const& rules, GridAxis axis, GridExtent extent, Apply apply)
{
    const int count = rules && rules->isList() ? rules->length() : 0;
    for (int i = 1; i <= count; ++i) {
        ExprObject const* const rule = rules->part(i);
        if (rule->isAtom() || rule->length() < 2)
            continue;
        if (const std::optional<GridBlock> block = FindGridBlock(rule->part(1), axis, extent))
            apply(*block, rule->part(2));
    }
}
