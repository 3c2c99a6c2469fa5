// Formulas of other programs, which the kernel turns into boxes, and boxes for other programs.
#include "Boxes/BoxExpressions.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/HarmlessContent.h"
#include "Editing/Syntax/FormulaMarkup.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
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
        : usual(
              CellStyleOptionValue(GetGlobalCellStyle(), CommandOrOption::MessageOptionsKernelMessageAction)),
          isOwn(CellStyleSetsOption(GetGlobalCellStyle(), option))
    {
        const ExprRef quietly = MakeListExpr(MakeStringExpr("Beep"), MakeStringExpr("PrintToConsole"));
        ApplyGlobalOptionChanges(SetCellStyleExpr(GetGlobalCellStyle(), option, quietly.get()));
    }
    ~QuietKernel()
    {
        // Other options may have changed since.
        CellStyle* const restored = SetCellStyleOptionValue(GetGlobalCellStyle(), option, usual.get());
        ApplyGlobalOptionChanges(isOwn ? restored : MarkCellStyleOption(restored, option, false));
    }
    QuietKernel(QuietKernel const&) = delete;
    QuietKernel& operator=(QuietKernel const&) = delete;

private:
    static constexpr StyleOption option = StyleOption::MessageOptionsKernelMessageAction;

    OptionValueRef const usual;
    bool const isOwn;
};

// What the program's own function makes of the text or the boxes, whoever wrote them. Null without a kernel,
// or when it leaves the call as it stands.
ExprRef askKernel(ExprRef const& call, ExprObject const& content)
{
    EvaluationServices const& kernels = GetEvaluationServices();
    EvaluationContext context(Place::current());
    if (kernels.kernelNumberAt(context) == 0) // nobody has evaluated anything yet
        kernels.evaluateAndWait(context, BuiltinSymbol(Symbol::Null), CodeAuthor::Program);
    if (kernels.kernelNumberAt(context) == 0) {
        ReportError(TextResource::noKernelForConversion);
        return nullptr;
    }
    const QuietKernel quiet;
    ExprRef answer =
        EvaluateForOption(context, call.get(), {.frontEndFirst = false, .trusted = IsHarmless(content)});
    return answer && answer != call && !answer->isSymbol() ? answer : nullptr;
}

BoxSlot convert(char const* function, std::u16string_view text)
{
    const ExprRef content = MakeStringExprFromUnicode(text);
    ExprRef boxes = askKernel(MakeFunctionExpr(function, content), *content);
    // Words of markup may spell some that act, or hide what they hold.
    if (boxes && !IsPlainToSee(*boxes))
        boxes = nullptr;
    const bool hasKernel = GetEvaluationServices().kernelNumberAt(EvaluationContext(Place::current())) != 0;
    if (!boxes && hasKernel)
        ReportError(TextResource::linearSyntaxError, ToUTF8(text));
    return boxes ? BoxFromExpression(boxes.get()) : nullptr;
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

std::u16string MathMLOfBoxes(ExprObject const* boxes)
{
    const ExprRef processed = MakeFunctionExpr("System`FEDump`processBoxesForCopyAs", ExprRef(boxes));
    const ExprRef markup = askKernel(
        MakeFunctionExpr("System`FEDump`transformProcessedBoxesToWindowsMathML", processed), *boxes);
    return markup && markup->isString() ? std::u16string(ExprToUnicode(markup.get()).view())
                                        : std::u16string();
}
