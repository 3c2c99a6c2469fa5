// Styled text in a cell: titles, paragraphs, items, and any cell that is shown as its expression.
#pragma once

#include "Cells/CellContent.h"
#include "Text/Editing/TextSelection.h"
#include "Text/VXRec.h"

class TextContentSelection final : public ContentSelection
{
public:
    std::unique_ptr<ContentSelection> clone() const override
    {
        return std::make_unique<TextContentSelection>(*this);
    }
    Range range() const override { return {place.start, place.end}; }
    void markStylesInUse() const override;

    TextSelection place;
};

class TextContent final : public CellContent
{
public:
    TextContent(cellRecord& cell, VXRec text);

    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    VXRec& text() { return characters; }

    CellType type() const override { return CellType::Text; }
    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    std::size_t dataSize() const override;
    void markStylesInUse() override { characters.markStylesInUse(); }

    void format(ContentFormat const& format) override;
    FixCoord width() const override { return characters.widthNeeded(); }
    FixCoord height() const override { return characters.height(); }
    FixCoord baseline() const override { return characters.baseline(); }
    std::vector<FixCoord> pageBreaks() const override;
    void draw(NRect const& area, ContentSelection const* selection) const override;

    std::unique_ptr<ContentSelection> makeSelection() override;
    std::unique_ptr<ContentPress> press(ContentSelection& selection, NPoint point, int clickCount,
                                        bool isExtending) override;
    int length() const override { return characters.length(); }
    void select(ContentSelection& selection, int start, int end) override;
    NRect selectionRect(ContentSelection const& selection) const override;
    bool isInSelection(ContentSelection const& selection, NPoint point) const override;
    bool isEditable(ContentSelection const& selection) const override;

    void typeText(ContentSelection& selection, std::u16string_view typed) override;
    int doCommand(ContentSelection& selection, NMenuCommand command, int count) override;
    int moveSelection(ContentSelection& selection, NMenuCommand command, int count) override;
    std::unique_ptr<UndoStep> recordUndo() override;

    void write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const override;

private:
    class Press;
    class Undo;

    NPoint fromCell(NPoint point) const { return {point.x - place.x, point.y - place.y}; }
    NRect inCell(NRect rect) const;
    // It looks different now.
    void showSelection(TextSelection const& selection) const;
    ContentSelection::Range selectedRange() const;

    VXRec characters;
};
