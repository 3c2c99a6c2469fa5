#include "Notebook/Clipboard/SelectedText.h"

#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Editing/Undo.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/Notebook.h"
#include "Platform/Exchange/ExchangedData.h"

namespace {

bool hasSelected(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    return selection.content ? !selection.content->range().isCaret() : SelectionIsCellRange(notebook);
}

std::string selectedText(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.content)
        return ToUTF8(
            CellScope(*selection.anchorCell).shown().asText(TextUse::Reading, selection.content.get()));
    std::string text;
    for (Cell& cell : notebook.cells)
        if (cell.selectionLevel >= 0)
            text.append(text.empty() ? "" : "\n")
                .append(ToUTF8(CellScope(cell).shown().asText(TextUse::Reading)));
    return text;
}

LiveRef<Notebook> offering; // the text that was selected last

// The formula, or part of one, that was selected here as this text; false for what is no more than text.
bool copyFormula(std::string const& text, Clipboard& clipboard)
{
    const bool isOffered = offering && offering->selection.content && hasSelected(*offering);
    return isOffered && selectedText(*offering) == text && CopySelection(*offering, clipboard) &&
           HoldsFormula(*clipboard.cells().first());
}

}

void OfferSelectedText(Notebook& notebook)
{
    if (!hasSelected(notebook))
        return;
    offering = notebook;
    PutSelectedText([asked = LiveRef<Notebook>(notebook)]() -> std::optional<std::string> {
        return asked && hasSelected(*asked) ? std::optional(selectedText(*asked)) : std::nullopt;
    });
}

void PasteSelectedText(Notebook& notebook, CellClick const& click, std::string const& text)
{
    // The click takes away what is selected here.
    Clipboard formula;
    const bool isFormula = copyFormula(text, formula);
    const LiveRef<Notebook> open = notebook;
    PressInNotebook(notebook, click);
    if (!open)
        return;
    const UndoScope whole(notebook.changes());
    if (isFormula) {
        PasteFromClipboard(notebook, formula, {.addedBrackets = AddedBrackets::Formulas});
        return;
    }
    OfferText(text, [&](OfferedData const& offered) {
        Clipboard clipboard;
        TakeOutsideContent(offered, clipboard, {notebook});
        PasteFromClipboard(notebook, clipboard, {});
    });
}
