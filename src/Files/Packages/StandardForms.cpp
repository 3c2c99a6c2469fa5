#include "Files/Packages/StandardForms.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"

#include <utility>
#include <vector>

static bool isTraditional(Cell& cell)
{
    if (cell.type != CellType::Typeset || !cell.content)
        return false;
    const CellScope scope(cell);
    return scope.native() && scope.native()->formatName() == std::string_view("TraditionalForm") &&
           cell.isOn(StyleOption::InitializationCell) && cell.isOn(StyleOption::Evaluatable);
}

std::optional<std::u16string> TextInForm(Cell const& cell, std::string_view form, TextUse use)
{
    const LiveOwner<Notebook> room = LiveOwner<Notebook>::make();
    room->origin = cell.notebook().origin;
    Cell& copy = room->cells.insertBehind(DuplicateUnchanged(cell, *room));
    return GetEvaluationServices().awaitConversion(copy, form) ? std::optional(TextOfCell(copy, use))
                                                               : std::nullopt;
}

StandardForms CodeInStandardForm(LiveRef<Notebook> notebook)
{
    StandardForms forms;
    std::vector<LiveRef<Cell>> traditional;
    for (Cell& cell : notebook->cells)
        if (isTraditional(cell))
            traditional.emplace_back(cell);
    if (traditional.empty())
        return forms;
    forms.isAgreed = AskYesOrNo({.parent = notebook->window()}, TextResource::traditionalFormInPackageText,
                                TextResource::traditionalFormInPackageSubText) == AlertButton::YesByDefault;
    for (LiveRef<Cell> const& cell : traditional) {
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
