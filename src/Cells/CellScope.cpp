#include "Cells/CellScope.h"

#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/Styled/CellTextForm.h"
#include "Files/ReadCell.h"
#include "Notebook/Notebook.h"

CellScope::CellScope(Cell& cell) : cell(cell), place(cell)
{
    if (cell.content || cell.textForm)
        return;
    LoadStoredCell(cell);
    cell.forgetStyle(); // the form of the content has a style too
}

CellContent& CellScope::shown() const
{
    return cell.textForm ? *cell.textForm : *cell.content;
}

CellContent* CellScope::native() const
{
    if (!cell.content)
        ReadCellFromTextForm(cell);
    return cell.content.get();
}
