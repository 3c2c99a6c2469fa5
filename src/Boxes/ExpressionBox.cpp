#include "Boxes/ExpressionBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Options/CellStyle.h"

#include <string>

namespace {

// More of it would only make a line that nobody reads.
constexpr int MostCharactersShown = 200;

std::u16string textOf(ExprObject const* expression)
{
    char text[MostCharactersShown + 1];
    ExprToShortString(expression, text, sizeof text);
    const std::string_view shown(text);
    return {shown.begin(), shown.end()};
}

}

BoxSlot ExpressionBox::read(BoxArguments& arguments)
{
    return MakeExpressionBox(arguments.type().number, arguments.readAll());
}

void ExpressionBox::takeChildren(std::span<BoxSlot> boxes)
{
    std::vector<ExprRef> parts;
    for (BoxSlot const& box : boxes)
        parts.push_back(box ? ExpressionFromBox(*box) : ExprRef(MakeStringExpr("")));
    setExpression(MakeFunctionExpr(MakeSymbolExpr(type().name), std::span(parts)));
}

void ExpressionBox::setExpression(ExprRef expression)
{
    expr = std::move(expression);
    text = textOf(expr.get());
    recomputeMarks();
    set(BoxMark::NeedsFormat);
}

void ExpressionBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat() || isInGraphic())
        return;
    const Rect ink = GetUnicodeTextBounds(frame.font(), text);
    setMetrics(GetWidthOfString(frame.font(), text), -ink.top, ink.bottom);
}

bool ExpressionBox::draw(int x, int y, int position, DrawingWalk& data)
{
    if (isInGraphic())
        return false;
    LeafBox::draw(x, y, position, data);
    data.graphics.moveTo(x, y);
    DrawTextAtCurrentPoint(data.graphics, resolvedStyle->font, text);
    return false;
}

bool ExpressionBox::equal(Box const& other, BoxComparison) const
{
    return typeNumber() == other.typeNumber() && static_cast<ExpressionBox const&>(other).expr == expr;
}

bool ExpressionBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position + characterCount);
    return false;
}

void ExpressionBox::recomputeMarks()
{
    LeafBox::recomputeMarks();
    characterCount = 1;
}

void ExpressionBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    expr->putToLink(link);
}

bool ExpressionBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    WriteKeptExpression(expr.get(), stream, info);
    return false;
}

BoxSlot MakeExpressionBox(BoxTypeNumber type, ExprRef expression)
{
    auto box = std::make_unique<ExpressionBox>(type, nullptr);
    box->setExpression(std::move(expression));
    return box;
}
