// A tree of boxes in a cell: formulas, input, output.
#pragma once

#include "Boxes/BoxDataBox.h"
#include "Cells/CellContent.h"
#include "Editing/BoxUndo.h"
#include "Editing/Selecting/CursorTracker.h"
#include "Editing/Selecting/DelimiterFlash.h"
#include "Graphics/Editing/Arrange.h"
#include "Images/NBitmap.h"

#include <optional>

class BoxSelection;
class NGraphics;
class Selection;

class TypesetContent final : public CellContent, private UndoableBoxes
{
public:
    // The boxes are a BoxDataBox, or get one around them.
    TypesetContent(cellRecord& cell, BoxSlot boxes);
    ~TypesetContent() override;

    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    CellType type() const override { return CellType::Typeset; }
    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    std::unique_ptr<CellContent> duplicateSelected(ContentSelection const& selection,
                                                   cellRecord& target) const override;
    std::u16string asText(TextUse use, ContentSelection const* part) const override;
    BoxSlot asBoxes(ContentSelection const* part) const override;
    bool isPlainText() const override;
    BoxDataBox* boxTree() const override { return &root(); }
    std::size_t dataSize() const override;
    char const* formatName() const override;
    void markStylesInUse() override;
    std::vector<cellRecord*> inlineCells() const override;
    cellRecord* inlineCellAt(NPoint point) const override;
    ContentSelection::Range rangeOfInlineCell(cellRecord const& inside) const override;
    void selectBeside(ContentSelection& selection, cellRecord const& inside, NMenuCommand motion) override;

    void format(ContentFormat const& format) override;
    FixCoord width() const override;
    FixCoord height() const override;
    FixCoord baseline() const override;
    std::vector<FixCoord> pageBreaks() const override;
    void draw(NGraphics& graphics, NRect const& area, ContentSelection const* selection) const override;

    void showItself() override;
    std::unique_ptr<ContentSelection> makeSelection() override;
    std::unique_ptr<ContentPress> press(ContentSelection& selection, NPoint point, int clickCount,
                                        bool isExtending) override;
    int length() const override;
    void select(ContentSelection& selection, int start, int end) override;
    NRect selectionRect(ContentSelection const& selection) const override;
    PointedContent pointAt(NPoint point) const override;
    bool isInSelection(ContentSelection const& selection, NPoint point) const override;
    bool isEditable(ContentSelection const& selection) const override;
    CompletionContext completionContext(ContentSelection const& selection) const override;
    bool findNext(ContentSelection& selection, ContentQuery const& query) override;

    void typeText(ContentSelection& selection, std::u16string_view text) override;
    int doCommand(ContentSelection& selection, NMenuCommand command, int count) override;
    int moveSelection(ContentSelection& selection, NMenuCommand command, int count) override;
    bool applyStyle(ContentSelection& selection, sCellStyle* options, char const* styleName) override;
    void removeStyle(ContentSelection& selection, sCellStyle const* options) override;
    void forEachSelectedStyle(ContentSelection const& selection,
                              std::function<void(sCellStyle*)> const& visit) const override;
    bool insertBoxes(ContentSelection& selection, BoxSlot boxes) override;
    bool fillTemplate(ContentSelection& selection, BoxSlot box, bool selectsAll) override;
    cellRecord* insertCell(ContentSelection& selection, CellHandle inside) override;
    bool insertContents(ContentSelection& selection, CellList const& cells, PieceUse const& use) override;
    std::unique_ptr<CellContent> splitOff(ContentSelection& selection, cellRecord& target) override;
    int putInFront(CellContent const& other) override;
    std::unique_ptr<UndoStep> recordUndo() override;

    void write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const override;

    // Of the graphic that it was copied from, when it holds elements of one.
    std::optional<GraphicUnits> const& graphicUnits() const { return units; }

private:
    BoxDataBox& root() const { return static_cast<BoxDataBox&>(*boxes); }

    void placeChanged() override;

    Box const& undoableBoxes() const override { return *boxes; }
    SelectionSegments undoableSelection() const override;
    void exchangeBoxes(BoxSlot& others, SelectionSegments const& segments) override;
    void markInvalidCells();
    void drawInline(NGraphics& graphics, NRect const& area) const;
    void drawSelection(NGraphics& graphics, Selection const& selection) const;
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
    FERef<NBitmap> picture;
    NPoint pictureSize;
    bool isPictureRead = false;
    std::uint64_t sheetStamp = 0; // of the style sheet that it was laid out with
};
