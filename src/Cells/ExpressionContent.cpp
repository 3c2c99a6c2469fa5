#include "Cells/ExpressionContent.h"

#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/String.h"
#include "Text/TextSettings.h"

#include <algorithm>

namespace {

std::u16string textOf(ExprObject const* expression)
{
    constexpr int longestText = 100'000;
    ExprObject const* const only = expression->length() == 1 ? expression->part(1) : nullptr;
    const String text = ExprToUnicode(only && only->isString() ? only : expression);
    return std::u16string(text.view().substr(0, longestText));
}

}

ExpressionContent::ExpressionContent(Cell& cell, ExprRef kept, std::optional<std::u16string> shown)
    : CellContent(cell), expression(std::move(kept)),
      text(shown ? *std::move(shown) : textOf(expression.get()))
{}

std::unique_ptr<CellContent> ExpressionContent::read(Cell& cell, SYLink* link)
{
    ExprRef expression = ReadExprFromLink(link);
    return expression ? std::make_unique<ExpressionContent>(cell, std::move(expression)) : nullptr;
}

std::unique_ptr<CellContent> ExpressionContent::makeEmpty(Cell& cell)
{
    return std::make_unique<ExpressionContent>(cell, MakeStringExpr(""));
}

CellType ExpressionContent::type() const
{
    return cell.type;
}

std::unique_ptr<CellContent> ExpressionContent::duplicate(Cell& target) const
{
    return std::make_unique<ExpressionContent>(target, expression, text);
}

std::size_t ExpressionContent::dataSize() const
{
    return std::size_t(expression->byteSize());
}

std::u16string ExpressionContent::asText(TextUse use, ContentSelection const*) const
{
    return isPlainText() && use != TextUse::Spelling ? text : std::u16string();
}

BoxSlot ExpressionContent::asBoxes(ContentSelection const* part) const
{
    return isPlainText() ? CreateBoxFromText(asText(TextUse::Input, part)) : CellContent::asBoxes(part);
}

void ExpressionContent::format(ContentFormat const& format)
{
    style = format.style;
    const double alignment = GetTextSettings(style).alignment;
    lines.emplace(text, style, alignment, roomForLines());
    // Lines stand in the middle of the page, not of their own width.
    formatWidth = alignment == -1 || format.width == UnboundedWidth ? 0 : format.width;
}

FixCoord ExpressionContent::baseline() const
{
    return style ? GetFontAscent(style->font) : 0;
}

std::vector<FixCoord> ExpressionContent::pageBreaks() const
{
    return lines ? lines->lineTops() : std::vector<FixCoord>();
}

void ExpressionContent::draw(Graphics& graphics, Rect const& area, ContentSelection const*) const
{
    if (lines)
        lines->draw(graphics,
                    {place.x, place.y, place.x + std::max(width(), formatWidth), place.y + height()}, area);
}

void ExpressionContent::write(StreamOrLink& target, WritingOptions const&) const
{
    if (target.theStream)
        WriteExprToTextStream(expression.get(), target.theStream, 1000);
    if (target.theLink)
        expression->putToLink(target.theLink);
}
