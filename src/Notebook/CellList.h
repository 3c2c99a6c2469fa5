// The cells of a notebook, one below the other. A balanced tree with totals tells in logarithmic time a
// cell's number and top, the cell at a height, and the next selected one: nothing is renumbered or moved when
// cells come and go.
#pragma once

#include "Cells/Cell.h"

#include <iterator>
#include <utility>

class CellList
{
public:
    CellList() = default;
    ~CellList();
    CellList(CellList const&) = delete;
    CellList& operator=(CellList const&) = delete;

    bool isEmpty() const { return !root; }
    int size() const { return totals().cells; }
    CellNode::Totals totals() const;
    // Raised whenever a cell comes or goes.
    std::uint32_t stamp() const { return changes; }
    Cell* first() const { return firstCell; }
    Cell* last() const { return lastCell; }

    // Without an anchor the cell becomes the first or, behind, the last.
    Cell& insertBefore(CellOwner cell, Cell* anchor = nullptr);
    Cell& insertBehind(CellOwner cell, Cell* anchor = nullptr);
    CellOwner remove(Cell& cell);

    // From 0. Null behind the end.
    int indexOf(Cell const& cell) const;
    Cell* at(int index) const;
    std::int64_t topOf(Cell const& cell) const;
    // The shown cell that holds the height; the last shown one below the end, null when none shows.
    Cell* atHeight(std::int64_t height) const;
    // From the cell on, itself included; without one from the beginning.
    Cell* nextSelected(Cell const* from = nullptr) const;
    Cell* previousSelected(Cell const* from = nullptr) const;
    // The nearest one that no closed group hides, behind the cell or in front of it.
    Cell* nextShown(Cell const& cell) const;
    Cell* previousShown(Cell const& cell) const;
    // How many cells between the two, both included, are selected.
    int selectedBetween(Cell const& first, Cell const& last) const;
    int pageBreaksBefore(Cell const& cell) const;

    // What the cell adds to the totals has changed: its height or width, whether it is hidden or selected.
    // The same for all cells from the first to the last, at a cost for each but not for each a way to the
    // root.
    void contributionChanged(Cell& cell);
    void contributionsChanged(Cell& first, Cell& last);

    class Iterator
    {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = Cell;
        using reference = Cell&;
        using pointer = Cell*;
        using iterator_category = std::forward_iterator_tag;

        Iterator() = default;
        explicit Iterator(Cell* cell) : cell(cell) {}
        Cell& operator*() const { return *cell; }
        Cell* operator->() const { return cell; }
        Iterator& operator++()
        {
            cell = cell->node().next;
            return *this;
        }
        Iterator operator++(int) { return Iterator(std::exchange(cell, cell->node().next)); }
        friend bool operator==(Iterator const&, Iterator const&) = default;

    private:
        Cell* cell = nullptr;
    };
    Iterator begin() const { return Iterator(firstCell); }
    Iterator end() const { return {}; }

private:
    // The totals of the cell. False when all is as it was, and so for the cells above it.
    static bool addUp(Cell& cell);
    // Of the cells from one place to another, counted from the first below the cell.
    static void addUpBetween(Cell* cell, int first, int last);
    Cell& link(CellOwner cell, Cell* previous, Cell* next);
    void rotateUp(Cell& cell);
    void replaceChild(Cell* parent, Cell* child, Cell* other);

    Cell* root = nullptr;
    Cell *firstCell = nullptr, *lastCell = nullptr;
    std::uint32_t changes = 1;
};
