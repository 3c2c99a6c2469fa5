// The cells of a notebook, one below the other. A balanced tree with totals tells in logarithmic time a
// cell's number and top, the cell at a height, and the next selected one: nothing is renumbered or moved when
// cells come and go.
#pragma once

#include "Cells/CellRecord.h"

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
    cellRecord* first() const { return firstCell; }
    cellRecord* last() const { return lastCell; }

    // Without an anchor the cell becomes the first or, behind, the last.
    cellRecord& insertBefore(CellHandle cell, cellRecord* anchor = nullptr);
    cellRecord& insertBehind(CellHandle cell, cellRecord* anchor = nullptr);
    CellHandle remove(cellRecord& cell);

    // From 0. Null behind the end.
    int indexOf(cellRecord const& cell) const;
    cellRecord* at(int index) const;
    std::int64_t topOf(cellRecord const& cell) const;
    // The shown cell that holds the height; the last shown one below the end, null when none shows.
    cellRecord* atHeight(std::int64_t height) const;
    // From the cell on, itself included; without one from the beginning.
    cellRecord* nextSelected(cellRecord const* from = nullptr) const;
    cellRecord* previousSelected(cellRecord const* from = nullptr) const;
    // The nearest one that no closed group hides, behind the cell or in front of it.
    cellRecord* nextShown(cellRecord const& cell) const;
    cellRecord* previousShown(cellRecord const& cell) const;
    // How many cells between the two, both included, are selected.
    int selectedBetween(cellRecord const& first, cellRecord const& last) const;
    int pageBreaksBefore(cellRecord const& cell) const;

    // What the cell adds to the totals has changed: its height or width, whether it is hidden or selected.
    // The same for all cells from the first to the last, at a cost for each but not for each a way to the
    // root.
    void contributionChanged(cellRecord& cell);
    void contributionsChanged(cellRecord& first, cellRecord& last);

    class Iterator
    {
    public:
        using difference_type = std::ptrdiff_t;
        using value_type = cellRecord;
        using reference = cellRecord&;
        using pointer = cellRecord*;
        using iterator_category = std::forward_iterator_tag;

        Iterator() = default;
        explicit Iterator(cellRecord* cell) : cell(cell) {}
        cellRecord& operator*() const { return *cell; }
        cellRecord* operator->() const { return cell; }
        Iterator& operator++()
        {
            cell = cell->node.next;
            return *this;
        }
        Iterator operator++(int) { return Iterator(std::exchange(cell, cell->node.next)); }
        friend bool operator==(Iterator const&, Iterator const&) = default;

    private:
        cellRecord* cell = nullptr;
    };
    Iterator begin() const { return Iterator(firstCell); }
    Iterator end() const { return {}; }

private:
    cellRecord& link(CellHandle cell, cellRecord* previous, cellRecord* next);
    void rotateUp(cellRecord& cell);
    void replaceChild(cellRecord* parent, cellRecord* child, cellRecord* other);

    cellRecord* root = nullptr;
    cellRecord *firstCell = nullptr, *lastCell = nullptr;
    std::uint32_t changes = 1;
};
