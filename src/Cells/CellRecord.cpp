#include "Cells/CellRecord.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/InlineHost.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"

namespace {

int lastCellNumber = 0;

}

cellRecord::cellRecord(Notebook& notebook, char const* styleName, CellType type)
    : styleName(styleName), type(type), number(++lastCellNumber), ownNotebook(&notebook),
      own(CellStyleWithoutValues(GetBaseCellStyle())), resolved(own)
{}

cellRecord::~cellRecord() = default;

void cellRecord::letGo()
{
    GetEvaluationServices().dequeueCell(*this);
    content.reset();
    textForm.reset();
    attached.reset();
}

void cellRecord::markStylesInUse()
{
    for (sCellStyle const* const style : {own, resolved, formattedStyle})
        MarkCellStyleInUse(style);
    if (inlineHost)
        MarkCellStyleInUse(inlineHost->style);
    for (CellContent* const form : {content.get(), textForm.get()})
        if (form)
            form->markStylesInUse();
    if (attached)
        for (CellHandle const& label : attached->cells)
            if (label)
                label->markStylesInUse();
}

void MoveCellToNotebook(cellRecord& cell, Notebook& notebook)
{
    cell.ownNotebook = &notebook;
    cell.forgetStyle();
    if (cell.inlineHost)
        cell.inlineHost->notebook = notebook.number;
    for (CellContent* const form : {cell.content.get(), cell.textForm.get()})
        if (form)
            form->joinNotebook();
    if (cell.attached)
        for (CellHandle const& label : cell.attached->cells)
            if (label)
                MoveCellToNotebook(*label, notebook);
}
