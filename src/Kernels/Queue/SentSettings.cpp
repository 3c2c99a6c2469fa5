#include "Kernels/Queue/SentSettings.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/PageWidths.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Kernel.h"
#include "Kernels/Queue/CellContexts.h"
#include "Kernels/Queue/EvaluationQueue.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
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
    sCellStyle* output; // the notebook's style "Output"
    sCellStyle* style;  // of the cell, else of the notebook
    Debugger& debugger;
};

constexpr int NarrowestPage = 30;
// Characters of output are about so wide, in their font's size.
constexpr double CharacterWidth = 0.6;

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
    constexpr CellStyleCommand option = CellStyleCommand::PrivateEvaluationOptionsOutputFormPageWidth;
    if (!asked.task.place.cell)
        return nullptr;
    const int wanted = GetCellStyleInt(asked.notebook.resolvedStyle(), option);
    if (wanted == int(PageWidthKeyword::Infinity))
        return infinity();
    const FixCoord width = wanted > 0 ? wanted : CellOutputFormPageWidth(*asked.task.place.cell);
    const double character = CharacterWidth * asked.output->font->size;
    return MakeIntegerExpr(std::max(int(width / character), NarrowestPage));
}

ExprRef resultForm(Asked const& asked)
{
    const bool isInPlace = asked.task.kind == TaskKind::Selection && asked.task.place.cell;
    if (!isInPlace)
        return MakeSymbolExpr(GetStyleDefaultFormatType(asked.output, false).name);
    const CellScope scope(*asked.task.place.cell);
    return MakeSymbolExpr(scope.shown().formatName());
}

template <CellStyleCommand option>
ExprRef switchOfCell(Asked const& asked)
{
    return trueOrFalse(GetCellStyleBool(asked.style, option));
}

template <CellStyleCommand option>
ExprRef globalSwitch(Asked const&)
{
    return trueOrFalse(GetCellStyleBool(GetGlobalCellStyle(), option));
}

ExprRef language(Asked const&)
{
    return MakeStringExpr(InterfaceLanguage());
}

ExprRef notebookFile(Asked const& asked)
{
    return asked.notebook.filePath.empty()
               ? MakeSymbolExpr("None")
               : MakeStringExprFromUnicode(NString(FromUTF8(asked.notebook.filePath)));
}

ExprRef outputSizeLimit(Asked const& asked)
{
    const int limit = GetCellStyleInt(asked.style, CellStyleCommand::OutputSizeLimit);
    return limit == 0 ? infinity() : MakeIntegerExpr(limit);
}

ExprRef boxForms(Asked const&)
{
    return CellStyleOptionValue(GetGlobalCellStyle(), NMenuCommand::BoxFormFormatTypes)->written();
}

// These two are whole commands, sent when they are another one than before. A new kernel does neither.
ExprRef debugging(Asked const& asked)
{
    const bool isOn = IsDebuggerEnabled();
    if (std::exchange(asked.debugger.isOn, isOn) == isOn)
        return nullptr;
    return MakeFunctionExpr(isOn ? "Debugger`DebugOn" : "Debugger`DebugOff");
}

ExprRef tracing(Asked const& asked)
{
    const bool isOn =
        GetCellStyleBool(GetGlobalCellStyle(), CellStyleCommand::DebuggerSettingsTracingEnabled);
    if (std::exchange(asked.debugger.isTracing, isOn) == isOn)
        return nullptr;
    return MakeFunctionExpr("Runtime`SetExecutionState",
                            MakeRuleExpr(MakeStringExpr("DebuggerTrace"), trueOrFalse(isOn)));
}

// In the order in which kernels hear of them. A value of null is not for this task.
constexpr struct
{
    char const* command;
    ExprRef (*value)(Asked const&);
} Settings[] = {
    {"FE`WW", pageWidth},
    {"FE`SetResultForm", resultForm},
    {"FE`SetLegacyGraphicsCompatibility", switchOfCell<CellStyleCommand::LegacyGraphicsCompatibility>},
    {"FE`SetLanguage", language},
    {"FE`SetEvaluationNotebookFileName", notebookFile},
    {"FE`SetOutputSizeLimit", outputSizeLimit},
    {"FE`SetUseTextFormattingWhenConvertingInput",
     globalSwitch<CellStyleCommand::PreferencesSettingsUseTextFormattingWhenConvertingInput>},
    {"FE`SetUseTextFormattingWhenConvertingOutput",
     globalSwitch<CellStyleCommand::PreferencesSettingsUseTextFormattingWhenConvertingOutput>},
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

}

bool QueueChangedSettings(Kernel& kernel, KernelTask& task)
{
    Notebook& notebook = task.place.notebook ? *task.place.notebook : kernel.notebook();
    if (!kernel.config.usesPackets)
        return false;
    std::vector<ExprRef> commands;
    if (ExprRef context = SwitchCellContext(kernel, task.place))
        commands.push_back(std::move(context));
    sCellStyle* const output =
        GetNamedCellStyle({.notebook = &notebook, .name = InternCString("Output"), .inherit = true});
    sCellStyle* const style = task.place.cell ? task.place.cell->effectiveStyle : notebook.resolvedStyle();
    const Asked asked = {task, notebook, output, style, kernel.debugger};
    for (std::size_t i = 0; i < std::size(Settings); ++i) {
        ExprRef wanted = Settings[i].value(asked);
        ExprRef& sent = kernel.sent.values[i];
        if (!wanted || isSame(sent, wanted))
            continue;
        sent = wanted;
        commands.push_back(Settings[i].command ? MakeFunctionExpr(Settings[i].command, std::move(wanted))
                                               : std::move(wanted));
    }
    if (ExprRef news = BreakpointNews(kernel))
        commands.push_back(std::move(news));
    for (std::size_t i = commands.size(); i-- > 0;)
        QueueCommand(kernel, std::move(commands[i]), true);
    return !commands.empty();
}
