#include "Cells/KeptContent.h"

#include "Cells/CellContent.h"
#include "Cells/CellRecord.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStream.h"
#include "Text/TextSettings.h"

#include <algorithm>

namespace {

std::u16string textOf(ExprObject const* expression)
{
    constexpr int longestText = 100'000;
    ExprObject const* const only = expression->length() == 1 ? expression->part(1) : nullptr;
    const NString text = ExprToNoteString(only && only->isString() ? only : expression);
    return std::u16string(text.view().substr(0, longestText));
}

}

KeptContent::KeptContent(cellRecord& cell, ExprRef kept, std::optional<std::u16string> shown)
    : CellContent(cell), expression(std::move(kept)),
      text(shown ? *std::move(shown) : textOf(expression.get()))
{}

std::unique_ptr<CellContent> KeptContent::read(cellRecord& cell, SYLink* link)
{
    ExprRef expression = ReadExprFromLink(link);
    return expression ? std::make_unique<KeptContent>(cell, std::move(expression)) : nullptr;
}

std::unique_ptr<CellContent> KeptContent::makeEmpty(cellRecord& cell)
{
    return std::make_unique<KeptContent>(cell, MakeStringExpr(""));
}

CellType KeptContent::type() const
{
    return cell.type;
}

std::unique_ptr<CellContent> KeptContent::duplicate(cellRecord& target) const
{
    return std::make_unique<KeptContent>(target, expression, text);
}

std::size_t KeptContent::dataSize() const
{
    return std::size_t(expression->byteSize());
}

std::u16string KeptContent::asText(TextUse use, ContentSelection const*) const
{
    return isPlainText() && use != TextUse::Spelling ? text : std::u16string();
}

BoxSlot KeptContent::asBoxes(ContentSelection const* part) const
{
    return isPlainText() ? CreateBoxFromCString(asText(TextUse::Input, part)) : CellContent::asBoxes(part);
}

void KeptContent::format(ContentFormat const& format)
{
    style = format.style;
    const double alignment = GetTextSettings(style).alignment;
    lines.emplace(text, style, alignment, roomForLines());
    // Lines stand in the middle of the page, not of their own width.
    formatWidth = alignment == -1 || format.width == UnboundedWidth ? 0 : format.width;
}

FixCoord KeptContent::baseline() const
{
    return style ? GetNoteFontAscent(style->font) : 0;
}

std::vector<FixCoord> KeptContent::pageBreaks() const
{
    return lines ? lines->lineTops() : std::vector<FixCoord>();
}

void KeptContent::draw(NGraphics& graphics, NRect const& area, ContentSelection const*) const
{
    if (lines)
        lines->draw(graphics,
                    {place.x, place.y, place.x + std::max(width(), formatWidth), place.y + height()}, area);
}

void KeptContent::write(sNoteStreamOrSYLink& target, PutFileOptions const&) const
{
    if (target.theStream)
        FullFormToNoteStream(expression.get(), target.theStream, 1000);
    if (target.theLink)
        expression->putToLink(target.theLink);
}
