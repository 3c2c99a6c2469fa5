// Editing commands where no cell takes them: at gaps, on selected cells, and at the ends of a content.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Styled/FormulaWords.h"
#include "Cells/Styled/TextFormulas.h"
#include "Cells/Styled/TextLinks.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/ControlClicks.h"
#include "Cells/Typeset/FieldEditing.h"
#include "Cells/Typeset/GraphicNavigation.h"
#include "Cells/Typeset/GraphicsClicks.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Editing/EditingActions.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Grids/TableWords.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Input/CompleteName.h"
#include "Notebook/Input/NextStop.h"
#include "Notebook/Input/SpeakCell.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Platform/Cursors.h"
#include "Platform/EventUtilities.h"
#include "Resources/ResourceExpressions.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <string>
#include <utility>

namespace {

bool leadsForward(CommandOrOption command)
{
    switch (command) {
    case CommandOrOption::MoveNext:
    case CommandOrOption::MoveNextLine:
    case CommandOrOption::MoveNextWord:
    case CommandOrOption::MoveNextCell:
    case CommandOrOption::MoveNextPlaceHolder:
    case CommandOrOption::SelectNextLine:
    case CommandOrOption::SelectNextCell:
    case CommandOrOption::DeleteNext:
        return true;
    default:
        return false;
    }
}

bool canTakeCaret(Cell& cell)
{
    return cell.isOn(StyleOption::Selectable) && !cell.isOn(StyleOption::Active) &&
           !cell.isOn(StyleOption::Deployed) && (cell.isOn(StyleOption::CellOpen) || !cell.isNative);
}

int moveSelection(Notebook& notebook, CommandOrOption command, int count)
{
    NotebookSelection& selection = notebook.selection;
    const CellScope scope(*selection.anchorCell);
    return scope.shown().moveSelection(*selection.content, command, count);
}

bool enterCell(Notebook& notebook, Cell& cell, bool atEnd)
{
    if (!canTakeCaret(cell))
        return false;
    int place = 0;
    if (atEnd) {
        const CellScope scope(cell);
        place = scope.shown().length();
    }
    SelectContent(notebook, cell, place, place);
    return true;
}

// The shown cells on both sides of the selection; null where there is none.
struct Neighbours
{
    Cell *before = nullptr, *behind = nullptr;

