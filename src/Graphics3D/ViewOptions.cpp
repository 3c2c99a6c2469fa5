#include "Graphics3D/ViewOptions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <numbers>

namespace {

ExprRef toList(Vector3 const& vector)
{
    return MakeListExpr({vector.x, vector.y, vector.z});
}

Matrix4 plotToBoxUnits(PlotBox const& box)
{
    Matrix4 matrix;
    for (int axis = 0; axis < 3; ++axis) {
        const double scale = box.ratios[axis] / (box.most[axis] - box.least[axis]);
        matrix[axis][std::size_t(axis)] = scale;
        matrix[axis][3] = -scale * (box.least[axis] + box.most[axis]) / 2;
    }
    return matrix;
}

}

std::vector<OptionRule> ViewInNumbers(Graphics3DBox const& graphic)
{
    using enum CommandOrOption;
    Camera const& camera = graphic.camera();
    PlotBox const& box = camera.plotBox();
    Vector3 vertical, center;
    std::vector<ExprRef> range;
    for (int axis = 0; axis < 3; ++axis) {
        vertical[axis] = camera.viewVertical()[axis] / box.ratios[axis];
        center[axis] = camera.viewCenter()[axis] / box.ratios[axis] + 0.5;
        range.push_back(MakeListExpr({box.least[axis], box.most[axis]}));
    }
    const FloatPoint inPicture = camera.imageCenter();
    const double unit = UnitsOfSight(box, camera.eye());
    std::vector<OptionRule> options = {
        {Graphics3DBoxOptionsViewVertical, false, toList(Normalized(vertical))},
        {Graphics3DBoxOptionsViewCenter, false,
         MakeListExpr(toList(center), MakeListExpr({1 - inPicture.x, 1 - inPicture.y}))},
        {Graphics3DBoxOptionsBoxRatios, false, toList(box.ratios)},
        {Graphics3DBoxOptionsPlotRange, false, MakeListExpr(std::span<ExprRef const>(range))},
        {Graphics3DBoxOptionsViewMatrix, false,
         MakeListExpr(Matrix4ToExpr(camera.viewMatrix() * plotToBoxUnits(box)),
                      Matrix4ToExpr(camera.projectionMatrix()))},
        {Graphics3DBoxOptionsViewAngle, false, MakeRealExpr(camera.viewAngle() * std::numbers::pi / 180)},
        {Graphics3DBoxOptionsViewRange, false,
         MakeListExpr({camera.viewRange()[0] / unit, camera.viewRange()[1] / unit})}};
    // An eye at infinity stays there.
    if (!camera.isEyeAtInfinity())
        options.push_back({Graphics3DBoxOptionsViewPoint, false, toList(camera.eye())});
    if (graphic.option(Graphic3DOption::ControllerPath).display() == BuiltinSymbol(Symbol::Automatic))
        options.push_back({Graphics3DBoxOptionsControllerPath, false,
                           MakeListExpr(MakeStringExpr("Gamepad"), MakeStringExpr("Joystick"),
                                        MakeStringExpr("Multi-Axis Controller"))});
    return options;
}

ExprRef OptionsInNumbers(Graphics3DBox const& graphic)
{
    BoxTypeOptions const& type = *graphic.optionValues()->shared();
    OptionRuleArray options;
    type.appendRules(graphic.optionValues(), type.groupCommand(), options, nullptr,
                     BoxTypeOptions::ValueForm::Resolved);
    const std::vector<OptionRule> view = ViewInNumbers(graphic);
    std::vector<ExprRef> rules;
    for (OptionRule const& option : options) {
        const auto seen = std::ranges::find(view, option.command, &OptionRule::command);
        rules.push_back(MakeRuleExpr(MakeSymbolExpr(CommandOwnName(option.command)),
                                     seen == view.end() ? option.value : seen->value));
    }
    return MakeListExpr(std::span<ExprRef const>(rules));
}

std::vector<OptionRule> OptionsFromRules(Graphics3DBox const& graphic, ExprObject const* rules)
{
    const CommandOrOption group = graphic.optionValues()->shared()->groupCommand();
    std::vector<OptionRule> options;
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (!rule->isRule() || !rule->part(1)->isSymbolOrString())
            continue;
        const CommandOrOption option = OptionNumberFromName(rule->part(1)->text(), group);
        if (option != CommandOrOption::None)
            options.push_back({option, false, rule->part(2)});
    }
    return options;
}
