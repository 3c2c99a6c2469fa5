// Output as lines of characters, as OutputFormData["…"] or OutputFormData["…", "…"]. Only the last text
// shows; the first of two is the same as input.
#pragma once

#include "Cells/ExpressionContent.h"

class OutputFormContent final : public ExpressionContent
{
public:
    // Either may be null.
    static std::unique_ptr<CellContent> make(Cell& cell, ExprObject const* first, ExprObject const* second);
    static std::unique_ptr<CellContent> read(Cell& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(Cell& cell);

    CellType type() const override { return CellType::OutputForm; }
    char const* formatName() const override;
    std::unique_ptr<CellContent> duplicate(Cell& target) const override;
    std::u16string asText(TextUse use, ContentSelection const* part) const override;

private:
    using ExpressionContent::ExpressionContent;

    FixCoord roomForLines() const override;
};
