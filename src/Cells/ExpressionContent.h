// Content that shows as lines of plain text and is not edited inside. It keeps its expression and writes it
// back, so this serves every kind that the program can't show yet, too.
#pragma once

#include "Cells/CellContent.h"
#include "Text/PlainText.h"

#include <optional>

class Graphics;

class ExpressionContent : public CellContent
{
public:
    // Without a text it shows its expression: a plain text as it stands, anything else as code.
    ExpressionContent(Cell& cell, ExprRef expression, std::optional<std::u16string> text = {});

    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    CellType type() const override;
    std::unique_ptr<CellContent> duplicate(Cell& target) const override;
    std::size_t dataSize() const override;
    // Nobody reads the data of a picture, and nobody corrects what can't be edited.
    std::u16string asText(TextUse use, ContentSelection const* part) const override;
    BoxSlot asBoxes(ContentSelection const* part) const override;
    bool isPlainText() const override { return !IsGraphicsType(type()); }
    void format(ContentFormat const& format) override;
    FixCoord width() const override { return lines ? lines->width() : 0; }
    FixCoord height() const override { return lines ? lines->height() : 0; }
    FixCoord baseline() const override;
    std::vector<FixCoord> pageBreaks() const override;
    void draw(Graphics& graphics, Rect const& area, ContentSelection const* selection) const override;
    void write(StreamOrLink& target, WritingOptions const& options) const override;

protected:
    // Into which a text of one line is divided.
    virtual FixCoord roomForLines() const { return UnboundedWidth; }

    ExprRef const expression;

private:
    std::u16string const text;
    std::optional<PlainText> lines; // since it was laid out
    CellStyle* style = nullptr;
    FixCoord formatWidth = 0;
};
