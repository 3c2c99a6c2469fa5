// Content of a kind that the program can't show yet: it keeps its expression, shows it as text and writes it
// back.
#pragma once

#include "Cells/CellContent.h"

class KeptContent final : public CellContent
{
public:
    KeptContent(cellRecord& cell, ExprRef expression);

    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    CellType type() const override;
    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    std::size_t dataSize() const override;
    void format(ContentFormat const& format) override;
    FixCoord width() const override { return extent.x; }
    FixCoord height() const override { return extent.y; }
    FixCoord baseline() const override;
    void draw(NRect const& area, ContentSelection const* selection) const override;
    void write(sNoteStreamOrSYLink& target, PutFileOptions const& options) const override;

private:
    ExprRef const expression;
    std::vector<std::u16string> lines;
    sCellStyle* style = nullptr;
    NPoint extent;
};
