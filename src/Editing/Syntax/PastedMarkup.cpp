// Formulas of other programs, which the kernel turns into boxes.
#include "Boxes/BoxExpressions.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/GlobalStyles.h"

namespace {

// What the kernel says meanwhile of the text does not go into the notebook.
class QuietKernel
{
public:
    QuietKernel()
        : usual(CellStyleOptionValue(GetGlobalCellStyle(), NMenuCommand::MessageOptionsKernelMessageAction)),
          isOwn(CellStyleSetsOption(GetGlobalCellStyle(), option))
    {
        const ExprRef quietly = MakeListExpr(MakeStringExpr("Beep"), MakeStringExpr("PrintToConsole"));
        ApplyGlobalOptionChanges(SetCellStyleExpr(GetGlobalCellStyle(), option, quietly.get()));
    }
    ~QuietKernel()
    {
        // Other options may have changed since.
        sCellStyle* const restored = SetCellStyleOptionValue(GetGlobalCellStyle(), option, usual.get());
        ApplyGlobalOptionChanges(isOwn ? restored : SetCellStyleFlag(restored, option, false));
    }
    QuietKernel(QuietKernel const&) = delete;
    QuietKernel& operator=(QuietKernel const&) = delete;

private:
    static constexpr CellStyleCommand option = CellStyleCommand::MessageOptionsKernelMessageAction;

    OptionValueRef const usual;
    bool const isOwn;
};

BoxSlot convert(char const* function, std::u16string_view text)
{
    EvaluationContext context(nullptr, CurrentNotebookEnv);
    if (!context.kernel()) {
        ReportError(TextResource::noKernelForConversion);
        return nullptr;
    }
    const QuietKernel quiet;
    const ExprRef call = MakeFunctionExpr(function, MakeStringExprFromUnicode(text));
    const ExprRef boxes = EvaluateFullFormForOption(context, call.get(), {.frontEndFirst = false});
    const bool isMade = boxes && boxes != call && !boxes->isSymbol();
    return isMade ? BoxFromBoxExpr(boxes.get()) : nullptr;
}

}

BoxSlot PasteMathML(std::u16string_view text)
{
    return convert("FrontEnd`ProcessPastedMathMLIntoBoxes", text);
}

BoxSlot PasteTeX(std::u16string_view text)
{
    return convert("Convert`TeX`TeXToBoxes", text);
}
