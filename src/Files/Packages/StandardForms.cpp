#include "Files/Packages/StandardForms.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Platform/Dialogs/MacAlert.h"

#include <string_view>
#include <vector>

static bool isTraditional(cellRecord& cell)
{
    if (cell.type != CellType::Typeset || !cell.content)
        return false;
    const CellScope scope(cell);
    return scope.native() && scope.native()->formatName() == std::string_view("TraditionalForm");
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
    forms.isAgreed =
        zAlert(TextResource::traditionalFormInPackageText, TextResource::traditionalFormInPackageSubText);
    const LiveOwner<Notebook> room = LiveOwner<Notebook>::make();
    for (LiveRef<cellRecord> const& cell : traditional) {
        if (!forms.isAgreed || !cell)
            break;
        const int number = cell->number;
        cellRecord& copy = room->cells.insertBehind(DuplicateCell(*cell, *room));
        if (!GetEvaluationServices().awaitConversion(copy, "StandardForm"))
            break;
        forms.codes.emplace(number, TextOfCell(copy, TextUse::Package));
    }
    return forms;
}
