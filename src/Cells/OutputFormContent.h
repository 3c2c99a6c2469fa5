// Output as lines of characters, as OutputFormData["…"] or OutputFormData["…", "…"]. Only the last text
// shows; the first of two is the same as input.
#pragma once

#include "Cells/KeptContent.h"

class OutputFormContent final : public KeptContent
{
public:
    // Either may be null.
    static std::unique_ptr<CellContent> make(cellRecord& cell, ExprObject const* first,
                                             ExprObject const* second);
    static std::unique_ptr<CellContent> read(cellRecord& cell, SYLink* link);
    static std::unique_ptr<CellContent> makeEmpty(cellRecord& cell);

    CellType type() const override { return CellType::OutputForm; }
    char const* formatName() const override;
    std::unique_ptr<CellContent> duplicate(cellRecord& target) const override;
    std::u16string asText(TextUse use, ContentSelection const* part) const override;

private:
    using KeptContent::KeptContent;

    FixCoord roomForLines() const override;
};
