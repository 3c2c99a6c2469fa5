#include "Cells/KeptContent.h"

#include "Cells/CellRecord.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/NString.h"
#include "Foundation/Streams/NoteStream.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int LongestShownText = 100'000;

// What people would read of it: a plain text as it stands, anything else as code.
std::u16string textOf(ExprObject const* expression)
{
    ExprObject const* const only = expression->length() == 1 ? expression->part(1) : nullptr;
    const NString text = ExprToNoteString(only && only->isString() ? only : expression);
    return std::u16string(text.view().substr(0, LongestShownText));
}

}

KeptContent::KeptContent(cellRecord& cell, ExprRef kept) : CellContent(cell), expression(std::move(kept))
{
    const std::u16string text = textOf(expression.get());
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(u'\n', start), text.size());
        lines.push_back(text.substr(start, end - start));
        start = end + 1;
    }
}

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
    return std::make_unique<KeptContent>(target, expression);
}

std::size_t KeptContent::dataSize() const
{
    return std::size_t(expression->byteSize());
}

void KeptContent::format(ContentFormat const& format)
{
    style = format.style;
    extent = {0, FixCoord(lines.size()) * GetNoteFontLineHeight(style->font)};
    for (std::u16string const& line : lines)
        extent.x = std::max(extent.x, GetWidthOfString(style->font, line));
}

FixCoord KeptContent::baseline() const
{
    return style ? GetNoteFontAscent(style->font) : 0;
}

void KeptContent::draw(NRect const& area, ContentSelection const*) const
{
    if (!style)
        return;
    const FixCoord lineHeight = GetNoteFontLineHeight(style->font);
    FixCoord top = place.y;
    for (std::u16string const& line : lines) {
        if (top < area.bottom && top + lineHeight > area.top) {
            GFXMoveTo(GetCurrentGraphics(), place.x, top + baseline(), false);
            UnicodeDrawText(style->font, line);
        }
        top += lineHeight;
    }
}

void KeptContent::write(sNoteStreamOrSYLink& target, PutFileOptions const&) const
{
    if (target.theStream)
        FullFormToNoteStream(expression.get(), target.theStream, 1000);
    if (target.theLink)
        expression->putToLink(target.theLink);
}
