#include "Graphics2D/LocatorBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Coordinates/GraphCoordArray.h"
#include "Graphics/GraphEditRootBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>

namespace {

bool isUsualSign(ExprRef const& appearance)
{
    return !appearance || appearance == Symbol::Automatic || appearance == Symbol::None;
}

ExprRef usualSign(bool isEnabled)
{
    EvaluationContext plain;
    OptionEvaluation settings;
    settings.kernelAllowed = false;
    const ExprRef resource =
        MakeFunctionExpr("FEPrivate`FrontEndResource", MakeStringExpr("FEExpressions"),
                         MakeStringExpr(isEnabled ? "LocatorDefaultThumb" : "LocatorDefaultThumbDisabled"));
    return EvaluateFullFormForOption(plain, resource.get(), settings);
}

// In points, by a name that the option knows.
std::optional<double> namedLength(NMenuCommand option, double value)
{
    constexpr struct
    {
        char const* name;
        double length;
    } sizes[] = {{"Tiny", 7}, {"Small", 11}, {"Medium", 17}, {"Large", 27}};
    for (auto const& [name, length] : sizes) {
        int code = 0;
        if (CommandValueFromKeyword(option, name, code) && value == code)
            return length;
    }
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
    BoxMetaclassRef options = arguments.readOptions();
    BoxSlot sign = CreateBoxAround(BoxTypeNumber::InsetBox, BoxSlot());
    BoxSlot box = CreateBox(arguments.type().number, {&sign, 1}, std::move(options));
    auto& locator = static_cast<LocatorBox&>(*box);
    locator.appearance = std::move(appearance);
    locator.further = std::move(further);
    locator.setPlaces({&position, 1});
    locator.makeSign(true);
    locator.recomputeFlags();
    return box;
}

void LocatorBox::makeSign(bool isEnabled)
{
    showsEnabled = isEnabled;
    const ExprRef shown = isUsualSign(appearance) ? usualSign(isEnabled) : appearance;
    BoxSlot content = shown ? BoxFromBoxExpr(shown.get()) : nullptr;
    if (!content)
        return;
    sign().setChild(0, std::move(content));
    if (const std::optional<FloatPoint> size = sizeOfSign()) {
        const ExprRef places[] = {ExprRef(sign().places().front()->written()),
                                  MakeFunctionExpr("Offset", MakeListExpr({size->x, size->y}))};
        sign().setPlaces(places);
    }
    sign().set(BoxMark::NeedsFormat);
    set(BoxMark::NeedsFormat);
}

// A sign of one's own that is given none has its natural size.
std::optional<FloatPoint> LocatorBox::sizeOfSign() const
{
    const int appearanceSize =
        metaclass()->option(NMenuCommand::LocatorBoxOptionsAppearance)->appearanceValue().size;
    if (const std::optional<double> named = namedLength(NMenuCommand::mcAppearanceSizeDummy, appearanceSize))
        return FloatPoint{*named, *named};
    double const* const sizes = metaclass()->option(NMenuCommand::LocatorBoxOptionsImageSize)->doubleValues();
    const auto lengthOf = [](double value) {
        const std::optional<double> named = namedLength(NMenuCommand::LocatorBoxOptionsImageSize, value);
        return named || !(value > 0) ? named : std::optional(value);
    };
    const std::optional<double> width = lengthOf(sizes[1]), height = lengthOf(sizes[3]);
    if (!width && !height && !isUsualSign(appearance))
        return std::nullopt;
    constexpr double usual = 17;
    return FloatPoint{width.value_or(usual), height.value_or(width.value_or(usual))};
}

std::vector<GraphCoordArray const*> LocatorBox::places() const
{
    return {sign().places().front()};
}

void LocatorBox::setPlaces(std::span<ExprRef const> places)
{
    sign().setPlaces(places);
    sign().set(BoxMark::NeedsFormat);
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
    const int own = metaclass()->option(NMenuCommand::LocatorBoxOptionsEnabled)->intValue();
    if (own == OptionCode::AutomaticState || own == OptionCode::Inherited)
        return !cstyle || GetCellStyleBool(cstyle, CellStyleCommand::Enabled);
    return own == OptionCode::True;
}

void LocatorBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    if (cstyle && isUsualSign(appearance) && isEnabled() != showsEnabled)
        makeSign(isEnabled());
    ChildedPrimitiveBox::format(slot, style, offset, info);
}

bool LocatorBox::drawFunc(int x, int y, int position, DrawData& data)
{
    return appearance == Symbol::None ? false : ChildedPrimitiveBox::drawFunc(x, y, position, data);
}

std::optional<NRect> LocatorBox::region() const
{
    ExprObject const* const choice =
        metaclass()->option(NMenuCommand::LocatorBoxOptionsLocatorRegion)->value();
    Box* const graphic = BoxFindEnclosingGraphic(const_cast<LocatorBox*>(this));
    if (!graphic || choice == BuiltinSymbol(Symbol::None))
        return std::nullopt;
    DrawingWorld world;
    const NPoint origin = BoxComputeRootOffset(graphic, world);
    auto const& root = static_cast<GraphEditRootBox&>(*graphic);
    const bool isFull = choice && choice->isSymbol() && choice->text() == std::string_view("Full");
    NRect area = isFull ? root.boundingRect() : root.imageRect();
    OffsetNRect(area, origin.x, origin.y);
    return world.keepsPlaces() ? area : world.RectToScreen(area);
}
