#include "Boxes/ExpressionBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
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
    ExprToStringWithContexts(expression, text, sizeof text);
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
        parts.push_back(box ? ReadExprThroughLoopback(*box) : ExprRef(MakeStringExpr("")));
    setExpression(MakeFunctionExpr(MakeSymbolExpr(type().name), std::span(parts)));
}

void ExpressionBox::setExpression(ExprRef expression)
{
    expr = std::move(expression);
    text = textOf(expr.get());
    recomputeFlags();
    set(BoxMark::NeedsFormat);
}

void ExpressionBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat() || isInGraphic())
        return;
    const NRect ink = GetUnicodeTextBounds(frame.font(), text);
    setMetrics(GetWidthOfString(frame.font(), text), -ink.top, ink.bottom);
}

bool ExpressionBox::drawFunc(int x, int y, int position, DrawData& data)
{
    if (isInGraphic())
        return false;
    LeafBox::drawFunc(x, y, position, data);
    GFXMoveTo(data.graphics, x, y, false);
    UnicodeDrawText(data.graphics, cstyle->font, text);
    return false;
}

bool ExpressionBox::equal(Box const& other, bool, bool) const
{
    return typeNumber() == other.typeNumber() && static_cast<ExpressionBox const&>(other).expr == expr;
}

bool ExpressionBox::flattenTreeFunc(int position, FlattenTreeData& data)
{
    data.padTo(position + nChars);
    return false;
}

void ExpressionBox::recomputeFlags()
{
    LeafBox::recomputeFlags();
    nChars = 1;
}

void ExpressionBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const&) const
{
    expr->putToLink(link);
}

bool ExpressionBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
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
