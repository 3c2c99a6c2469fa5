#include "Kernels/Output/ResultCells.h"

#include "Cells/CellOperations.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Errors/MessageServices.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Kernels/Output/AddedBoxForms.h"
#include "Kernels/Output/InPlaceResults.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Output/OutputLabels.h"
#include "Kernels/Output/PrintedText.h"
#include "Kernels/Queue/OldOutput.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionReports.h"

#include <algorithm>
#include <cstdio>

namespace {

// Whoever evaluates an option or a box keeps the messages about it.
bool isCaptured(ExprObject const* message, OutputKind kind)
{
    const auto actions =
        MessageActionsOf(GetGlobalCellStyle(), StyleOption::MessageOptionsKernelMessageAction);
    if (!IsMessage(kind) || !IsInErrorScope() || (actions & MessageAction::Unsuppressible))
        return false;
    DispatchErrorMessage(MakeErrorMessage(message, 0));
    return true;
}

std::u16string takeLabel(PacketOrigin const& origin, OutputKind kind)
{
    Kernel& kernel = *origin.kernel;
    KernelTask const* const task = origin.task.get();
    return kind == OutputKind::Result ? CellLabelOf(kernel, task, std::exchange(kernel.output.outputName, {}))
                                      : InputLabelOf(kernel, task);
}

Cell* insert(PacketOrigin const& origin, OutputPlace const& place, CellOwner cell, OutputKind kind,
             std::u16string const& label)
{
    if (!cell)
        return nullptr;
    if (cell->label.empty())
        cell->label = label;
    KernelTask* const task = origin.task.get();
    Cell& inserted = InsertOutputCell(place, std::move(cell), task);
    if (task && kind == OutputKind::PrintTemporary)
        task->output.temporaryCells.emplace_back(inserted);
    return &inserted;
}

// In each of the places; the function makes the cell.
template <class Make>
Cell* show(PacketOrigin const& origin, OutputKind kind, Make make)
{
    const std::u16string label = takeLabel(origin, kind);
    LiveRef<Cell> first;
    for (OutputPlace const& place : PlacesForOutput(origin, kind)) {
        if (!origin.kernel)
            return nullptr;
        char const* const styleName = GeneratedCellStyle(place, kind);
        CellOwner made = make(place, styleName);
        // The input's own label is hidden in the styles of what is printed, and shows in others.
        const bool isLabelled = made && (kind == OutputKind::Result || made->styleName == styleName);
        Cell* const cell = insert(origin, place, std::move(made), kind, isLabelled ? label : u"");
        if (!first)
            first = cell;
    }
    return first.get();
}

// "%%ImageSize: 288 177"; null for a picture that does not say.
ExprRef sizeOfPicture(std::string const& postScript)
{
    constexpr std::string_view comment = "%%ImageSize";
    const std::size_t place = postScript.find(comment);
    double width = 0, height = 0;
    if (place == std::string::npos ||
        std::sscanf(postScript.c_str() + place + comment.size(), "%*[: ]%lf %lf", &width, &height) != 2)
        return nullptr;
    return MakeListExpr({width, height});
}

bool isInPlace(PacketOrigin const& origin, OutputKind kind)
{
    return kind == OutputKind::Result && origin.task && origin.task->is<KernelTask::SelectedPart>();
}

}

Cell* ShowExpression(PacketOrigin const& origin, ExprRef expression, OutputKind kind)
{
    if (isCaptured(expression.get(), kind))
        return nullptr;
    RememberBoxForm(expression.get());
    if (isInPlace(origin, kind)) {
        ReplaceEvaluatedSelection(*origin.task, expression.get());
        return nullptr;
    }
    return show(origin, kind, [&](OutputPlace const& place, char const* styleName) {
        return MakeOutputCell(place, expression.get(), styleName);
    });
}

Cell* ShowText(PacketOrigin const& origin, std::u16string_view text, OutputKind kind)
{
    const std::u16string trimmed = TrimmedKernelText(text);
    if (trimmed.empty() || isCaptured(MakeStringExprFromUnicode(trimmed).get(), kind))
        return nullptr;
    return show(origin, kind, [&](OutputPlace const& place, char const* styleName) {
        return MakeOutputTextCell(place, trimmed, styleName);
    });
}

Cell* ShowCell(PacketOrigin const& origin, Cell const& cell)
{
    return show(origin, OutputKind::Picture, [&](OutputPlace const& place, char const*) {
        CellOwner copy = DuplicateCell(cell, *place.notebook);
        // What a person brings in stays; this is made anew by the next evaluation.
        copy->setOwnStyle(MarkCellStyleOption(copy->ownStyle(), StyleOption::CellAutoOverwrite, false));
        return copy;
    });
}

void ShowHeldPicture(PacketOrigin const& origin)
{
    std::string postScript = std::exchange(origin.task->output.postScript, {});
    std::erase(postScript, '\0');
    std::ranges::replace(postScript, '\r', '\n');
    while (!postScript.empty() && postScript.back() <= ' ')
        postScript.pop_back();
    if (postScript.empty())
        return;
    ExprRef cell = MakeFunctionExpr(
        "Cell", MakeFunctionExpr("GraphicsData", MakeStringExpr("PostScript"), MakeStringExpr(postScript)));
    if (const ExprRef size = sizeOfPicture(postScript))
        cell = ExprAppend(cell, MakeRuleExpr(MakeSymbolExpr("ImageSize"), size));
    ShowExpression(origin, cell, OutputKind::Picture);
}

void ShowHeldResult(PacketOrigin const& origin)
{
    KernelOutput& output = origin.kernel->output;
    const std::optional<std::string> text = std::exchange(output.text, {});
    const std::optional<std::string> inputForm = std::exchange(output.inputForm, {});
    if (!text && !inputForm)
        return;
    if (!text || isInPlace(origin, OutputKind::Result)) {
        const ExprRef result = MakeStringExpr(text ? *text : *inputForm);
        if (isInPlace(origin, OutputKind::Result))
            ReplaceEvaluatedSelection(*origin.task, result.get());
        else
            ShowText(origin, String(*inputForm).view(), OutputKind::Result);
        return;
    }
    const auto charactersOf = [](std::string const& written) {
        return MakeStringExprFromUnicode(WithSpelledOperators(String(written).view()));
    };
    const ExprRef shown = charactersOf(*text);
    ShowExpression(origin,
                   inputForm ? MakeFunctionExpr("OutputFormData", charactersOf(*inputForm), shown)
                             : MakeFunctionExpr("OutputFormData", shown),
                   OutputKind::Result);
}

void RemoveTemporaryCell(LiveRef<Cell> const& cell)
{
    if (!cell || !cell->isLinked())
        return;
    if (Cell* const above = cell->node().previous)
        MoveSelectionFromOldOutput(*cell, *above);
    CellListEdit(cell->notebook(), CellListEdit::Undo::None).remove(*cell);
}
