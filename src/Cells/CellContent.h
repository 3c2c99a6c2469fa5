// What a cell holds: boxes, styled text, a picture. Each kind is a class, and this is all that cells ask of
// it. Whoever is no content calls the functions of Cells/CellOperations.h, which load the content, set the
// environment and keep the notebook in step.
//
// Coordinates are the cell's, in which the content has its place. All of it runs inside a CellScope: no loop
// runs meanwhile, so the cell and the content stay.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Cells/Cell.h"
#include "Cells/CellType.h"
#include "Cells/ContentSelection.h"
#include "Cells/TextUse.h"
#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"
#include "Options/CommandTypes.h"
#include "Platform/Cursors.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class BoxDataBox;
class CellList;
class Graphics;
class SYLink;
class UndoStep;
class StyledText;
struct CompletionContext;
struct InsertionSettings;
struct WritingOptions;
struct Cell;
struct CellStyle;
struct TextStream;
struct StreamOrLink;

// What to look for in a content, from the selection on.
struct ContentQuery
{
    std::u16string text;
    bool ignoresCase = false;
    bool isForward = true;
    std::u16string formula = {}; // what boxes are searched for, when the text stands for some
};

// What lies under the pointer, for the cursor, the tooltip and the status line.
struct PointedContent
{
    MouseCursor cursor = MouseCursor::Arrow;
    ExprRef tooltip;          // null without one
    double tooltipDelay = -1; // in seconds; below 0 the desktop's own
    std::u16string status;
    bool tooltipFollows = false; // the pointer, and at once
};

// How a content is laid out.
struct ContentFormat
{
    CellStyle* style = nullptr;
    FixCoord width = UnboundedWidth;
    bool isForced = false; // also what did not change
};

class CellContent
{
public:
    explicit CellContent(Cell& cell) : cell(cell) {}
    virtual ~CellContent() = default;
    CellContent(CellContent const&) = delete;
    CellContent& operator=(CellContent const&) = delete;

    virtual CellType type() const = 0;
    virtual std::unique_ptr<CellContent> duplicate(Cell& target) const = 0;
    // What is selected as the content of another cell; null when nothing is.
    virtual std::unique_ptr<CellContent> duplicateSelected(ContentSelection const&, Cell& /*target*/) const
    {
        return nullptr;
    }

    // What it is, all of it or what is selected, for everybody who wants text or boxes of whatever it may be.
    virtual std::u16string asText(TextUse use, ContentSelection const* part = nullptr) const = 0;
    // Null for a caret. What has no boxes of its own stands in a cell among those of others.
    virtual BoxSlot asBoxes(ContentSelection const* part = nullptr) const;
    // The text says all that shows, but for fonts.
    virtual bool isPlainText() const { return true; }
    // The boxes or the text themselves, for who works in them; null for what is held otherwise.
    virtual BoxDataBox* boxTree() const { return nullptr; }
    virtual StyledText* styledText() { return nullptr; }

    virtual std::size_t dataSize() const { return 0; }
    // "StandardForm", "TextForm" and so on: interned.
    virtual char const* formatName() const;
    virtual void markStylesInUse() {}
    // The styles of the sheet have changed.
    virtual void restyle() {}
    // Cells that stand in it, in their order.
    virtual std::vector<Cell*> inlineCells() const { return {}; }
    // What is in here belongs to the cell's notebook from now on, wherever it came from.
    virtual void joinNotebook();
    virtual Cell* inlineCellAt(Point) const { return nullptr; }
    // The characters of the inline cell in this content.
    virtual ContentSelection::Range rangeOfInlineCell(Cell const&) const { return {}; }
    // Where a motion comes to that leads out of the inline cell.
    virtual void selectBeside(ContentSelection& selection, Cell const& inside, CommandOrOption motion);

