#include "Graphics/Decorations/ResolvedOptions.h"

#include "Boxes/FormatPass.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Graphics2D/GraphicsBox.h"
#include "Options/EvaluationContext.h"

#include <algorithm>

bool IsAutomaticSetting(ExprObject const* setting)
{
    return setting == BuiltinSymbol(Symbol::Automatic) || setting == BuiltinSymbol(Symbol::True) ||
           setting == BuiltinSymbol(Symbol::All);
}

namespace {

bool isCache(ExprObject const* value)
{
    return value->isCallOf("FrontEndValueCache") && value->length() > 1;
}

// Kernels write exact numbers together with what they come to.
ExprRef withoutExactNumbers(ExprRef const& setting)
{
    if (setting->isPackedArray() || !setting->containsSymbolNamed("NCache"))
        return setting;
    return setting->isCallOf(Symbol::NCache, 2) ? ExprRef(setting->part(2))
                                                : ExprMapParts(setting.get(), [](ExprObject const* part) {
                                                      return withoutExactNumbers(part);
                                                  });
}

// For one axis or side: whether the program can read it itself.
bool isPlain(ExprObject const* setting)
{
    if (setting->isSymbol())
        return IsAutomaticSetting(setting) || setting == BuiltinSymbol(Symbol::None) ||
               setting == BuiltinSymbol(Symbol::False);
    if (!setting->isList())
        return false;
    for (int i = 1; i <= setting->length(); ++i) {
        ExprObject const* const element = setting->part(i);
        if (!element->isNumber() && !element->isList())
            return false;
    }
    return true;
}
bool arePlain(ExprObject const* settings)
{
    if (isPlain(settings))
        return true;
    for (int i = 1; settings->isList() && i <= settings->length(); ++i)
        if (!isPlain(settings->part(i)) && !arePlain(settings->part(i)))
            return false;
    return settings->isList();
}

ExprRef resolved(GraphicRoot const& graphic, GraphicOption which, char const* resolver,
                 std::initializer_list<int> axes, int dimension, FormatPass const& info)
{
    OptionValue const& option = graphic.option(which);
    const ExprRef setting = withoutExactNumbers(option.display());
    if (isCache(setting.get()))
        return setting->part(2);
    if (arePlain(setting.get()))
        return setting;
    std::vector<ExprRef> arguments = {setting, MakeIntegerExpr(dimension)};
    for (const int axis : axes) {
        PlotInterval const& range = graphic.plotRange()[std::size_t(axis)];
        arguments.push_back(MakeListExpr({range.min, range.max}));
    }
    const ExprRef call = MakeFunctionExpr(MakeSymbolExpr(resolver), std::span<ExprRef const>(arguments));
    auto& owner = const_cast<GraphicRoot&>(graphic);
    EvaluationContext context(info.place.at(owner));
    const ExprRef answer = EvaluateForOption(context, call.get());
    const bool isAnswer =
        answer && answer != call && (answer->isList() || isCache(answer.get()) || isPlain(answer.get()));
    if (!isAnswer)
        return Symbol::Automatic;
    if (!isCache(answer.get()))
        return answer;
    if (!option.written()->containsDynamic())
        owner.keepAnswer(which, answer);
    return answer->part(2);
}

}

ExprRef ResolvedTicks(GraphicRoot const& graphic, GraphicOption which, FormatPass const& info)
{
    if (which == GraphicOption::Ticks)
        return resolved(graphic, which, "FEPrivate`ResolveTicks", {0, 1, 2, 0},
                        graphic.is(BoxFlag::Graphics3DRoot) ? 3 : 2, info);
    return resolved(graphic, which, "FEPrivate`ResolveTicks", {0, 1, 0, 1}, 4, info);
}

ExprRef ResolvedGridLines(GraphicsBox const& graphic, FormatPass const& info)
{
    return resolved(graphic, GraphicOption(Graphic2DOption::GridLines), "FEPrivate`ResolveGridLines", {0, 1},
                    2, info);
}
