#include "Cells/Cell.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/InlinePlacement.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"

namespace {

int lastCellNumber = 0;

}

Cell::Cell(Notebook& notebook, char const* styleName, CellType type)
    : styleName(styleName), type(type), number(++lastCellNumber), ownNotebook(&notebook),
      own(CellStyleWithNothingSet(GetBaseCellStyle())), resolved(own)
{}

Cell::~Cell() = default;

void Cell::letGo()
{
    GetEvaluationServices().dequeueCell(*this);
    content.reset();
    textForm.reset();
    attached.reset();
}

void Cell::markStylesInUse()
{
    for (CellStyle const* const style : {own, resolved, formattedStyle})
        MarkCellStyleInUse(style);
    if (inlinePlacement)
        MarkCellStyleInUse(inlinePlacement->style);
    for (CellContent* const form : {content.get(), textForm.get()})
        if (form)
            form->markStylesInUse();
    if (attached)
        for (CellOwner const& label : attached->cells)
            if (label)
                label->markStylesInUse();
}

void MoveCellToNotebook(Cell& cell, Notebook& notebook)
{
    cell.ownNotebook = &notebook;
    cell.forgetStyle();
    if (cell.inlinePlacement)
        cell.inlinePlacement->notebook = notebook.number;
    for (CellContent* const form : {cell.content.get(), cell.textForm.get()})
        if (form)
            form->joinNotebook();
    if (cell.attached)
        for (CellOwner const& label : cell.attached->cells)
            if (label)
                MoveCellToNotebook(*label, notebook);
}
