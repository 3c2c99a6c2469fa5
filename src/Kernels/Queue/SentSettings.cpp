#include "Kernels/Queue/SentSettings.h"

#include "Boxes/EvaluationServices.h"
#include "Boxes/HarmlessContent.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/PageWidths.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Dynamic/Trust.h"
#include "Kernels/Kernel.h"
#include "Kernels/Queue/CellContexts.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/Values/OptionStyles.h"
#include "Resources/InterfaceLanguage.h"

#include <cstdlib>
#include <iterator>
#include <string_view>

namespace {

struct Asked
{
    KernelTask const& task;
    Notebook& notebook;
    CellStyle* output; // the notebook's style "Output", or its own where there is none
    CellStyle* style;  // of the cell, else of the notebook
    Kernel& kernel;

    // The answer takes the place of what is evaluated in the cell.
    bool isInPlace() const { return task.is<KernelTask::SelectedPart>() && task.place.cell; }
};

constexpr char const* SetOfGraphics = "FE`SetGraphicsFormatType";
constexpr int NarrowestPage = 30;
// Characters of output are about so wide, in their font's size.
constexpr double CharacterWidth = 0.6;

// A kernel evaluates what it is told: code of somebody else's document is none of its settings.
bool mayTell(Asked const& asked, ExprObject const* value)
{
    return IsHarmless(*value) || MayRunAt(asked.task.place, value);
}

ExprRef trueOrFalse(bool value)
{
    return MakeSymbolExpr(value ? "True" : "False");
}

ExprRef infinity()
{
    return MakeSymbolExpr("Infinity");
}

ExprRef pageWidth(Asked const& asked)
{
    constexpr StyleOption option = StyleOption::PrivateEvaluationOptionsOutputFormPageWidth;
    if (!asked.task.place.cell)
        return nullptr;
    const int wanted = GetCellStyleInt(asked.notebook.style(), option);
    if (wanted == PageWidth::Infinity)
        return infinity();
    const double character = CharacterWidth * asked.output->font->size;
    const int characters =
        wanted > 0 ? wanted : int(CellOutputFormPageWidth(*asked.task.place.cell) / character);
    return MakeIntegerExpr(std::max(characters, NarrowestPage));
}

ExprRef resultForm(Asked const& asked)
{
    if (!asked.kernel.knowsBoxes)
        return MakeSymbolExpr("OutputForm");
    ExprRef form = asked.isInPlace() ? MakeSymbolExpr(CellScope(*asked.task.place.cell).shown().formatName())
                                     : MakeSymbolExpr(GetStyleDefaultFormatType(asked.output, false).name);
    return mayTell(asked, form.get()) ? std::move(form) : ExprRef(Symbol::StandardForm);
}

ExprRef legacyGraphics(Asked const& asked)
{
    return asked.kernel.knowsBoxes
               ? trueOrFalse(GetCellStyleBool(asked.style, StyleOption::LegacyGraphicsCompatibility))
               : nullptr;
}

// As it is written, for the boxes that the kernel makes.
template <CommandOrOption option>
ExprRef optionOfOutput(Asked const& asked)
{
    ExprObject const* const written =
        CellStyleOptionValue(asked.isInPlace() ? asked.style : asked.output, option)->written();
    return mayTell(asked, written) ? written : CellStyleOptionValue(GetGlobalCellStyle(), option)->written();
}

template <StyleOption option>
ExprRef globalSwitch(Asked const&)
{
    return trueOrFalse(GetCellStyleBool(GetGlobalCellStyle(), option));
}

// That of its texts, so that messages between them are in it, too.
ExprRef language(Asked const& asked)
{
    return MakeStringExpr(GetTextLanguage(asked.notebook.style()).name);
}

ExprRef notebookFile(Asked const& asked)
{
    return asked.notebook.filePath.empty()
               ? MakeSymbolExpr("None")
               : MakeStringExprFromUnicode(String(FromUTF8(asked.notebook.filePath)));
}

ExprRef outputSizeLimit(Asked const& asked)
{
    const int limit = GetCellStyleInt(asked.style, StyleOption::OutputSizeLimit);
    return limit == 0 ? infinity() : MakeIntegerExpr(limit);
}

ExprRef boxForms(Asked const& asked)
{
    return asked.kernel.knowsBoxes
               ? ExprRef(CellStyleOptionValue(GetGlobalCellStyle(), CommandOrOption::BoxFormFormatTypes)
                             ->written())
               : nullptr;
}

// These two are whole commands, sent when they are another one than before. A new kernel does neither.
ExprRef debugging(Asked const& asked)
{
    const bool isOn = IsDebuggerEnabled();
    if (std::exchange(asked.kernel.debugger.isOn, isOn) == isOn)
        return nullptr;
    return MakeFunctionExpr(isOn ? "Debugger`DebugOn" : "Debugger`DebugOff");
}

ExprRef tracing(Asked const& asked)
{
    const bool isOn = GetCellStyleBool(GetGlobalCellStyle(), StyleOption::DebuggerSettingsTracingEnabled);
    if (std::exchange(asked.kernel.debugger.isTracing, isOn) == isOn)
        return nullptr;
    return MakeFunctionExpr("Runtime`SetExecutionState",
                            MakeRuleExpr(MakeStringExpr("DebuggerTrace"), trueOrFalse(isOn)));
}

// In the order in which kernels hear of them. A value of null is not for this task.
constexpr struct
{
    char const* command;
    ExprRef (*value)(Asked const&);
    char const* variable = nullptr; // that the command sets, when it has several
} Settings[] = {
    {"FE`WW", pageWidth},
    {"FE`SetResultForm", resultForm},
    {"FE`SetLegacyGraphicsCompatibility", legacyGraphics},
    {SetOfGraphics, optionOfOutput<CommandOrOption::GraphicsBoxOptionsFormatType>, "FE`graphicsFormatType"},
    {SetOfGraphics, optionOfOutput<CommandOrOption::Graphics3DBoxOptionsFormatType>,
     "FE`graphics3DFormatType"},
    {SetOfGraphics, optionOfOutput<CommandOrOption::InsetBoxOptionsFormatType>, "FE`textFormatType"},
    {SetOfGraphics, optionOfOutput<CommandOrOption::InsetBoxOptionsFormatType>, "FE`insetFormatType"},
    {SetOfGraphics, optionOfOutput<CommandOrOption::GraphicsBoxOptionsMethod>, "FE`graphicsMethod"},
    {SetOfGraphics, optionOfOutput<CommandOrOption::Graphics3DBoxOptionsMethod>, "FE`graphics3DMethod"},
    {"FE`SetLanguage", language},
    {"FE`SetEvaluationNotebookFileName", notebookFile},
    {"FE`SetOutputSizeLimit", outputSizeLimit},
    {"FE`SetUseTextFormattingWhenConvertingInput",
     globalSwitch<StyleOption::PreferencesSettingsUseTextFormattingWhenConvertingInput>},
    {"FE`SetUseTextFormattingWhenConvertingOutput",
     globalSwitch<StyleOption::PreferencesSettingsUseTextFormattingWhenConvertingOutput>},
    {"FE`SetBoxForms", boxForms},
    {nullptr, debugging},
    {nullptr, tracing},
};
static_assert(std::size(Settings) <= SentSettings::Count);

// A page that is one character wider is no news.
bool isSame(ExprRef const& sent, ExprRef const& wanted)
{
    const bool areNumbers = sent && sent->isMachineInteger() && wanted->isMachineInteger();
    return sent == wanted || (areNumbers && std::abs(sent->integerValue() - wanted->integerValue()) <= 1);
}

void queueProlog(Kernel& kernel, LivePlace const& place)
{
    ExprObject const* const prolog =
        place.cell ? GetCellStyleExpr(place.cell->style(), StyleOption::CellProlog) : nullptr;
    if (!prolog || prolog == BuiltinSymbol(Symbol::None) || !MayRunAt(place, prolog))
        return;
    auto task = std::make_unique<KernelTask>();
    task->place = place;
    task->content = ExprRef(prolog);
    task->isUsersAct = false;
    QueueTask(kernel, std::move(task), true);
}

}

