#include "Options/KnownKernels.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/System/AlgebraProgram.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/Styles/OptionRules.h"

namespace {

constexpr char MaximaKernel[] = R"("Maxima" -> {"Executable" -> "QuorKernel",
    "SYOpenArguments" -> "-linkmode launch -linkname '\"`executable`\" -maxima'",
    "NotebookOptions" -> {TraditionalFunctionNotation -> True,
                          CommonDefaultFormatTypes -> {"Input" -> TextForm}}})";

ExprRef settingIn(ExprObject const* settings, char const* name)
{
    const int place = settings->isList() ? PlaceOfRule(settings, name) : 0;
    return place ? ExprRef(settings->part(place, 2)) : nullptr;
}

}

ExprRef KnownKernels()
{
    const ExprRef added =
        CellStyleOptionValue(GetGlobalCellStyle(), CommandOrOption::EvaluatorNames)->written();
    if (!added->isList() || settingIn(added.get(), "Maxima") || !IsAlgebraInstalled())
        return added;
    return ExprAppend(added, ParseStringToExpr(MaximaKernel));
}

ExprRef SettingsOfKernel(char const* name)
{
    const ExprRef kernels = KnownKernels();
    return name ? settingIn(kernels.get(), name) : nullptr;
}

ExprRef NotebookOptionsOfKernel(char const* name)
{
    const ExprRef settings = SettingsOfKernel(name);
    const ExprRef options = settings ? settingIn(settings.get(), "NotebookOptions") : nullptr;
    return options && options->isList() ? options : nullptr;
}
