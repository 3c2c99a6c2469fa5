#include "Editing/EditingActions.h"

#include "Boxes/Writing/BoxText.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Selecting/Delimiters.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <array>

namespace {

using enum CommandOrOption;
using enum MotionUnit;

constexpr bool Backward = false, Forward = true;
constexpr bool Up = false, Down = true;

template <MotionUnit Unit, bool IsForward>
int moveBy(Selection& selection, int count)
{
    return MoveByUnit(selection, count, Unit, IsForward);
}
template <MotionUnit Unit, bool IsForward>
int selectBy(Selection& selection, int count)
{
    return SelectByUnit(selection, count, Unit, IsForward);
}
template <MotionUnit Unit, bool IsForward>
int deleteBy(Selection& selection, int count)
{
    return DeleteByUnit(selection, count, Unit, IsForward);
}
template <bool IsExtending, bool IsDown>
int moveByLine(Selection& selection, int count)
{
    return MoveByLine(selection, count, IsExtending, IsDown);
}
template <MotionUse Action>
int lineBeginning(Selection& selection, int count)
{
    return BeginningOfLine(selection, count, Action);
}
template <MotionUse Action>
int lineEnd(Selection& selection, int count)
{
    return EndOfLine(selection, count, Action);
}
template <MotionUse Action, bool AtEnd>
int cellEdge(Selection& selection, int count)
{
    return CellBeginningOrEnd(selection, count, Action, AtEnd);
}
template <bool IsForward>
int placeholder(Selection& selection, int count)
{
    return MoveToPlaceholder(selection, count, IsForward);
}
template <bool IsForward, bool IntoContents>
int graphics(Selection& selection, int count)
{
    return MoveToGraphics(selection, count, IsForward, IntoContents);
}
template <bool OfContents, GraphicsPlace Place>
int graphicsEdge(Selection& selection, int count)
{
    return GraphicsEdge(selection, count, OfContents, Place);
}
template <int X, int Y>
int nudge(Selection& selection, int count)
{
    return NudgeSelection(selection, count, X * count, Y * count);
}
template <TemplateOperator const& Structure>
int structure(Selection& selection, int count)
{
    return AddOperatorTemplate(selection, count, Structure);
}
template <TemplateOperator const& Structure>
int script(Selection& selection, int count)
{
    if (GoesOnInEmptyScript(selection, Structure.type))
        return 1;
    const int done = AddOperatorTemplate(selection, count, Structure);
    LeaveBaseOut(selection);
    return done;
}
template <char16_t Open, char16_t Close>
int surround(Selection& selection, int)
{
    return InsertAround(selection, std::u16string(1, Open), std::u16string(1, Close));
}
int balance(Selection& selection, int)
{
    return SelectDelimiterPair(selection);
}
int unbracket(Selection& selection, int)
{
    return RemoveDelimiters(selection);
}
int previousPlace(Selection& selection, int count)
{
    return MoveToGridItem(selection, false) || MoveToPlaceholder(selection, count, false);
}
int nothing(Selection&, int)
{
    return 0;
}

struct ActionEntry
{
    CommandOrOption command;
    EditingAction handler;
};

constexpr ActionEntry ActionTable[] = {
    {Linebreak, ::Linebreak},
    {ShortNameDelimiter, ::ShortNameDelimiter},
    {Tab, ::Tab},

    {MovePrevious, ::MovePrevious},
    {MoveNext, ::MoveNext},
    {MovePreviousWord, moveBy<Word, Backward>},
    {MoveNextWord, moveBy<Word, Forward>},
    {MovePreviousExpression, moveBy<Expression, Backward>},
    {MoveNextExpression, moveBy<Expression, Forward>},
    {MovePreviousLine, moveByLine<false, Up>},
    {MoveNextLine, moveByLine<false, Down>},
    {MoveLineBeginning, lineBeginning<MoveThere>},
    {MoveLineEnd, lineEnd<MoveThere>},
    {MoveCellBeginning, cellEdge<MoveThere, false>},
    {MoveCellEnd, cellEdge<MoveThere, true>},
    {MoveExpressionEnd, ::MoveExpressionEnd},
    {MovePreviousPlaceHolder, previousPlace},
    {MoveNextPlaceHolder, placeholder<Forward>},

    {SelectPrevious, selectBy<Character, Backward>},
    {SelectNext, selectBy<Character, Forward>},
    {SelectPreviousWord, selectBy<Word, Backward>},
    {SelectNextWord, selectBy<Word, Forward>},
    {SelectPreviousExpression, selectBy<Expression, Backward>},
    {SelectNextExpression, selectBy<Expression, Forward>},
    {SelectPreviousLine, moveByLine<true, Up>},
    {SelectNextLine, moveByLine<true, Down>},
    {SelectLineBeginning, lineBeginning<SelectToThere>},
    {SelectLineEnd, lineEnd<SelectToThere>},
    {SelectCellBeginning, cellEdge<SelectToThere, false>},
    {SelectCellEnd, cellEdge<SelectToThere, true>},
    {ExpandSelection, ::ExpandSelection},
    {FirstChildOfSelection, nothing},
    {SelectAll, ::SelectAll},

    {DeletePrevious, ::DeletePrevious},
    {DeleteNext, ::DeleteNext},
    {DeletePreviousWord, deleteBy<Word, Backward>},
    {DeleteNextWord, deleteBy<Word, Forward>},
    {DeletePreviousExpression, deleteBy<Expression, Backward>},
    {DeleteNextExpression, deleteBy<Expression, Forward>},
    {DeleteLineBeginning, lineBeginning<DeleteToThere>},
    {DeleteLineEnd, lineEnd<DeleteToThere>},
    {DeleteCellBeginning, cellEdge<DeleteToThere, false>},
    {DeleteCellEnd, cellEdge<DeleteToThere, true>},

    {Fraction, structure<FractionTemplate>},
    {Subscript, script<SubscriptTemplate>},
    {Superscript, script<SuperscriptTemplate>},
    {Below, structure<UnderscriptTemplate>},
    {Above, structure<OverscriptTemplate>},
    {Radical, ::Radical},
    {Otherscript, ::Otherscript},
    {Make2D, ::Make2D},

    {NewRow, ::NewRow},
    {NewColumn, ::NewColumn},
    {MakeSelectionSpan, MakeSelectionSpanning},
    {MakeSelectionNotSpan, ::MakeSelectionNotSpan},

    {MovePreviousGraphics, graphics<Backward, false>},
    {MoveNextGraphics, graphics<Forward, false>},
    {MovePreviousGraphicsContents, graphics<Backward, true>},
    {MoveNextGraphicsContents, graphics<Forward, true>},
    {MoveGraphicsBeginning, graphicsEdge<false, GraphicsPlace::Beginning>},
    {MoveGraphicsEnd, graphicsEdge<false, GraphicsPlace::End>},
    {SelectGraphics, graphicsEdge<false, GraphicsPlace::Whole>},
    {MoveGraphicsContentsBeginning, graphicsEdge<true, GraphicsPlace::Beginning>},
    {MoveGraphicsContentsEnd, graphicsEdge<true, GraphicsPlace::End>},
    {SelectGraphicsContents, graphicsEdge<true, GraphicsPlace::Whole>},

    {NudgeLeft, nudge<-1, 0>},
    {NudgeRight, nudge<1, 0>},
    {NudgeUp, nudge<0, -1>},
    {NudgeDown, nudge<0, 1>},
    {RemoveAdjustments, ::RemoveAdjustments},
};

// Of the menus, with numbers far from the others.
constexpr ActionEntry MenuActionTable[] = {
    {CellBalance, balance},
    {CellParenthesize, surround<u'(', u')'>},
    {CellBracket, surround<u'[', u']'>},
    {CellBrace, surround<u'{', u'}'>},
    {CellUnbracket, unbracket},
    {DeleteInvisible, ::DeleteInvisible},
    {ReplaceParent, ::ReplaceParent},
};

constexpr int FirstCommand = int(InsertChar), LastCommand = int(CommandOrOption::Dump);

constexpr auto ActionIndex = [] {
    std::array<EditingAction, LastCommand - FirstCommand + 1> index = {};
    for (ActionEntry const& entry : ActionTable)
        index[std::size_t(int(entry.command) - FirstCommand)] = entry.handler;
    return index;
}();

}

