#include "Kernels/Output/OutputLabels.h"

#include "Boxes/EvaluationServices.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Kernel.h"
#include "Notebook/CellListEdit.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/Dates.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

// By the number of subsessions that are open.
constexpr TextResource Plain[] = {TextResource::cellLabelPlain0, TextResource::cellLabelPlain1,
                                  TextResource::cellLabelPlainN};
constexpr TextResource WithKernel[] = {TextResource::cellLabelNamed0, TextResource::cellLabelNamed1,
                                       TextResource::cellLabelNamedN};

// Each output has one, so the text stays in memory.
std::u16string filled(TextResource text, MessageArguments arguments)
{
    return std::u16string(
        String(FormatMessageText(GetTextResourceString(text, TextResourceForm::LinkText, true), arguments))
            .view());
}

bool wantsTimeStamp(KernelTask const* task)
{
    return task && task->place.notebook &&
           GetCellStyleKeywords<CompletionAction>(task->place.notebook->style(),
                                                  StyleOption::EvaluationCompletionAction)
               .has(CompletionAction::AddTimeStamp);
}

// Of an input, as "In[12]:=" says; 0 for any other cell.
long lineNumber(Cell const& cell)
{
    const std::size_t name = cell.label.find(u"In[");
    return name == cell.label.npos ? 0 : std::atol(ToUTF8(cell.label.substr(name + 3)).c_str());
}

}

std::u16string CellLabelOf(Kernel const& kernel, KernelTask const* task, std::string_view name)
{
    const std::size_t end = name.find_last_not_of(" \r\n\t");
    if (end == name.npos)
        return {};
    std::u16string label(String(name.substr(0, end + 1)).view());
    const std::size_t depth = std::size_t(std::clamp(kernel.dialogDepth, 0, 2));
    const MessageArgument plainArguments[] = {kernel.dialogDepth, kernel.dialogDepth};
    const std::string kernelName = String(kernel.name).toUTF8();
    const MessageArgument namedArguments[] = {kernelName, kernel.dialogDepth};
    label += kernel.config.appendsNameToLabels ? filled(WithKernel[depth], namedArguments)
                                               : filled(Plain[depth], plainArguments);
    if (wantsTimeStamp(task))
        label += u' ' + std::u16string(String(FormatToday(TextResource::messageTimeStampFormat)).view());
    if (task && task->place.cell && IsDebuggerEnabled())
        label += String(GetTextResourceString(TextResource::cellLabelDebuggerMark)).view();
    return label;
}

std::u16string InputLabelOf(Kernel const& kernel, KernelTask const* task)
{
    return task ? CellLabelOf(kernel, task, kernel.output.inputName) : std::u16string();
}

void LabelInputCell(Kernel& kernel, KernelTask const& task)
{
    KernelOutput& output = kernel.output;
    if (output.isInputNameUsed || !task.place.cell || !task.labelsCell || output.inputName.empty())
        return;
    output.isInputNameUsed = true;
    Cell& cell = *task.place.cell;
    CellListEdit(cell.notebook(), task.edits).setLabel(cell, CellLabelOf(kernel, &task, output.inputName));
}

bool FollowsFormerSession(Cell& input)
{
    char const* const evaluator = EvaluatorAt(input);
    const long line = lineNumber(input);
    for (Cell* cell = input.node().previous; line && cell; cell = cell->node().previous)
        if (lineNumber(*cell) > line && EvaluatorAt(*cell) == evaluator)
            return true;
    return false;
}
