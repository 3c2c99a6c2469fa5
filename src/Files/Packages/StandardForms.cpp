#include "Files/Packages/StandardForms.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacAlert.h"

#include <utility>
#include <vector>

static bool isTraditional(cellRecord& cell)
{
    if (cell.type != CellType::Typeset || !cell.content)
        return false;
    const CellScope scope(cell);
    return scope.native() && scope.native()->formatName() == std::string_view("TraditionalForm") &&
           cell.isOn(CellStyleCommand::InitializationCell) && cell.isOn(CellStyleCommand::Evaluatable);
}

std::optional<std::u16string> TextInForm(cellRecord const& cell, std::string_view form, TextUse use)
{
    const LiveOwner<Notebook> room = LiveOwner<Notebook>::make();
    room->origin = cell.notebook().origin;
    cellRecord& copy = room->cells.insertBehind(DuplicateUnchanged(cell, *room));
    return GetEvaluationServices().awaitConversion(copy, form) ? std::optional(TextOfCell(copy, use))
                                                               : std::nullopt;
}

StandardForms CodeInStandardForm(LiveRef<Notebook> notebook)
{
    StandardForms forms;
    std::vector<LiveRef<cellRecord>> traditional;
    for (cellRecord& cell : notebook->cells)
        if (isTraditional(cell))
            traditional.emplace_back(cell);
    if (traditional.empty())
        return forms;
    forms.isAgreed = zAlert({.parent = notebook->window()}, TextResource::traditionalFormInPackageText,
                            TextResource::traditionalFormInPackageSubText) == NoteDialogButton::YesByDefault;
    for (LiveRef<cellRecord> const& cell : traditional) {
        if (!forms.isAgreed || !cell)
            break;
        const int number = cell->number;
        std::optional<std::u16string> code = TextInForm(*cell, "StandardForm", TextUse::Package);
        if (!code)
            break;
        forms.codes.emplace(number, std::move(*code));
    }
    return forms;
}