void QueueChangedSettings(Kernel& kernel, KernelTask& task)
{
    Notebook& notebook = task.place.notebook ? *task.place.notebook : kernel.notebook();
    if (!kernel.config.usesPackets)
        return;
    std::vector<ExprRef> commands;
    if (ExprRef context = SwitchCellContext(kernel, CellContextName(task.place)))
        commands.push_back(std::move(context));
    CellStyle* output = GetNamedCellStyle({.place = notebook, .name = InternText("Output"), .inherit = true});
    if (!output)
        output = notebook.style();
    CellStyle* const style = task.place.cell ? task.place.cell->style() : notebook.style();
    const Asked asked = {task, notebook, output, style, kernel};
    for (std::size_t i = 0; i < std::size(Settings); ++i) {
        auto const& [command, value, variable] = Settings[i];
        ExprRef wanted = value(asked);
        ExprRef& sent = kernel.sent.values[i];
        if (!wanted || isSame(sent, wanted))
            continue;
        sent = wanted;
        if (variable)
            wanted = MakeFunctionExpr(command, MakeSymbolExpr(variable), std::move(wanted));
        else if (command)
            wanted = MakeFunctionExpr(command, std::move(wanted));
        commands.push_back(std::move(wanted));
    }
    if (ExprRef news = BreakpointNews(kernel))
        commands.push_back(std::move(news));
    queueProlog(kernel, task.place);
    for (std::size_t i = commands.size(); i-- > 0;)
        QueueCommand(kernel, std::move(commands[i]), true);
}
