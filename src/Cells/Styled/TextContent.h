// Styled text in a cell: titles, paragraphs, items, and any cell that is shown as its expression.
#pragma once

#include "Cells/CellContent.h"
#include "Text/Editing/TextSelection.h"
#include "Text/Editing/TextUndo.h"
#include "Text/StyledText.h"

class Graphics;

class TextContentSelection final : public ContentSelection
{
public:
    TextContentSelection() = default;
    explicit TextContentSelection(TextSelection const& place) : place(place) {}

    std::unique_ptr<ContentSelection> clone() const override
    {
        return std::make_unique<TextContentSelection>(*this);
    }
    Range range() const override { return {place.start, place.end}; }
    Entry enteredCell() const override { return entered; }
    void markStylesInUse() const override;
    void takeKeys(bool takes) override { isActive = takes; }

    TextSelection place;
    Entry entered;
    bool isActive = true;
};

class TextContent final : public CellContent, private UndoableText
{
public:
    TextContent(Cell& cell, StyledText text);

    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    // Another form of the cell stands behind this one: it is the cell's expression.
    bool isTextForm() const;

    CellType type() const override { return CellType::Text; }
    std::unique_ptr<CellContent> duplicate(Cell& target) const override;
    std::unique_ptr<CellContent> duplicateSelected(ContentSelection const& selection,
                                                   Cell& target) const override;
    std::u16string asText(TextUse use, ContentSelection const* part) const override;
    BoxSlot asBoxes(ContentSelection const* part) const override;
    bool isPlainText() const override;
    StyledText* styledText() override { return &characters; }
    std::size_t dataSize() const override;
    void markStylesInUse() override { characters.markStylesInUse(); }
    std::vector<Cell*> inlineCells() const override;
    void joinNotebook() override;
    Cell* inlineCellAt(Point point) const override;
    ContentSelection::Range rangeOfInlineCell(Cell const& inside) const override;

    void format(ContentFormat const& format) override;
    FixCoord width() const override;
    FixCoord height() const override { return characters.height(); }
    FixCoord baseline() const override { return characters.baseline(); }
    std::vector<FixCoord> pageBreaks() const override;
    void draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const override;

    std::unique_ptr<ContentSelection> makeSelection() override;
    std::unique_ptr<ContentPress> press(ContentSelection& selection, Point point, int clickCount,
                                        bool isExtending) override;
    int length() const override { return characters.length(); }
    void select(ContentSelection& selection, int start, int end) override;
    Rect selectionRect(ContentSelection const& selection) const override;
    PointedContent pointAt(Point point) const override;
    bool isInSelection(ContentSelection const& selection, Point point) const override;
    bool isEditable(ContentSelection const& selection) const override;
    CompletionContext completionContext(ContentSelection const& selection) const override;
    bool findNext(ContentSelection& selection, ContentQuery const& query) override;

    void typeText(ContentSelection& selection, std::u16string_view typed) override;
    int doCommand(ContentSelection& selection, CommandOrOption command, int count) override;
    int moveSelection(ContentSelection& selection, CommandOrOption command, int count) override;
    bool applyStyle(ContentSelection& selection, CellStyle* options, char const* styleName) override;
    void removeStyle(ContentSelection& selection, CellStyle const* options) override;
    void forEachSelectedStyle(ContentSelection const& selection,
                              std::function<void(CellStyle*)> const& visit) const override;
    bool insertBoxes(ContentSelection& selection, BoxSlot boxes) override;
    Cell* insertCell(ContentSelection& selection, CellOwner inside) override;
    bool insertContents(ContentSelection& selection, CellList const& cells,
                        InsertionSettings const& use) override;
    std::unique_ptr<CellContent> splitOff(ContentSelection& selection, Cell& target) override;
    int putInFront(CellContent const& other) override;
    std::unique_ptr<UndoStep> recordUndo() override;

    void write(StreamOrLink& target, WritingOptions const& options) const override;

private:
    class Press;
    class LinkPress;

    void placeChanged() override { placeInlineCells(); }
    void placeInlineCells() const;
    void showCharactersAs(SpecialCharacters form);
    StyledText withoutNames(StyledText text) const;
    TextContentSelection* ownSelection() const;
    void alignInOwnWidth(TextSettings settings);
    void drawBackground(Graphics& graphics, Rect const& area) const;

    StyledText& undoableText() override { return characters; }
    TextSelection undoableSelection() const override;
    void exchangeText(int start, int end, StyledText& text, TextSelection const& selection) override;

    bool insertContent(ContentSelection& selection, Cell& other, InsertionSettings const& use);
    bool insertFormula(ContentSelection& selection, BoxSlot boxes, InsertionSettings const& use);
    int runAction(TextContentSelection& selection, CommandOrOption command, int count);
    void speakMotion(TextSelection const& before, TextSelection const& after) const;
    void invalidateChanges();

    Point fromCell(Point point) const { return {point.x - place.x, point.y - place.y}; }
    Rect inCell(Rect rect) const;

    StyledText characters;
};
