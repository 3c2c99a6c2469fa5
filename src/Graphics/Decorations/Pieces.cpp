#include "Graphics/Decorations/Pieces.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicList.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics2D/InsetBox.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <cmath>
#include <limits>

BoxSlot PieceFrom(ExprRef const& expression, BoxContext context)
{
    BoxSlot piece = expression ? BoxFromExpression(expression.get(), context) : nullptr;
    return piece ? std::move(piece) : CreateBox(BoxTypeNumber::DummyPrimitiveBox, {});
}

ExprRef WithDirectives(ExprObject const* directives, ExprRef piece)
{
    if (!directives || directives->isListOf(0))
        return piece;
    std::vector<ExprRef> pieces = ItemsOf(directives);
    pieces.push_back(std::move(piece));
    return MakeListExpr(std::span<ExprRef const>(pieces));
}

BoxSlot Styled(BoxSlot piece, OptionValue const& defaults, OptionValue const& own, int index)
{
    for (OptionValue const* const option : {&own, &defaults})
        piece = MakeStyleBox(std::move(piece), StyleFromOptionValue(option, nullptr, nullptr, index));
    return piece;
}

BoxSlot StyledAsLabel(BoxSlot piece, GraphicRoot const& graphic)
{
    return Styled(std::move(piece), graphic.option(GraphicOption::DefaultLabelStyle),
                  graphic.option(GraphicOption::LabelStyle), WholeStyleValue);
}

void ForEachInset(Box& box, std::function<void(InsetBox&)> const& function)
{
    VisitElements(box, [&](GraphicElement& piece) {
        if (piece.is(BoxTypeNumber::InsetBox))
            function(static_cast<InsetBox&>(piece));
        else
            ForEachElementIn(piece, [&](GraphicElement& inner) { ForEachInset(inner, function); });
    });
}

namespace {

// An axis is a line until somebody asks for heads on it.
BoxSlot withoutArrowheads(BoxSlot piece)
{
    CellStyle* const style = SetCellStyleExpr(CellStyleWithNothingSet(GetBaseCellStyle()),
                                              StyleOption::Arrowheads, SharedExprs().emptyList, true);
    return MakeStyleBox(std::move(piece), style);
}

Box* withoutWrappers(Box* box)
{
    while (box->isWrapper() && box->childCount() == 1)
        box = box->child(0);
    return box;
}

}

BoxSlot MakeLine(std::array<ExprRef, AxisPartCount> const& parts, LineStyles const& styles,
                 GraphicRoot const& graphic)
{
    const BoxContext context = graphic.type().childContext;
    std::vector<BoxSlot> pieces;
    for (int i = 0; i < AxisPartCount; ++i) {
        const AxisPart part = AxisPart(i);
        BoxSlot piece = PieceFrom(parts[std::size_t(i)], context);
        if (!parts[std::size_t(i)]) {
            pieces.push_back(std::move(piece));
            continue;
        }
        // From the nearest: what is said of ticks goes before what is said of the whole line, and that before
        // what is said of all texts; but whatever somebody says goes before all that is usual.
        const bool isOfTicks = part == AxisPart::Marks || part == AxisPart::TickLabels;
        const bool isText = part == AxisPart::TickLabels || part == AxisPart::Label;
        const auto lay = [&](OptionValue const& option, int index) {
            piece = MakeStyleBox(std::move(piece), StyleFromOptionValue(&option, nullptr, nullptr, index));
        };
        const auto layAll = [&](OptionValue const& ofTicks, OptionValue const& ofLine,
                                GraphicOption ofTexts) {
            if (isOfTicks)
                lay(ofTicks, styles.index);
            lay(ofLine, styles.index);
            if (isText)
                lay(graphic.option(ofTexts), WholeStyleValue);
        };
        layAll(styles.ticksOwn, styles.own, GraphicOption::LabelStyle);
        layAll(styles.ticksDefaults, styles.defaults, GraphicOption::DefaultLabelStyle);
        pieces.push_back(std::move(piece));
    }
    return withoutArrowheads(CreateBox(GraphicsListType(context), pieces));
}

Box* PartOfLine(Box& content, int line, AxisPart part)
{
    Box* const lines = withoutWrappers(&content);
    const bool isList = lines->is(BoxTypeNumber::ListBox) || lines->is(BoxTypeNumber::List3DBox);
    if (!isList || lines->childCount() <= line)
        return nullptr;
    Box* const pieces = withoutWrappers(lines->child(line));
    if (pieces->childCount() != AxisPartCount)
        return nullptr;
    Box* const piece = withoutWrappers(pieces->child(int(part)));
    return piece->is(BoxTypeNumber::DummyPrimitiveBox) ? nullptr : piece;
}

bool AreOverlapping(Rect const& a, Rect const& b)
{
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

void AlignBaselines(Box& labels)
{
    double highest = 0;
    ForEachInset(labels, [&](InsetBox& label) { highest = std::max(highest, label.contentAscent()); });
    ForEachInset(labels, [&](InsetBox& label) { label.moveBy({0, label.contentAscent() - highest}); });
}

void ThinOut(Box& labels, int axis)
{
    constexpr FixCoord between = 3 * FixCoordsPerPoint;
    std::vector<InsetBox*> shown;
    ForEachInset(labels, [&](InsetBox& label) {
        if (!label.isHidden())
            shown.push_back(&label);
    });
    const auto areApart = [axis](InsetBox const& one, InsetBox const& next) {
        const Rect a = one.boundingRect(), b = next.boundingRect();
        return axis == 0 ? a.right + between <= b.left || b.right + between <= a.left
                         : a.bottom <= b.top || b.bottom <= a.top;
    };
    std::vector<double> places;
    for (InsetBox const* const label : shown) {
        const std::optional<GraphicCoordinate> place = label->places().front()->firstPoint();
        places.push_back(place ? place->plain[axis] : 0);
    }
    double step = std::numeric_limits<double>::infinity();
    for (std::size_t i = 1; i < places.size(); ++i)
        step = std::min(step, std::abs(places[i] - places[i - 1]));
    // Whether they have room; the others are hidden.
    const auto fitWith = [&](double multiple) {
        InsetBox const* last = nullptr;
        for (std::size_t i = 0; i < shown.size(); ++i) {
            const bool isKept = multiple == 1 || std::fmod(std::round(places[i] / step), multiple) == 0;
            shown[i]->setHidden(!isKept);
            if (isKept && last && !areApart(*last, *shown[i]))
                return false;
            last = isKept ? shown[i] : last;
        }
        if (!last && !shown.empty())
            shown.front()->setHidden(false);
        return true;
    };
    if (fitWith(1))
        return;
    for (double power = std::pow(10, std::floor(std::log10(step))); std::isfinite(power); power *= 10)
        for (const double factor : {1, 2, 4, 5}) {
            const double multiple = factor * power / step, whole = std::round(multiple);
            if (whole > 1 && std::abs(multiple - whole) < 1e-6 * whole && fitWith(whole))
                return;
        }
}
