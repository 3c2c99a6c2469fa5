// A tree of boxes in a cell: formulas, input, output.
#pragma once

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Editing/BoxUndo.h"
#include "Editing/Selecting/CursorTracker.h"
#include "Editing/Selecting/DelimiterFlash.h"
#include "Graphics/Editing/Arrange.h"
#include "Images/Bitmap.h"

#include <optional>

class BoxSelection;
class Graphics;
struct BrokenLine;
class Selection;

class TypesetContent final : public CellContent, private UndoableBoxes
{
public:
    // The boxes are a BoxDataBox, or get one around them.
    TypesetContent(Cell& cell, BoxSlot boxes);
    ~TypesetContent() override;

    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    CellType type() const override { return CellType::Typeset; }
    std::unique_ptr<CellContent> duplicate(Cell& target) const override;
    std::unique_ptr<CellContent> duplicateSelected(ContentSelection const& selection,
                                                   Cell& target) const override;
    std::u16string asText(TextUse use, ContentSelection const* part) const override;
    BoxSlot asBoxes(ContentSelection const* part) const override;
    bool isPlainText() const override;
    BoxDataBox* boxTree() const override { return &root(); }
    std::size_t dataSize() const override;
    char const* formatName() const override;
    void markStylesInUse() override;
    std::vector<Cell*> inlineCells() const override;
    Cell* inlineCellAt(Point point) const override;
    ContentSelection::Range rangeOfInlineCell(Cell const& inside) const override;
    void selectBeside(ContentSelection& selection, Cell const& inside, CommandOrOption motion) override;

    void format(ContentFormat const& format) override;
    FixCoord width() const override;
    FixCoord height() const override;
    FixCoord baseline() const override;
    std::vector<FixCoord> pageBreaks() const override;
    void draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const override;

    void showItself() override;
    std::unique_ptr<ContentSelection> makeSelection() override;
    std::unique_ptr<ContentPress> press(ContentSelection& selection, Point point, int clickCount,
                                        bool isExtending) override;
    int length() const override;
    void select(ContentSelection& selection, int start, int end) override;
    Rect selectionRect(ContentSelection const& selection) const override;
    PointedContent pointAt(Point point) const override;
    bool isInSelection(ContentSelection const& selection, Point point) const override;
    bool isEditable(ContentSelection const& selection) const override;
    CompletionContext completionContext(ContentSelection const& selection) const override;
    bool findNext(ContentSelection& selection, ContentQuery const& query) override;

    void typeText(ContentSelection& selection, std::u16string_view text) override;
    int doCommand(ContentSelection& selection, CommandOrOption command, int count) override;
    int moveSelection(ContentSelection& selection, CommandOrOption command, int count) override;
    bool applyStyle(ContentSelection& selection, CellStyle* options, char const* styleName) override;
    void removeStyle(ContentSelection& selection, CellStyle const* options) override;
    void forEachSelectedStyle(ContentSelection const& selection,
                              std::function<void(CellStyle*)> const& visit) const override;
    bool insertBoxes(ContentSelection& selection, BoxSlot boxes) override;
    bool fillTemplate(ContentSelection& selection, BoxSlot box, bool selectsAll) override;
    Cell* insertCell(ContentSelection& selection, CellOwner inside) override;
    bool insertContents(ContentSelection& selection, CellList const& cells,
                        InsertionSettings const& use) override;
    std::unique_ptr<CellContent> splitOff(ContentSelection& selection, Cell& target) override;
    int putInFront(CellContent const& other) override;
    std::unique_ptr<UndoStep> recordUndo() override;

    void write(StreamOrLink& target, WritingOptions const& options) const override;

    // Lines of the text around the cell, until it is laid out again.
    void standOn(std::vector<BrokenLine> lines);

    // Of the graphic that it was copied from, when it holds elements of one.
    std::optional<GraphicUnits> const& graphicUnits() const { return units; }

private:
    BoxDataBox& root() const { return static_cast<BoxDataBox&>(*boxes); }

    void placeChanged() override;

    Box const& undoableBoxes() const override { return *boxes; }
    SelectionSegments undoableSelection() const override;
    void exchangeBoxes(BoxSlot& others, SelectionSegments const& segments) override;
    void exchangeRoots(BoxSlot& others);
    void markInvalidCells();
    std::vector<Rect> grounds() const;
    void drawInline(Graphics& graphics, Rect const& area) const;
    void drawSelection(Graphics& graphics, Selection const& selection) const;
    void wrapLinesAnew();
    bool entersCellBeside(ContentSelection& selection, bool isForward) const;
    // The notebook's selection, when it lies in here.
    BoxSelection* ownSelection() const;

    bool isSheetChanged();

    void endFlash();
    void showJump(Selection& caret);

    BoxSlot boxes;
    std::optional<GraphicUnits> units;
    DelimiterFlash flash;
    std::optional<FlashCursorTracker> tracker;
    // Of the file, for what takes a kernel or long to draw; null when it shows itself.
    CountedRef<Bitmap> picture;
    Point pictureSize;
    bool isPictureRead = false;
    std::uint64_t sheetStamp = 0; // of the style sheet that it was laid out with
};