    // Layout and drawing. The place is that of the top left corner.
    void setPlace(Point corner)
    {
        if (corner == place)
            return;
        place = corner;
        placeChanged();
    }
    virtual void format(ContentFormat const&) {}
    virtual FixCoord width() const = 0;
    virtual FixCoord height() const = 0;
    virtual FixCoord baseline() const = 0;
    // From its top: where it may be divided between pages.
    virtual std::vector<FixCoord> pageBreaks() const { return {}; }
    // What shows of it, with the selection when it lies in here.
    virtual void draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const = 0;

    // Somebody works with it from now on: a picture that stood for it goes.
    virtual void showItself() {}

    // Selecting. Without a selection inside, the cell is selected by its bracket.
    virtual std::unique_ptr<ContentSelection> makeSelection() { return nullptr; }
    virtual std::unique_ptr<ContentPress> press(ContentSelection&, Point, int /*clickCount*/,
                                                bool /*isExtending*/)
    {
        return nullptr;
    }
    virtual int length() const { return 0; }
    virtual void select(ContentSelection&, int /*start*/, int /*end*/) {}
    virtual Rect selectionRect(ContentSelection const&) const
    {
        return {place.x, place.y, place.x + width(), place.y + height()};
    }
    virtual PointedContent pointAt(Point) const { return {}; }
    virtual bool isInSelection(ContentSelection const&, Point) const { return false; }
    virtual bool isEditable(ContentSelection const&) const { return false; }
    // The name, the alias or the word at the selection that can be completed.
    virtual CompletionContext completionContext(ContentSelection const&) const;
    // Selects the next match; without one the selection stays.
    virtual bool findNext(ContentSelection&, ContentQuery const&) { return false; }

    // Editing, only through EditCell. Text as it is typed; and a command with a count, of which the answer
    // says how many repetitions were left: all of them when the command is none of the content's.
    virtual void typeText(ContentSelection&, std::u16string_view) {}
    virtual int doCommand(ContentSelection&, CommandOrOption, int count) { return count; }
    // Moves the caret or widens the selection; the same answer.
    virtual int moveSelection(ContentSelection&, CommandOrOption, int count) { return count; }
    // Lays options, a named style or both over what is selected; at a caret over what is typed there next.
    virtual bool applyStyle(ContentSelection&, CellStyle* /*options*/, char const* /*styleName*/)
    {
        return false;
    }
    // Takes those that the style sets away from what is selected.
    virtual void removeStyle(ContentSelection&, CellStyle const* /*options*/) {}
    // What menus show of the selection: the style of each part of it, that of a caret for what is typed
    // there.
    virtual void forEachSelectedStyle(ContentSelection const&, std::function<void(CellStyle*)> const&) const
    {}
    // Boxes, a template with what is selected in it, or a cell in the place of the selection. Text takes
    // boxes as an inline cell. False and null when that can't be.
    virtual bool insertBoxes(ContentSelection&, BoxSlot) { return false; }
    virtual bool fillTemplate(ContentSelection& selection, BoxSlot box, bool selectsAll);
    virtual Cell* insertCell(ContentSelection&, CellOwner) { return nullptr; }
    // The contents of these cells, a line for each (InsertedContents.cpp).
    virtual bool insertContents(ContentSelection&, CellList const&, InsertionSettings const&)
    {
        return false;
    }
    // Takes away what is selected and all behind it, and gives the latter as the content of another cell;
    // null when it can't be divided there.
    virtual std::unique_ptr<CellContent> splitOff(ContentSelection&, Cell& /*target*/) { return nullptr; }
    // A copy of other content of its kind stands before its own from now on. Answers where it ends.
    virtual int putInFront(CellContent const& /*other*/) { return 0; }
    // Before a change. Null when it can't be taken back.
    virtual std::unique_ptr<UndoStep> recordUndo();

    // Reading and writing.
    virtual void write(StreamOrLink& target, WritingOptions const& options) const = 0;

protected:
    virtual void placeChanged() {}

    Cell& cell;
    Point place;
};