EditingAction FindEditingAction(CommandOrOption command)
{
    const int number = int(command);
    if (number >= FirstCommand && number <= LastCommand)
        return ActionIndex[std::size_t(number - FirstCommand)];
    const auto entry = std::ranges::find(MenuActionTable, command, &ActionEntry::command);
    return entry == std::end(MenuActionTable) ? nullptr : entry->handler;
}

bool IsMovementCommand(CommandOrOption command)
{
    return command >= CommandOrOption::MovePrevious && command <= CommandOrOption::MoveNextPlaceHolder;
}

bool IsSelectionCommand(CommandOrOption command)
{
    return (command >= CommandOrOption::SelectPrevious && command <= CommandOrOption::SelectAll) ||
           command == CommandOrOption::CellBalance;
}

bool MakesStructure(CommandOrOption command)
{
    return UndoTypeOf(command) == UndoType::Structure || command == CommandOrOption::NewRow ||
           command == CommandOrOption::NewColumn || command == CommandOrOption::CellParenthesize ||
           command == CommandOrOption::CellBracket || command == CommandOrOption::CellBrace;
}

UndoType UndoTypeOf(CommandOrOption command)
{
    if (command >= CommandOrOption::DeletePrevious && command <= CommandOrOption::DeleteCellEnd)
        return UndoType::Deleting;
    switch (command) {
    case CommandOrOption::Linebreak:
        return UndoType::Line;
    case CommandOrOption::ShortNameDelimiter:
        return UndoType::Typing;
    case CommandOrOption::Fraction:
    case CommandOrOption::Subscript:
    case CommandOrOption::Superscript:
    case CommandOrOption::Below:
    case CommandOrOption::Above:
    case CommandOrOption::Radical:
    case CommandOrOption::Otherscript:
    case CommandOrOption::Make2D:
        return UndoType::Structure;
    case CommandOrOption::NudgeLeft:
    case CommandOrOption::NudgeRight:
    case CommandOrOption::NudgeUp:
    case CommandOrOption::NudgeDown:
        return UndoType::Moving;
    default:
        return UndoType::Single;
    }
}
