#include "Graphics2D/LocatorBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/GraphicRoot.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

namespace {

bool isUsualMarker(ExprRef const& appearance)
{
    return !appearance || appearance == Symbol::Automatic || appearance == Symbol::None;
}

ExprRef usualMarker(bool isEnabled)
{
    EvaluationContext plain;
    OptionEvaluation settings;
    settings.kernelAllowed = false;
    const ExprRef resource =
        MakeFunctionExpr("FEPrivate`FrontEndResource", MakeStringExpr("FEExpressions"),
                         MakeStringExpr(isEnabled ? "LocatorDefaultThumb" : "LocatorDefaultThumbDisabled"));
    return EvaluateForOption(plain, resource.get(), settings);
}

// In points, by name; `Name` has the keywords of an option.
template <class Name>
std::optional<double> namedLength(double value)
{
    constexpr std::pair<Name, double> sizes[] = {
        {Name::Tiny, 7}, {Name::Small, 11}, {Name::Medium, 17}, {Name::Large, 27}};
    for (auto const& [name, length] : sizes)
        if (value == double(name))
            return length;
    return std::nullopt;
}

}

BoxSlot LocatorBox::read(BoxArguments& arguments)
{
    arguments.require(1);
    ExprRef position = arguments.readExpr();
    const auto readMore = [&] {
        return arguments.count() > 0 && !arguments.isAtRule() ? arguments.readExpr() : nullptr;
    };
    ExprRef appearance = readMore(), further = appearance ? readMore() : nullptr;
    arguments.requireOnlyRules();
    BoxOptionsRef options = arguments.readOptions();
    BoxSlot marker = CreateBoxAround(BoxTypeNumber::InsetBox, BoxSlot());
    BoxSlot box = CreateBox(arguments.type().number, {&marker, 1}, std::move(options));
    auto& locator = static_cast<LocatorBox&>(*box);
    locator.appearance = std::move(appearance);
    locator.further = std::move(further);
    locator.setPlaces({&position, 1});
    locator.makeMarker(true);
    locator.recomputeMarks();
    return box;
}

void LocatorBox::makeMarker(bool isEnabled)
{
    showsEnabled = isEnabled;
    const ExprRef shown = isUsualMarker(appearance) ? usualMarker(isEnabled) : appearance;
    BoxSlot content = shown ? BoxFromExpression(shown.get()) : nullptr;
    if (!content)
        return;
    marker().setChild(0, std::move(content));
    if (const std::optional<FloatPoint> size = sizeOfMarker()) {
        const ExprRef places[] = {ExprRef(marker().places().front()->written()),
                                  MakeFunctionExpr("Offset", MakeListExpr({size->x, size->y}))};
        marker().setPlaces(places);
    }
    marker().set(BoxMark::NeedsFormat);
    set(BoxMark::NeedsFormat);
}

// A marker of one's own that is given none has its natural size.
std::optional<FloatPoint> LocatorBox::sizeOfMarker() const
{
    const AppearanceSize appearanceSize =
        optionValues()->option(CommandOrOption::LocatorBoxOptionsAppearance)->appearanceValue().size;
    if (const std::optional<double> named = namedLength<AppearanceSize>(int(appearanceSize)))
        return FloatPoint{*named, *named};
    double const* const sizes =
        optionValues()->option(CommandOrOption::LocatorBoxOptionsImageSize)->doubleValues();
    const auto lengthOf = [](double value) {
        const std::optional<double> named = namedLength<ImageSizeName>(value);
        return named || !(value > 0) ? named : std::optional(value);
    };
    const std::optional<double> width = lengthOf(sizes[1]), height = lengthOf(sizes[3]);
    if (!width && !height && !isUsualMarker(appearance))
        return std::nullopt;
    constexpr double usual = 17;
    return FloatPoint{width.value_or(usual), height.value_or(width.value_or(usual))};
}

std::vector<CoordinateArray const*> LocatorBox::places() const
{
    return {marker().places().front()};
}

void LocatorBox::setPlaces(std::span<ExprRef const> places)
{
    marker().setPlaces(places);
    marker().set(BoxMark::NeedsFormat);
    set(BoxMark::NeedsFormat);
}

std::vector<ExprRef> LocatorBox::writtenArguments() const
{
    std::vector<ExprRef> arguments = {places().front()->written()};
    for (ExprRef const& each : {appearance, further})
        if (each)
            arguments.push_back(each);
    return arguments;
}

// Unless its option or the style says that controls do not react.
bool LocatorBox::isEnabled() const
{
    const auto own =
        optionValues()->option(CommandOrOption::LocatorBoxOptionsEnabled)->keywordValue<Decision>();
    if (own == Decision::Automatic || own == Decision::Inherited)
        return !resolvedStyle || GetCellStyleBool(resolvedStyle, StyleOption::Enabled);
    return own == Decision::True;
}

void LocatorBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    if (resolvedStyle && isUsualMarker(appearance) && isEnabled() != showsEnabled)
        makeMarker(isEnabled());
    ElementWithContent::format(slot, style, offset, info);
}

bool LocatorBox::draw(int x, int y, int position, DrawingWalk& data)
{
    return appearance == Symbol::None ? false : ElementWithContent::draw(x, y, position, data);
}

std::optional<Rect> LocatorBox::region() const
{
    ExprObject const* const choice =
        optionValues()->option(CommandOrOption::LocatorBoxOptionsLocatorRegion)->value();
    Box* const graphic = FindEnclosingGraphic(const_cast<LocatorBox*>(this));
    if (!graphic || choice == BuiltinSymbol(Symbol::None))
        return std::nullopt;
    CoordinateFrames frames;
    const Point origin = BoxComputeRootOffset(graphic, frames);
    auto const& root = static_cast<GraphicRoot&>(*graphic);
    const bool isFull = choice && choice->isSymbol() && choice->text() == std::string_view("Full");
    Rect area = isFull ? root.boundingRect() : root.imageRect();
    OffsetRect(area, origin.x, origin.y);
    return frames.keepsPlaces() ? area : frames.rectToDrawing(area);
}
