#include "Notebook/Input/SpeakCell.h"

#include "Boxes/EvaluationServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/WriteCell.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Sound/Speech.h"

void SpeakCell(Cell& cell)
{
    if (!cell.isOn(StyleOption::SpeechNavigation) || !cell.isOn(StyleOption::SpeechNavigationOptionsMotion))
        return;
    const ExprRef written = ParseStringToExpr(WriteCellText(cell));
    if (written->length() < 1)
        return;
    SpeechEngine::shared().stop();
    const EvaluationContext context(cell);
    GetEvaluationServices().runAction(context, MakeFunctionExpr("Speak", ExprRef(written->part(1))).get(),
                                      CodeAuthor::Document, {.evaluator = "Automatic"});
}