    Cell* on(bool isForward) const { return isForward ? behind : before; }
};

Neighbours neighboursOf(Notebook const& notebook)
{
    CellList const& cells = notebook.cells;
    NotebookSelection const& selection = notebook.selection;
    if (!selection.anchorCell)
        return {};
    if (!selection.isGap())
        return {cells.previousShown(*FirstSelectedCell(notebook)),
                cells.nextShown(*LastSelectedCell(notebook))};
    Cell& cell = *selection.anchorCell;
    if (selection.cellPart == NotebookSelection::AboveCell)
        return {cells.previousShown(cell), cell.isHidden ? cells.nextShown(cell) : &cell};
    return {cell.isHidden ? cells.previousShown(cell) : &cell, cells.nextShown(cell)};
}

// From a gap into the cell beside it, onto one without a place inside, or over a cell that takes no caret.
bool moveFromGap(Notebook& notebook, CommandOrOption command)
{
    const bool isForward = leadsForward(command);
    Cell* const cell = neighboursOf(notebook).on(isForward);
    if (!cell)
        return false;
    if (!enterCell(notebook, *cell, !isForward))
        SelectGap(notebook, *cell, isForward ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
    else if (command == CommandOrOption::MovePreviousLine && notebook.selection.content)
        moveSelection(notebook, CommandOrOption::MoveLineBeginning, 1);
    return true;
}

bool standsOnOtherPage(Cell const& cell, Cell const& other)
{
    CellList const& cells = cell.notebook().cells;
    return cell.notebook().isOn(StyleOption::ScrollingOptionsPagewiseDisplay) &&
           cells.pageBreaksBefore(cell) != cells.pageBreaksBefore(other);
}

bool moveFromCells(Notebook& notebook, CommandOrOption command)
{
    const bool isForward = leadsForward(command);
    const bool isRange = notebook.selection.type == NotebookSelection::Range;
    Cell& end = isForward ? *LastSelectedCell(notebook) : *FirstSelectedCell(notebook);
    if (command == CommandOrOption::MovePrevious || command == CommandOrOption::MoveNext) {
        if (end.isHidden || !enterCell(notebook, end, isForward == isRange))
            return false;
        // Pictures have no place inside.
        if (!notebook.selection.content)
            SelectGap(notebook, end, isForward ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
        return true;
    }
    Cell* const next = isRange ? nullptr : neighboursOf(notebook).on(isForward);
    if (next && !standsOnOtherPage(*next, end)) {
        SelectGap(notebook, *next, NotebookSelection::OnCell);
        SpeakCell(*next);
    } else
        SelectGap(notebook, end, isForward ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
    return true;
}

bool moveToNextCell(Notebook& notebook, bool isForward)
{
    Cell* cell = neighboursOf(notebook).on(isForward);
    while (cell && !canTakeCaret(*cell))
        cell = isForward ? notebook.cells.nextShown(*cell) : notebook.cells.previousShown(*cell);
    return cell && enterCell(notebook, *cell, false);
}

// A closed group counts whole.
CellPlace wholeCell(Cell& cell)
{
    return {&cell, NotebookSelection::OnCell, CellGroupState(cell) == GroupState::Closed ? 1 : 0};
}

void selectFrom(Notebook& notebook, Cell& anchor, Cell& to)
{
    const CellSpan span = CellsBetween(wholeCell(anchor), wholeCell(to));
    const bool isForward = notebook.cells.indexOf(anchor) <= notebook.cells.indexOf(to);
    SelectCellRange(notebook, isForward ? *span.first : *span.last, isForward ? *span.last : *span.first);
    notebook.selection.anchorCell = notebook.selection.type == NotebookSelection::Range ? &anchor : &to;
}

// The end of the range that was not selected first, or what shows of the range nearest to it.
Cell& freeEnd(Notebook& notebook, bool isForward)
{
    Cell &first = *FirstSelectedCell(notebook), &last = *LastSelectedCell(notebook);
    Cell* const anchor = notebook.selection.anchorCell;
    Cell& end = anchor == &first ? last : anchor == &last || !isForward ? first : last;
    if (!end.isHidden)
        return end;
    Cell* const shown = &end == &last ? notebook.cells.previousShown(end) : notebook.cells.nextShown(end);
    return shown ? *shown : end;
}

bool extendByCell(Notebook& notebook, bool isForward)
{
    CellList const& cells = notebook.cells;
    if (!SelectionIsCellRange(notebook)) {
        Cell* const cell = neighboursOf(notebook).on(isForward);
        if (cell) {
            selectFrom(notebook, *cell, *cell);
            SpeakCell(*cell);
        }
        return cell != nullptr;
    }
    Cell& end = freeEnd(notebook, isForward);
    Cell* const next = isForward ? cells.nextShown(end) : cells.previousShown(end);
    if (next)
        selectFrom(notebook, *notebook.selection.anchorCell, *next);
    return next != nullptr;
}

// False for what is nothing but typing.
bool commandOnCells(Notebook& notebook, CommandOrOption command)
{
    switch (command) {
    case CommandOrOption::MovePrevious:
    case CommandOrOption::MoveNext:
    case CommandOrOption::MovePreviousLine:
    case CommandOrOption::MoveNextLine:
        return SelectionIsCellRange(notebook) ? moveFromCells(notebook, command)
                                              : moveFromGap(notebook, command);
    case CommandOrOption::MovePreviousCell:
    case CommandOrOption::MoveNextCell:
        return moveToNextCell(notebook, leadsForward(command));
    case CommandOrOption::DeletePrevious:
    case CommandOrOption::DeleteNext:
        return ClearSelectedCells(notebook, ClearedCells::Deleted);
    case CommandOrOption::SelectPreviousLine:
    case CommandOrOption::SelectNextLine:
    case CommandOrOption::SelectPreviousCell:
    case CommandOrOption::SelectNextCell:
        return extendByCell(notebook, leadsForward(command));
    case CommandOrOption::ExpandSelection:
        SelectEnclosingGroup(notebook);
        return true;
    case CommandOrOption::FirstChildOfSelection:
        ToggleBracketAndContent(notebook);
        return true;
    case CommandOrOption::SelectAll:
        SelectAllCells(notebook);
        return true;
    default:
        return false;
    }
}

bool insertsSomething(CommandOrOption command)
{
    return (command >= CommandOrOption::InsertChar && command <= CommandOrOption::ShortNameDelimiter) ||
           IsFormulaCommand(command);
}

// Clicking into these selects them again.
TextResource refusalOf(CellType type)
{
    switch (type) {
    case CellType::PostScript:
        return TextResource::noEditingInPostScript;
    case CellType::PDF:
    case CellType::PICT:
        return TextResource::noEditingInPicture;
    case CellType::Bitmap:
    case CellType::Movie:
    case CellType::Applet:
        return TextResource::noEditingInBitmap;
    case CellType::Metafile:
        return TextResource::noEditingInMetafile;
    case CellType::OLE:
        return TextResource::noEditingInObject;
    default:
        return TextResource::cannotTypeOnCell;
    }
}

void refuseTyping(NotebookSelection const& selection)
{
    switch (selection.cellPart) {
    case NotebookSelection::OnHeaderLine:
        return ReportError(TextResource::cannotTypeOnStyleName);
    case NotebookSelection::OnSound:
        return ReportError(TextResource::cannotTypeOnSound);
    case NotebookSelection::OnCellLabel:
        return ReportError(TextResource::cannotTypeOnCellLabel);
    default:
        return ReportError(refusalOf(selection.anchorCell->type));
    }
}

// Typing needs a cell around it. False when there is none.
bool makePlaceForTyping(Notebook& notebook)
{
    if (notebook.selection.type == NotebookSelection::Content)
        return true;
    if (!SelectionIsCellRange(notebook))
        return NewCellAtSelection(notebook) != nullptr;
    refuseTyping(notebook.selection);
    return false;
}

// Placeholders are found from the content's other end too.
bool wrapToPlaceholder(Notebook& notebook, CommandOrOption command)
{
    if (command == CommandOrOption::Tab)
        command = CommandOrOption::MoveNextPlaceHolder;
    const RememberedSelection before = RememberSelection(notebook);
    enterCell(notebook, *notebook.selection.anchorCell, command == CommandOrOption::MovePreviousPlaceHolder);
    if (moveSelection(notebook, command, 1) == 0)
        return true;
    RestoreSelection(notebook, before);
    return false;
}

// The caret goes to the end of what was written above.
bool removeEmptyCell(Notebook& notebook)
{
    Cell& cell = *notebook.selection.anchorCell;
    if (cell.isInline() || !cell.isNative || !cell.isOn(StyleOption::Deletable) ||
        !notebook.isOn(StyleOption::Editable) || CellScope(cell).shown().dataSize() != 0)
        return false;
    const LiveRef<Cell> before = notebook.cells.previousShown(cell), behind = cell.node().next;
    {
        DeselectAll(notebook);
        CellListEdit edit(notebook);
        edit.remove(cell);
    }
    if (!before || before->isOn(StyleOption::GeneratedCell) || !enterCell(notebook, *before, true))
        SelectGapBefore(notebook, behind.get());
    return true;
}

// Where the user was the last time.
struct LastPlace
{
    LiveRef<Notebook> notebook;
    LiveRef<Cell> cell;
    ContentSelection::Range range = {};

    static LastPlace in(Notebook& notebook)
    {
        NotebookSelection const& selection = notebook.selection;
        return {notebook, selection.anchorCell,
                selection.content ? selection.content->range() : ContentSelection::Range()};
    }
    bool isAt(Notebook& place) const
    {
        const LastPlace here = in(place);
        return notebook.get() == &place && cell.get() == here.cell.get() && range.start == here.range.start &&
               range.end == here.range.end;
    }
};

// Escape begins the name of a character only with the letter that follows, at the same place, where nothing
// else was done since. Whoever wants to get away from something changes nothing by it.
LastPlace& aliasToCome()
{
    static Everlasting<LastPlace> place;
    return *place;
}

// Of what was typed or taken back, or of a formula that was left.
LastPlace& lastWork()
{
    static Everlasting<LastPlace> place;
    return *place;
}

// Of the last command, when that is what its taking back has to undo.
struct Way
{
    enum Kind
    {
        Unchanged, // it has led there and done nothing else
        Line       // out of a formula or one of its structures, to a new line
    };

    LastPlace from, to;
    int length = 0; // of the content that it has led from, before
    Kind kind = Unchanged;
    UndoStep const* newest = nullptr; // by then

    bool goBack(Notebook& notebook) const
    {
        if (!from.cell || CellScope(*from.cell).shown().length() != length)
            return false;
        SelectContent(notebook, *from.cell, from.range.start, from.range.end);
        return true;
    }
};

Way& lastWay()
{
    static Everlasting<Way> way;
    return *way;
}

// Who types without looking ends a formula once too often. That is no way out of the text, where the words
// that follow would become an input.
bool staysBehindWork(Notebook& notebook)
{
    Cell const& cell = *notebook.selection.anchorCell;
    return std::exchange(lastWork(), {}).isAt(notebook) && cell.type == CellType::Text &&
           !cell.isOn(StyleOption::Evaluatable);
}

int carryOut(Notebook& notebook, CommandOrOption command, int count);

bool commandAtEndOfContent(Notebook& notebook, CommandOrOption command)
{
    Cell const* const cell = notebook.selection.anchorCell;
    const bool isInText = cell->isInline() && cell->parentCell && cell->parentCell->type == CellType::Text;
    if (LeaveInlineCell(notebook, command)) {
        // Above and below the formula of a text stand the other lines of that.
        const bool isVertical =
            command == CommandOrOption::MovePreviousLine || command == CommandOrOption::MoveNextLine;
        if (isVertical && isInText && notebook.selection.anchorCell != cell)
            carryOut(notebook, command, 1);
        NoteWorkedHere(notebook);
        return true;
    }
    if (command == CommandOrOption::MoveNext && staysBehindWork(notebook))
        return true;
    const bool isForward = leadsForward(command);
    switch (command) {
    case CommandOrOption::MovePrevious:
    case CommandOrOption::MoveNext:
    case CommandOrOption::MovePreviousLine:
    case CommandOrOption::MoveNextLine:
        SelectGap(notebook, *notebook.selection.anchorCell,
                  isForward ? NotebookSelection::BelowCell : NotebookSelection::AboveCell);
        return true;
    case CommandOrOption::Tab:
    case CommandOrOption::MovePreviousPlaceHolder:
    case CommandOrOption::MoveNextPlaceHolder:
        return wrapToPlaceholder(notebook, command);
    case CommandOrOption::SelectPreviousLine:
    case CommandOrOption::SelectNextLine:
    case CommandOrOption::SelectPreviousCell:
    case CommandOrOption::SelectNextCell:
        SelectGap(notebook, OutermostCell(*notebook.selection.anchorCell), NotebookSelection::OnCell);
        return true;
    case CommandOrOption::MovePreviousCell:
    case CommandOrOption::MoveNextCell:
    case CommandOrOption::ExpandSelection:
    case CommandOrOption::SelectAll:
        return commandOnCells(notebook, command);
    case CommandOrOption::DeletePrevious:
        return JoinWithPreviousCell(notebook) || removeEmptyCell(notebook);
    case CommandOrOption::DeleteNext:
        return removeEmptyCell(notebook);
    default:
        return false;
    }
}

// What only the notebook can do, whatever the content makes of it.
bool concernsCells(CommandOrOption command)
{
    return command == CommandOrOption::MovePreviousCell || command == CommandOrOption::MoveNextCell ||
           command == CommandOrOption::SelectPreviousCell || command == CommandOrOption::SelectNextCell;
}

// In code a formula is a part of the line.
bool leadsThroughCode(Cell const& cell, CommandOrOption command)
{
    using enum CommandOrOption;
    return (command == MoveLineBeginning || command == MoveLineEnd || command == SelectLineBeginning ||
            command == SelectLineEnd) &&
           cell.type == CellType::Typeset && cell.isInline() && cell.parentCell &&
           cell.parentCell->type == CellType::Text && cell.parentCell->isOn(StyleOption::Evaluatable);
}

// How many repetitions the content has left.
int moveInContent(Notebook& notebook, CommandOrOption command, int count)
{
    if (concernsCells(command) || leadsThroughCode(*notebook.selection.anchorCell, command))
        return count;
    if (LeadTextToNextItem(notebook, command))
        return count - 1;
    notebook.changes().endRun();
    const ContentSelection::Range before = notebook.selection.content->range();
    const int left = moveSelection(notebook, command, count);
    if (EnterInlineCell(notebook)) {
        return command == CommandOrOption::ExpandSelection ? moveInContent(notebook, command, count)
                                                           : std::min(left, count - 1);
    }
    const ContentSelection::Range after = notebook.selection.content->range();
    if (before.start == after.start && before.end == after.end)
        return count;
    if (IsSelectionCommand(command) && before.isCaret())
        SelectPassedControl(notebook);
    else
        SelectLabelledControlAroundCaret(notebook, after.start > before.start);
    return left;
}

// For a power or another structure, which takes what stands before the caret.
void takeInOperand(Notebook& notebook, CommandOrOption command)
{
    const ContentSelection::Range place = notebook.selection.content->range();
    if (place.isCaret())
        TakeOperandIntoFormula(*notebook.selection.anchorCell, place.end, command);
}

// The caret has come to an end of a formula of the text, which shows no border, and a character or a picture
// stands there rather than a fraction or an exponent.
bool isAtCharacterOfFormula(Notebook& notebook, bool isForward)
{
    Cell const& cell = *notebook.selection.anchorCell;
    Selection const* const boxes = SelectionInBoxes(notebook.selection);
    if (!boxes || !boxes->isCaret() || !cell.parentCell || cell.parentCell->type != CellType::Text)
        return false;
    const int start = isForward ? boxes->last() : boxes->left() - 1;
    if (start < 0 || start >= boxes->root->characterCount)
        return false;
    const FoundBox beside = FindSpanningBox(*boxes->root, start, start + 1);
    return beside && (beside.box->is(BoxFlag::Leaf) || beside.box->is(BoxFlag::GraphicBoundary));
}

int editContent(Notebook& notebook, CommandOrOption command, int count)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return 0;
    if (LeadTextToNextItem(notebook, command))
        return count - 1;
    if (IsFormulaCommand(command))
        takeInOperand(notebook, command);
    int left = count;
    // The cell in the text that it makes goes with what is typed there.
    const LiveRef<Cell> cell = *notebook.selection.anchorCell;
    const bool makesCell = IsFormulaCommand(command) && cell->type == CellType::Text;
    const UndoType type = makesCell ? UndoType::Single : UndoTypeOf(command);
    EditCell(cell, type, [&](CellContent& content, ContentSelection& selection) {
        left = content.doCommand(selection, command, count);
        return left < count;
    });
    if (type == UndoType::Deleting && left < count && cell)
        TakeBackFormula(*cell);
    if (!EnterInlineCell(notebook)) {
        if (command == CommandOrOption::DeletePrevious && left == 0)
            GoBackIntoFormula(*notebook.selection.anchorCell);
        return left;
    }
    left = std::min(left, count - 1);
    // Each key takes one of the characters that are seen.
    const bool goesOn = type == UndoType::Deleting &&
                        isAtCharacterOfFormula(notebook, command == CommandOrOption::DeleteNext);
    return goesOn ? std::min(left, editContent(notebook, command, left + 1)) : left;
}

// Fonts of signs have them where others have letters. Beyond those everybody types Unicode.
std::u16string inTypingFont(CellContent const& content, ContentSelection const& place,
                            std::u16string_view text)
{
    CellStyle const* typed = nullptr;
    content.forEachSelectedStyle(place, [&](CellStyle* style) { typed = typed ? typed : style; });
    const bool isPlain = std::ranges::all_of(text, [](char16_t c) { return c >= ' ' && c < 0x7F; });
    return typed && typed->font && isPlain ? DecodeFontCodes(text, typed->font) : std::u16string(text);
}

bool isPartOfString(Cell const& cell, CellContent& content, ContentSelection& place)
{
    if (auto* const boxes = dynamic_cast<BoxSelection*>(&place))
        return boxes->boxes.isInsideTextBox();
    StyledText const* const text = content.styledText();
    return text && IsInString(text->text(), place.range().start,
                              IsCodeInOtherLanguage(cell.style()) ? u"\"'" : u"\"");
}

// Input methods type wide forms of brackets and operators, which mean nothing in code, and keyboards have a
// sign for millionths that looks like the Greek letter.
std::u16string withPlainSyntax(Cell const& cell, CellContent& content, ContentSelection& place,
                               std::u16string text)
{
    const auto choice =
        GetCellStyleKeyword<Decision>(cell.style(), StyleOption::TwoByteSyntaxCharacterAutoReplacement);
    const bool isForCode = choice == Decision::Automatic && cell.isOn(StyleOption::Evaluatable);
    if ((choice != Decision::True && !isForCode) ||
        std::ranges::all_of(text, [](char16_t c) { return c < 0x80; }) ||
        isPartOfString(cell, content, place))
        return text;
    const ExprRef table = GetResourceExpression(TextResource::inputCharacterReplacements);
    for (int i = 1; table && i <= table->length(); ++i) {
        const String wide = ExprToUnicode(table->part(i)->part(1));
        const String plain = ExprToUnicode(table->part(i)->part(2));
        for (char16_t& character : text)
            if (const std::size_t at = wide.view().find(character); at < plain.view().size())
                character = plain.view()[at];
    }
    return text;
}

// Where nobody writes a new line, Return does what a click does.
bool followLink(Notebook& notebook)
{
    Cell& cell = *notebook.selection.anchorCell;
    if (CellScope(cell).shown().isEditable(*notebook.selection.content))
        return false;
    const ExprRef call = CallOfSelectedLink(notebook);
    FollowLink(cell, call);
    return call != nullptr;
}

bool isMotion(CommandOrOption command)
{
    return IsMovementCommand(command) || IsSelectionCommand(command);
}

// Return takes the value of a field. Tab leads from there and from the control that is selected to the next,
// and arrows change that control. Who uses it deletes it as little as letters replace it; in code it is text.
bool isForControl(Notebook& notebook, CommandOrOption command)
{
    // In palettes through all cells.
    const auto leadOn = [&](bool isForward) {
        const bool isInPalette = !notebook.isOn(StyleOption::WindowClickSelect) && ControlWithKeys(notebook);
        return isInPalette && !(isForward && HasPlaceAheadInField(notebook))
                   ? SelectNextStop(notebook, isForward)
                   : SelectNextControl(notebook, isForward);
    };
    // In palettes those that mean nothing to it lead on.
    const auto arrow = [&](KeyAction key) {
        const bool isForward = key == KeyAction::Right || key == KeyAction::Down;
        const bool leadsToRow = key == KeyAction::Up || key == KeyAction::Down;
        return OperateSelectedControl(notebook, key) ||
               (!notebook.isOn(StyleOption::WindowClickSelect) && IsControlSelected(notebook) &&
                ((leadsToRow && SelectControlInNextRow(notebook, isForward)) || leadOn(isForward)));
    };
    switch (command) {
    case CommandOrOption::Linebreak:
        return FinishFieldAtCaret(notebook, FieldCaret::Stays) ||
               OperateSelectedControl(notebook, KeyAction::Press) || followLink(notebook);
    case CommandOrOption::Tab:
        if (!leadOn(!IsShiftKeyHeld()))
            return false;
        notebook.changes().endRun(); // what is typed next is another step
        return true;
    case CommandOrOption::MovePrevious:
        return arrow(KeyAction::Left);
    case CommandOrOption::MoveNext:
        return arrow(KeyAction::Right);
    case CommandOrOption::MovePreviousLine:
        return arrow(KeyAction::Up);
    case CommandOrOption::MoveNextLine:
        return arrow(IsAltKeyHeld() ? KeyAction::Press : KeyAction::Down);
    case CommandOrOption::MoveLineBeginning:
        return SetSelectedSliderToEnd(notebook, false);
    case CommandOrOption::MoveLineEnd:
        return SetSelectedSliderToEnd(notebook, true);
    case CommandOrOption::DeletePrevious:
    case CommandOrOption::DeleteNext:
        return IsControlSelected(notebook) && !notebook.selection.anchorCell->isOn(StyleOption::Evaluatable);
    default:
        return false;
    }
}

// Slides have no menus that would lead out of them.
void leaveFullScreen(Notebook& notebook)
{
    if (NotebookWindow* const window = WindowOf(notebook))
        window->leaveFullScreen();
}

// False where a name is open, which the sign ends.
bool beginsAliasLater(Notebook& notebook)
{
    if (IsAliasOpen(notebook))
        return false;
    LastPlace& alias = aliasToCome();
    const bool isGivenUp = alias.isAt(notebook) || SelectionIsCellRange(notebook);
    if (isGivenUp && !LeaveControl(notebook) && !LeaveTextInGraphic(notebook))
        leaveFullScreen(notebook);
    alias = isGivenUp ? LastPlace() : LastPlace::in(notebook);
    return true;
}

// Whether only the ends of exponents, fractions and the like follow the caret. Tables have lines of their
// own.
bool isBehindAll(Selection const& selection)
{
    Selection place = selection;
    for (int end = EnclosingStructureEnd(place); end == place.last() + 1;
         end = EnclosingStructureEnd(place)) {
        if (FindBoxAround(*place.root, place.left() - 1, end,
                          [](Box const& box) { return box.is(BoxTypeNumber::GridBox); }))
            return false;
        place.setCaret(end);
    }
    return place.isCaret() && place.left() > 0 && place.last() == place.root->characterCount;
}

// That a key has made of the words before it, with the caret at its end; null for any other place.
Selection const* endOfFormulaInWords(Notebook& notebook)
{
    Selection const* const boxes = SelectionInBoxes(notebook.selection);
    return boxes && EndsAtWords(*notebook.selection.anchorCell) && boxes->isCaret() &&
                   boxes->last() == boxes->root->characterCount
               ? boxes
               : nullptr;
}

// Where a blank without a sign beside it or a quote ends the formula, the caret goes to the text. What goes
// over there with it is the answer: the marks of the sentence, and the blank.
std::u16string leaveFormulaFor(Notebook& notebook, std::u16string_view typed)
{
    Selection const* const boxes = endOfFormulaInWords(notebook);
    if (!boxes)
        return {};
    const std::u16string outline = OutlineOf(*boxes->root, std::numeric_limits<int>::max());
    if (!EndsFormulaInWords(outline, typed.front()))
        return {};
    std::u16string marks(MarksBehindFormula(outline));
    const LiveRef<Cell> formula = *notebook.selection.anchorCell;
    if (!marks.empty())
        DoEditingCommand(notebook, CommandOrOption::DeletePrevious, int(marks.size()));
    if (!LeaveInlineCell(notebook, CommandOrOption::MoveNext))
        return {};
    if (formula)
        formula->inlinePlacement->marksBehind = marks;
    return marks;
}

// A new line behind the formula of a text, or in an empty one, is one of the text, and so is what formulas
// would cut: a string in another language.
void leaveFinishedFormula(Notebook& notebook)
{
    Cell* const cell = notebook.selection.anchorCell;
    Selection const* const boxes = SelectionInBoxes(notebook.selection);
    const bool isInText =
        boxes && cell->isInline() && cell->parentCell && cell->parentCell->type == CellType::Text;
    if (!isInText || !(CellScope(*cell).shown().dataSize() == 0 || isBehindAll(*boxes)))
        return;
    if (endOfFormulaInWords(notebook))
        TypeTextAtSelection(notebook, leaveFormulaFor(notebook, u"\n"));
    else
        LeaveInlineCell(notebook, CommandOrOption::MoveNext);
}

// Back into the formula at whose end the caret stands.
bool leadsBack(CommandOrOption command)
{
    using enum CommandOrOption;
    return command == MovePrevious || command == MovePreviousWord || command == SelectPrevious ||
           command == SelectPreviousWord || command == ExpandSelection;
}

int carryOut(Notebook& notebook, CommandOrOption command, int count)
{
    const bool isEscape = command == CommandOrOption::ShortNameDelimiter;
    const bool leavesControl = isEscape && IsControlSelected(notebook) && LeaveControl(notebook);
    if (leavesControl || (isEscape && (LeaveGraphic(notebook) || beginsAliasLater(notebook))))
        return 0;
    if (notebook.selection.type != NotebookSelection::Content) {
        if (!insertsSomething(command))
            return count - commandOnCells(notebook, command);
        if (!makePlaceForTyping(notebook))
            return count;
        if (command == CommandOrOption::Linebreak)
            return count - 1; // the new cell is the new line
    }
    if (isForControl(notebook, command))
        return count - 1;
    if (command == CommandOrOption::Linebreak)
        leaveFinishedFormula(notebook);
    if (command == CommandOrOption::Make2D || command == CommandOrOption::Radical)
        notebook.changes().endRun();        // Undo of the command leaves what was typed before
    if (command == CommandOrOption::Make2D) // "x^2, where " goes on with the next one
        TypeTextAtSelection(notebook, leaveFormulaFor(notebook, u"x"));
    if (command == CommandOrOption::Linebreak && StartCellByReturn(notebook))
        return count - 1;
    if (command == CommandOrOption::Tab && IsShiftKeyHeld())
        command = CommandOrOption::MovePreviousPlaceHolder;
    if (isMotion(command) && !leadsBack(command) && EndTypedFormula(notebook) &&
        (command == CommandOrOption::MoveNext || command == CommandOrOption::MoveNextWord))
        return count - 1;
    FieldGuard field(notebook);
    const int left =
        isMotion(command) ? moveInContent(notebook, command, count) : editContent(notebook, command, count);
    if (field.keepsIn(command))
        return 0;
    if (left < count && isMotion(command))
        lastWork() = {};
    return left < count ? left : count - commandAtEndOfContent(notebook, command);
}

}

int DoEditingCommand(Notebook& notebook, CommandOrOption command, int count)
{
    if (TurnSelectedView(notebook, command, count))
        return 0;
    const LastPlace from = LastPlace::in(notebook);
    const bool mayLeadOn = notebook.selection.type == NotebookSelection::Content &&
                           (command == CommandOrOption::Linebreak || IsFormulaCommand(command));
    const int length = mayLeadOn ? CellScope(*from.cell).shown().length() : 0;
    UndoStep const* const newest = notebook.changes().newest();
    const Way before = std::exchange(lastWay(), {});
    {
        const UserPlace user(notebook);
        const UndoScope whole(notebook.changes());
        while (count > 0) {
            const int left = carryOut(notebook, command, count);
            if (left >= count)
                break;
            count = left;
        }
    }
    if (command == CommandOrOption::DeletePrevious && before.kind == Way::Line &&
        before.to.cell.get() == from.cell.get() && before.to.range.start == from.range.start)
        before.goBack(notebook);
    const LastPlace to = LastPlace::in(notebook);
    const bool isLine = command == CommandOrOption::Linebreak;
    const bool isWay = isLine ? from.cell && (from.cell->isInline() || to.cell.get() == from.cell.get())
                              : notebook.changes().newest() == newest;
    if (mayLeadOn && isWay)
        lastWay() = {from, to, length, isLine ? Way::Line : Way::Unchanged, newest};
    if (!isMotion(command))
        NoteWorkedHere(notebook);
    HideCursorUntilMoved();
    return count;
}

void NoteWorkedHere(Notebook& notebook)
{
    lastWork() = LastPlace::in(notebook);
}

bool TakeBackCaretJump(Notebook& notebook)
{
    const Way way = std::exchange(lastWay(), {});
    return way.kind == Way::Unchanged && way.newest == notebook.changes().newest() && way.to.isAt(notebook) &&
           way.goBack(notebook);
}

bool EndTypedFormula(Notebook& notebook)
{
    Selection const* const boxes = endOfFormulaInWords(notebook);
    if (!boxes || !lastWork().isAt(notebook) ||
        MarksBehindFormula(OutlineOf(*boxes->root, std::numeric_limits<int>::max())).empty())
        return false;
    const LiveRef<Cell> formula = *notebook.selection.anchorCell;
    TypeTextAtSelection(notebook, leaveFormulaFor(notebook, u"\n"));
    if (formula)
        formula->inlinePlacement->marksBehind.reset();
    return true;
}

void ForgetAliasToCome()
{
    aliasToCome() = {};
}

void LeadCaretBelow(Notebook& notebook, Cell& cell)
{
    const bool beginsAlias = aliasToCome().isAt(notebook);
    SelectGap(notebook, cell, NotebookSelection::BelowCell);
    if (beginsAlias)
        aliasToCome() = LastPlace::in(notebook);
}

bool PrepareTyping(Notebook& notebook)
{
    return makePlaceForTyping(notebook) && !IsSelectionProtected(notebook, SelectionChange::Edit);
}

void LeaveFormulaForText(Notebook& notebook, std::u16string_view text)
{
    if (text.find(u' ') != text.npos)
        TypeTextAtSelection(notebook, leaveFormulaFor(notebook, u"\n"));
}

static bool isAmongWordsOfTable(Selection& selection)
{
    Box* const box = selection.resolvedStyle && IsStyleOfWords(selection.resolvedStyle)
                         ? selection.computeSelectedBox()
                         : nullptr;
    return box && box->findAncestorOfType(BoxTypeNumber::GridBox);
}

// In formulas that are read and not calculated ^ raises and _ lowers. Above a letter they are accents.
static std::optional<CommandOrOption> structureTypedAs(Notebook& notebook, std::u16string_view text)
{
    Selection* const boxes = text == u"^" || text == u"_" ? SelectionInBoxes(notebook.selection) : nullptr;
    Cell& cell = *notebook.selection.anchorCell;
    const bool isFormula = boxes && cell.isOn(StyleOption::TraditionalFunctionNotation) &&
                           !OutermostCell(cell).isOn(StyleOption::Evaluatable) && !boxes->isInsideTextBox() &&
                           !isAmongWordsOfTable(*boxes);
    if (!isFormula || IsAliasOpen(notebook))
        return std::nullopt;
    Box const* const part = boxes->isRange() ? boxes->selectedBox() : nullptr;
    if (part && part->parent && part->parent->is(BoxFlag::UnderOverscript))
        return std::nullopt;
    return text == u"^" ? CommandOrOption::Superscript : CommandOrOption::Subscript;
}

void TypeTextAtSelection(Notebook& notebook, std::u16string_view text)
{
    if (TypeAtSelectedControl(notebook, text))
        return;
    const UserPlace user(notebook);
    const UndoScope whole(notebook.changes()); // with the cell that is made for the text
    const bool beginsAlias = std::exchange(aliasToCome(), {}).isAt(notebook) && !text.starts_with(u' ');
    lastWay() = {};
    if (text.empty() || !PrepareTyping(notebook))
        return;
    if (text == u" ")
        TakeBackAlias(notebook, text);
    // Of K_m the m was taken back, and the sentence goes on.
    if (Selection* const boxes = SelectionInBoxes(notebook.selection);
        text == u" " && boxes && IsInEmptyScript(*boxes))
        DoEditingCommand(notebook, CommandOrOption::DeletePrevious);
    if (text == u"'" && IsCodeInOtherLanguage(OutermostCell(*notebook.selection.anchorCell).style()))
        leaveFinishedFormula(notebook);
    if (const std::optional<CommandOrOption> structure =
            beginsAlias ? std::nullopt : structureTypedAs(notebook, text)) {
        DoEditingCommand(notebook, *structure);
        return;
    }
    const std::u16string words =
        (beginsAlias ? std::u16string() : leaveFormulaFor(notebook, text)) + std::u16string(text);
    text = words;
    SelectTextOfElement(notebook); // its words are replaced, and it stays a text
    if (RaisedDigits.find(text.front()) != RaisedDigits.npos)
        takeInOperand(notebook, CommandOrOption::Superscript);
    Cell& cell = *notebook.selection.anchorCell;
    EditCell(cell, UndoType::Typing, [&](CellContent& content, ContentSelection& place) {
        if (beginsAlias)
            content.doCommand(place, CommandOrOption::ShortNameDelimiter, 1);
        content.typeText(place, withPlainSyntax(cell, content, place, inTypingFont(content, place, text)));
        return true;
    });
    NoteWorkedHere(notebook);
    HideCursorUntilMoved();
}
