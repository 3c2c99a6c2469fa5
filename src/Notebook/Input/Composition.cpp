#include "Notebook/Input/Composition.h"

#include "Boxes/BoxSearch.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Editing/Undo.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/CaretPlace.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/NotebookView.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/EventUtilities.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

// There is one keyboard, so there is one for the whole program.
struct Composition
{
    LiveRef<Cell> cell;
    std::u16string text;
    // As they were left. Where they differ somebody else has been at work, and the text stays as it is.
    int length = 0, caret = 0;
    std::unique_ptr<UndoStep> before{}; // it is no change yet, so Undo does not know of it
};
Everlasting<Composition> keptCurrent;
Composition& Current = *keptCurrent;

// The cell that was made for the first open piece goes with the text that is settled.
int undoNumber(bool isNew)
{
    static int last = 0;
    return isNew ? --last : last;
}

// What a kernel or a program reads. Formulas for people have words, too: "coût" in a table, "t" with "arrêt".
bool isCode(Cell const& cell)
{
    const bool isProgram = cell.styleName && std::string_view(cell.styleName) == "Program";
    return cell.textForm || isProgram || cell.isOn(StyleOption::Evaluatable) || IsCodeStyle(cell.style());
}

// Of a text that ends at the caret: whether code is typed there, and not words.
bool continuesCode(Cell const& cell, std::u16string_view before)
{
    if (!isCode(cell))
        return false;
    bool isInString = false;
    TokenizeAndCreate(before, nullptr, {}, LineStartLexicalClass, &isInString);
    return !isInString;
}

bool isInComment(Selection const& selection)
{
    const FoundBox comment =
        FindOuterBox(*selection.root, selection.left(), selection.last(), [](Box const& box) {
            return box.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(box).isComment();
        });
    if (!comment || selection.left() == comment.left)
        return false;
    return selection.last() < comment.right ||
           static_cast<RowBox const*>(comment.box)->rowKind() == RowKind::OpenComment;
}

// Whether what is typed now becomes part of a formula that is calculated or of other code, and not of words.
bool typesFormula(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content && !SelectionIsCellRange(notebook))
        return continuesCode(MakeProspectiveCell(notebook), {});
    if (!selection.content)
        return false;
    if (auto* const boxes = dynamic_cast<BoxSelection*>(selection.content.get())) {
        if (boxes->boxes.isInsideTextBox() || isInComment(boxes->boxes))
            return false;
        return IsInField(notebook) ? !IsInTextField(boxes->boxes) : isCode(*selection.anchorCell);
    }
    const CellScope scope(*selection.anchorCell);
    StyledText const* const text = scope.shown().styledText();
    return text && continuesCode(*selection.anchorCell, text->text(0, selection.content->range().start));
}

bool isUntouched(Composition const& composition)
{
    if (!composition.cell)
        return false;
    NotebookSelection const& selection = composition.cell->notebook().selection;
    if (!selection.content || selection.anchorCell != composition.cell.get())
        return false;
    const ContentSelection::Range range = selection.content->range();
    return range.isCaret() && range.start == composition.caret &&
           CellScope(*composition.cell).shown().length() == composition.length;
}

// The open text goes; what it had replaced is there again, and selected.
bool takeBack()
{
    const Composition last = std::exchange(Current, {});
    if (!isUntouched(last) || !last.before->isPossible())
        return false;
    last.before->exchange();
    return true;
}

CellStyle* underlined()
{
    CellStyle* const plain = CellStyleWithNothingSet(GetBaseCellStyle());
    return CellStyleWithFont(plain, SetFontUnderline(plain->font, true));
}

void showOpenText(Notebook& notebook, std::u16string_view text, int caret)
{
    Cell& cell = *notebook.selection.anchorCell;
    const CellScope scope(cell);
    CellContent& content = scope.shown();
    std::unique_ptr<UndoStep> before = RecordAtCaret(cell);
    if (!before)
        return;
    ContentSelection& selection = *notebook.selection.content;
    content.typeText(selection, text);
    const int end = selection.range().end, count = int(text.size());
    content.select(selection, std::max(end - count, 0), end);
    content.applyStyle(selection, underlined(), nullptr);
    const int place = selection.range().end - (caret < 0 ? 0 : std::max(count - caret, 0));
    content.select(selection, place, place);
    Current = {cell, std::u16string(text), content.length(), selection.range().start, std::move(before)};
    // A change may cost an inline cell its place, and itself.
    CellChanged(cell);
}

ComposedText readText(DesktopEvent const& event)
{
    ComposedText composed;
    const std::u16string_view text = event.text.view();
    int settled = event.kind == EventKind::TextTyped ? -1 : 0;
    event.getParameter(EventParameter::CommitLength, settled);
    const std::size_t length = settled < 0 ? text.size() : std::min(std::size_t(settled), text.size());
    composed.settled = text.substr(0, length);
    composed.open = text.substr(length);
    std::vector<InputMethodRange> ranges;
    event.getParameter(EventParameter::InputRanges, ranges);
    for (InputMethodRange const& range : ranges)
        if (range.style == InputMethodRange::Caret)
            composed.caret = std::clamp(range.start - int(length), 0, int(composed.open.size()));
    return composed;
}

}

void ComposeText(Notebook& notebook, ComposedText const& text)
{
    static bool hasMadeCell = false; // for what is open
    if (Current.cell && &Current.cell->notebook() != &notebook)
        SettleComposition();
    hasMadeCell = hasMadeCell && Current.cell;
    {
        const UndoScope whole(notebook.changes(), undoNumber(!Current.cell));
        takeBack();
        if (!text.settled.empty())
            TypeTextAtSelection(notebook, text.settled);
        const int cells = notebook.cells.size();
        if (!text.open.empty() && PrepareTyping(notebook)) {
            hasMadeCell = hasMadeCell || notebook.cells.size() > cells;
            showOpenText(notebook, text.open, text.caret);
        }
    }
    const bool isGivenUp = text.settled.empty() && text.open.empty();
    if (isGivenUp && std::exchange(hasMadeCell, false))
        notebook.changes().undo();
}

void SettleComposition()
{
    if (!Current.cell)
        return;
    const LiveRef<Notebook> notebook = Current.cell->notebook();
    const std::u16string text = Current.text;
    if (takeBack() && notebook) {
        const UndoScope whole(notebook->changes(), undoNumber(false));
        TypeTextAtSelection(*notebook, text);
    }
    ResetInputMethod(text);
}

bool HandleInputMethod(NotebookView& view, Notebook& notebook, DesktopEvent& event)
{
    if (event.kind == EventKind::InputMethodPosition) {
        const std::optional<Rect> caret = SelectionInView(notebook);
        if (caret)
            event.setParameter(EventParameter::CaretRect, *caret);
        if (bool isAsked = false; event.getParameter(EventParameter::IsFormula, isAsked))
            event.setParameter(EventParameter::IsFormula, typesFormula(notebook));
        return caret.has_value();
    }
    const bool endsComposition = event.kind == EventKind::TextTyped && Current.cell;
    if (event.kind != EventKind::InputMethodUpdate && !endsComposition)
        return false;
    ComposeText(notebook, readText(event));
    view.scrollToSelection();
    return true;
}
