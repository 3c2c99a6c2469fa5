// A cell: what a notebook is a list of. It has a style, a label, tags and, once somebody looks at it,
// content; until then its text in the notebook's file says all about it.
//
// A cell stands in a CellList, or inside the content of another cell, or belongs to whoever holds its
// CellOwner. What outlives a call keeps a LiveRef<Cell>.
#pragma once

#include "Cells/CellType.h"
#include "Cells/Layout/CellFrame.h"
#include "Files/StoredText.h"
#include "Foundation/LiveRef.h"
#include "Options/CellStyle.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class CellContent;
class Notebook;
struct AttachedCells;
struct InlinePlacement;
struct Cell;

// Owns a cell that stands in no list.
using CellOwner = LiveOwner<Cell>;

// How much of a group shows.
struct GroupState
{
    enum Kind : std::uint8_t
    {
        Open,
        Closed,
        Partly // only the cells at these places, counted from the head, which is 1
    };
    Kind kind = Open;
    std::vector<int> shownPlaces;
    ExprRef expression; // as it was written, when it is none of these
    ExprRef options;    // that were given to the group, such as its name; a list, or null
};

// What layout has found out. All of it counts from the cell's top left corner.
struct CellMeasures
{
    FixCoord height = 70 * FixCoordsPerPoint; // of the whole cell, as if it were shown
    FixCoord width = 0;                       // of an inline cell; else what reaches beyond the window
    FixCoord contentWidth = 0, contentHeight = 0;
    FixCoord baseline = 0; // from the content's top
    FixCoord headerHeight = 0;
};

// What cells do to a counter of the notebook: they set it, or add to it.
struct CounterChange
{
    char const* name = nullptr; // interned
    int value = 0;
    bool isSet = false;
};

// Where a cell stands in its list (Notebook/CellList.h), which alone changes it.
struct CellNode
{
    // Of the cell and all below it in the tree.
    struct Totals
    {
        std::int64_t height = 0;
        FixCoord width = 0;
        int cells = 0, shown = 0, selected = 0, pageBreaks = 0;
    };
    Cell *left = nullptr, *right = nullptr, *up = nullptr;
    Cell *next = nullptr, *previous = nullptr;
    std::uint32_t priority = 0;
    Totals totals;
    // The same of the counters, once somebody has asked (Notebook/CellCounters.h), for that stamp of the
    // styles; 0 when it is outdated.
    mutable std::uint32_t countersStamp = 0;
    mutable std::vector<CounterChange> counters;
    CellOwner owner; // the cell itself, while it is in a list
};

struct Cell : LiveObject
{
    // Without content; NewCellInNotebook (Cells/CellOperations.h) makes whole cells.
    Cell(Notebook& notebook, char const* styleName, CellType type);
    ~Cell() override;

    Notebook& notebook() const { return *ownNotebook; }

    char const* styleName; // interned; null for InheritFromParent
    // What the cell sets itself, and all of its options: its own over the named style of the sheet, over the
    // notebook's. Cells/CellStyles.h changes them.
    CellStyle* ownStyle() const { return own; }
    CellStyle* style() const;
    bool isOn(StyleOption option) const { return GetCellStyleBool(style(), option); }
    // Of a cell that is being made; SetOwnCellStyle tells who shows it.
    void setOwnStyle(CellStyle* style)
    {
        own = style;
        forgetStyle();
    }
    // Where only options differ that say nothing of its looks.
    void recordOwnStyle(CellStyle* style) { own = style; }
    // What it stands on may be another style now, with which the cell has to be laid out.
    void forgetStyle() { styleStamp = laidOutGeneration = 0; }
    CellStyle* formattedStyle = nullptr; // with which the cell was last laid out

    // The content, or the cell's text while it is shown as such: one of them, or none while the cell is only
    // stored. Cells/CellContent.h tells more.
    CellType type;
    bool isNative = true;
    std::unique_ptr<CellContent> content;
    std::unique_ptr<CellContent> textForm;
    // The cell as it stands in a file, as long as that says all about it.
    StoredRange stored;
    // Only its content, where the options have changed before anybody has read it.
    StoredRange storedContent;
    // What is known of a cell that nobody has read yet; empty for others.
    std::string_view unreadText() const
    {
        return content || textForm ? std::string_view() : (storedContent ? storedContent : stored).text();
    }

    std::u16string label;
    std::vector<std::string> tags;
    int const number;        // unique in this run of the program
    std::int64_t cellID = 0; // unique in the notebook; 0 for none

    // The head of the innermost group that the cell is in, or the cell around an inline or attached one.
    Cell* parentCell = nullptr;
    std::unique_ptr<GroupState> group; // what was said about the group that the cell heads
    CellNode const& node() const { return ownNode; }
    bool isLinked() const { return bool(ownNode.owner); }

    std::unique_ptr<InlinePlacement> inlinePlacement; // of an inline or attached cell
    std::unique_ptr<AttachedCells> attached;          // frame labels and dingbat
    bool isInline() const { return inlinePlacement != nullptr; }

    // Valid means: laid out for the notebook's present generation and the surroundings that the cell has now,
    // and not marked since.
    CellMeasures measures;
    CellSurroundings surroundings;
    CellFrame frame;
    std::uint32_t laidOutGeneration = 0; // 0 when it is marked
    bool isHidden = false;               // in a closed group
    bool isDocked = false;
    bool formatsAnew = false; // what it shows depends on more than its content, and that has changed

    void markStylesInUse();

    // -1 when it is not selected, 0 by its own bracket, else by how many brackets further out.
    std::int16_t selectionLevel = -1;
    std::uint16_t queuedEvaluations = 0, runningEvaluations = 0;

private:
    friend class CellList;
    friend void MoveCellToNotebook(Cell& cell, Notebook& notebook);
    void letGo() override;

    CellNode ownNode;
    Notebook* ownNotebook;
    mutable CellStyle *own, *resolved;
    mutable std::uint32_t styleStamp = 0; // the notebook's, for which they were worked out
};

// With all that is in it.
void MoveCellToNotebook(Cell& cell, Notebook& notebook);
