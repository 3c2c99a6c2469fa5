#include "Kernels/Dynamic/ControllerSteering.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Typeset/AdjustGraphic.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Time1900.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Graphics3D/ViewOptions.h"
#include "Kernels/Dynamic/AutoUpdates.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"

namespace {

// Null when it has gone, or is a box of another kind now.
Graphics3DBox* graphicOf(int object)
{
    NumberedObject const* const found = FindNumberedObject(object);
    return found && found->cell() && found->box && found->box->is(BoxTypeNumber::Graphics3DBox)
               ? static_cast<Graphics3DBox*>(found->box)
               : nullptr;
}

// {the options, the state of all controllers}; null when there are none. The graphic hears of them again.
ExprRef questionFor(Graphics3DBox& graphic, Cell& cell)
{
    const CellScope scope(cell);
    const ExprRef controllers = graphic.watchControllers(cell);
    if (!controllers || !controllers->isList() || controllers->length() == 0)
        return nullptr;
    return MakeFunctionExpr(MakeSymbolExpr("FrontEnd`Execute3DControllerNavigationFunction"),
                            OptionsInNumbers(graphic), controllers);
}

}

void SteerByControllers(NumberedObject const& object)
{
    const int number = object.number;
    Graphics3DBox* const asked = graphicOf(number);
    if (!asked)
        return;
    const LiveRef<Cell> cell(*object.cell());
    const ExprRef question = questionFor(*asked, *cell);
    Notebook const* const inFront = WindowNotebook(GetFrontDocumentWindow());
    if (!question || (inFront && inFront != object.notebook()))
        return;
    const EvaluationContext context(*cell);
    const ExprRef answer =
        GetEvaluationServices().evaluateAndWait(context, question.get(), CodeAuthor::Document);
    // {whether to ask again soon, rules for options}
    Graphics3DBox* const graphic = cell ? graphicOf(number) : nullptr;
    if (!graphic || !answer || !answer->isListOf(2))
        return;
    constexpr double pause = 0.05;
    if (answer->part(1) == BuiltinSymbol(Symbol::True))
        AddTimedAutoUpdate({number, Graphics3DBox::SteeredByControllers}, GetSteadyTime1900() + pause);
    const std::vector<OptionRule> options = OptionsFromRules(*graphic, answer->part(2));
    const BoxPlace place(*graphic);
    if (!options.empty())
        AdjustCell(cell, RecordAdjustment(cell, place), [&](CellContent& content) {
            Box* const found = place.findIn(*content.boxTree());
            return found && ChangeGraphicOptions(static_cast<Graphics3DBox&>(*found), options);
        });
}
