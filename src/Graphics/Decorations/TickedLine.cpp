#include "Graphics/Decorations/TickedLine.h"

#include "Controls/TickSpacing.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Options/NoteFont.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

namespace {

// In points.
constexpr double majorLength = 4, minorLength = 2.4, labelDistance = 3;

// As it can be typed: 1.5*^-7.
std::string numberText(double value)
{
    char digits[32];
    const bool isWhole = std::abs(value) < 1e15 && value == std::floor(value);
    std::snprintf(digits, sizeof digits, isWhole ? "%.0f" : "%.6g", value);
    std::string text = digits;
    if (const std::size_t at = text.find('e'); at != text.npos)
        text = text.substr(0, at) + "*^" + std::to_string(std::stoi(text.substr(at + 1)));
    return text;
}

// Labels of one line have as many decimals as any of them needs.
std::vector<std::string> labelTexts(std::span<double const> values)
{
    std::vector<std::string> texts;
    std::size_t most = 0;
    const auto decimals = [](std::string const& text) {
        const std::size_t point = text.find('.');
        return point == text.npos ? 0 : text.size() - point - 1;
    };
    for (const double value : values) {
        texts.push_back(numberText(value + 0.0)); // no zero has a sign
        if (texts.back().find('*') == std::string::npos)
            most = std::max(most, decimals(texts.back()));
    }
    for (std::string& text : texts) {
        if (most == 0 || text.find('*') != text.npos)
            continue;
        const std::size_t own = decimals(text);
        if (own == 0)
            text += '.';
        text.append(most - own, '0');
    }
    return texts;
}

ExprRef makeLine(ExprRef from, ExprRef to)
{
    return MakeFunctionExpr("LineBox", MakeListExpr(std::move(from), std::move(to)));
}

}

ExprRef TickedLine::point(double place) const
{
    return axis == 0 ? MakeListExpr({place, level}) : MakeListExpr({level, place});
}

ExprRef TickedLine::pointBeside(double place, double distance) const
{
    const double way = distance * inward;
    return MakeFunctionExpr("Offset", axis == 0 ? MakeListExpr({0., way}) : MakeListExpr({way, 0.}),
                            point(place));
}

ExprRef TickedLine::line() const
{
    return makeLine(point(interval().min), point(interval().max));
}

ExprRef TickedLine::textBeside(ExprRef text, double place, double distance, bool isTurned) const
{
    const double side = inward > 0 ? 1 : 0;
    const ExprRef position = pointBeside(place, -distance);
    if (isTurned)
        return MakeFunctionExpr("InsetBox", std::move(text), position,
                                MakeFunctionExpr("ImageScaled", MakeListExpr({0.5, 1 - side})),
                                MakeSymbolExpr("Automatic"), MakeListExpr({0, 1}));
    return MakeFunctionExpr(
        "InsetBox", std::move(text), position,
        MakeFunctionExpr("ImageScaled", axis == 0 ? MakeListExpr({0.5, side}) : MakeListExpr({side, 0.5})));
}

double TickedLine::labelRoom(std::span<ExprRef const> ticks, sNoteFont* font) const
{
    FixCoord room = 0;
    for (ExprRef const& piece : ticks) {
        if (!piece->isCallOf("InsetBox"))
            continue;
        if (axis == 0)
            room = GetNoteFontLineHeight(font);
        else if (piece->part(1)->isString())
            room = std::max(room, GetWidthOfString(font, piece->text(1)));
        else
            room = std::max(room, 2 * GetNoteFontLineHeight(font));
    }
    return room > 0 ? labelDistance + FixCoordToPoints(room) / GetNoteFontMagnificationRatio(font) : 0;
}

std::vector<ExprRef> TickedLine::ticks(ExprObject const* setting, bool withLabels,
                                       double const* crossing) const
{
    std::vector<ExprRef> pieces;
    if (setting->isList())
        for (int i = 1; i <= setting->length(); ++i)
            addTick(setting->part(i), withLabels, pieces);
    else if (setting != BuiltinSymbol(Symbol::None) && setting != BuiltinSymbol(Symbol::False))
        addAutomaticTicks(withLabels, crossing, pieces);
    return pieces;
}

void TickedLine::addAutomaticTicks(bool withLabels, double const* crossing,
                                   std::vector<ExprRef>& pieces) const
{
    const TickSpacing spacing = ComputeTickSpacing(interval().min, interval().max, MostMajorTicks);
    if (!(spacing.step > 0))
        return;
    const int steps = std::max(spacing.minorTicks, 1);
    const int last = std::min(MostMajorTicks * steps,
                              int(std::floor((interval().max - spacing.first) / spacing.step + 0.05)));
    std::vector<double> labelled;
    for (int i = 0; i <= last; ++i) {
        // Whole multiples of the step, so that 0 is 0.
        const double place = std::round(spacing.first / spacing.step + i) * spacing.step;
        const bool isMajor = i >= spacing.firstMajor && (i - spacing.firstMajor) % steps == 0;
        pieces.push_back(makeLine(point(place), pointBeside(place, isMajor ? majorLength : minorLength)));
        if (isMajor)
            labelled.push_back(place);
    }
    if (!withLabels)
        return;
    const std::vector<std::string> texts = labelTexts(labelled);
    for (std::size_t i = 0; i < labelled.size(); ++i)
        if (!crossing || std::abs(labelled[i] - *crossing) > spacing.step / 2)
            pieces.push_back(textBeside(MakeStringExpr(texts[i]), labelled[i], labelDistance));
}

// What is no tick is left out.
void TickedLine::addTick(ExprObject const* tick, bool withLabels, std::vector<ExprRef>& pieces) const
{
    const bool hasParts = tick->isList() && tick->length() >= 2 && tick->length() <= 4;
    ExprObject const* const value = hasParts ? tick->part(1) : tick;
    if (!value->isNumber())
        return;
    const double place = value->realValue();
    if (!(place >= interval().min && place <= interval().max))
        return;

    ExprRef mark = makeLine(point(place), pointBeside(place, majorLength));
    if (hasParts && tick->length() >= 3) {
        // Parts of the plot's width; a single one goes to both sides.
        ExprObject const* const length = tick->part(3);
        const bool isPair = length->isVector(2);
        if (isPair || length->isNumber()) {
            const double in = isPair ? length->partReal(1) : length->realValue() / 2;
            const double out = isPair ? length->partReal(2) : in;
            const auto end = [&](double part) {
                const double way = part * inward;
                return MakeFunctionExpr(
                    "Scaled", axis == 0 ? MakeListExpr({0., way}) : MakeListExpr({way, 0.}), point(place));
            };
            mark = in == 0 && out == 0 ? ExprRef() : makeLine(end(-out), end(in));
        }
    }
    if (mark && hasParts && tick->length() == 4)
        mark = MakeListExpr(ExprRef(tick->part(4)), std::move(mark));
    if (mark)
        pieces.push_back(std::move(mark));
    if (withLabels)
        pieces.push_back(textBeside(hasParts ? ExprRef(tick->part(2)) : MakeStringExpr(numberText(place)),
                                    place, labelDistance));
}
