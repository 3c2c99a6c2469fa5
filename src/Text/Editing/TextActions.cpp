#include "Text/Editing/TextActions.h"

#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Text/Editing/HotText.h"
#include "Text/Editing/TextEdits.h"
#include "Text/Editing/TextMotion.h"

#include <algorithm>
#include <iterator>

namespace {

using Command = CommandOrOption;

enum class Way
{
    Move,
    Select,
    Delete
};

// A command that goes by a unit of text, and does something on its way.
struct MotionRow
{
    Command command;
    Way way;
    TextStep step;
};

constexpr TextStep back(TextUnit unit)
{
    return {unit, false};
}
constexpr TextStep ahead(TextUnit unit)
{
    return {unit, true};
}

constexpr MotionRow Motions[] = {
    {Command::MovePrevious, Way::Move, back(TextUnit::Character)},
    {Command::MoveNext, Way::Move, ahead(TextUnit::Character)},
    {Command::MovePreviousWord, Way::Move, back(TextUnit::Word)},
    {Command::MoveNextWord, Way::Move, ahead(TextUnit::Word)},
    {Command::MovePreviousLine, Way::Move, back(TextUnit::Line)},
    {Command::MoveNextLine, Way::Move, ahead(TextUnit::Line)},
    {Command::MoveLineBeginning, Way::Move, back(TextUnit::LineEdge)},
    {Command::MoveLineEnd, Way::Move, ahead(TextUnit::LineEdge)},
    {Command::MoveParagraphBeginning, Way::Move, back(TextUnit::ParagraphEdge)},
    {Command::MoveParagraphEnd, Way::Move, ahead(TextUnit::ParagraphEdge)},
    {Command::MoveCellBeginning, Way::Move, back(TextUnit::TextEdge)},
    {Command::MoveCellEnd, Way::Move, ahead(TextUnit::TextEdge)},

    {Command::SelectPrevious, Way::Select, back(TextUnit::Character)},
    {Command::SelectNext, Way::Select, ahead(TextUnit::Character)},
    {Command::SelectPreviousWord, Way::Select, back(TextUnit::Word)},
    {Command::SelectNextWord, Way::Select, ahead(TextUnit::Word)},
    {Command::SelectPreviousExpression, Way::Select, back(TextUnit::Expression)},
    {Command::SelectPreviousLine, Way::Select, back(TextUnit::Line)},
    {Command::SelectNextLine, Way::Select, ahead(TextUnit::Line)},
    {Command::SelectLineBeginning, Way::Select, back(TextUnit::LineEdge)},
    {Command::SelectLineEnd, Way::Select, ahead(TextUnit::LineEdge)},
    {Command::SelectParagraphBeginning, Way::Select, back(TextUnit::ParagraphEdge)},
    {Command::SelectParagraphEnd, Way::Select, ahead(TextUnit::ParagraphEdge)},
    {Command::SelectCellBeginning, Way::Select, back(TextUnit::TextEdge)},
    {Command::SelectCellEnd, Way::Select, ahead(TextUnit::TextEdge)},

    {Command::DeletePreviousWord, Way::Delete, back(TextUnit::Word)},
    {Command::DeleteNextWord, Way::Delete, ahead(TextUnit::Word)},
    {Command::DeleteLineBeginning, Way::Delete, back(TextUnit::LineEdge)},
    {Command::DeleteLineEnd, Way::Delete, ahead(TextUnit::LineEdge)},
    {Command::DeleteParagraphBeginning, Way::Delete, back(TextUnit::ParagraphEdge)},
    {Command::DeleteParagraphEnd, Way::Delete, ahead(TextUnit::ParagraphEdge)},
    {Command::DeleteCellBeginning, Way::Delete, back(TextUnit::TextEdge)},
    {Command::DeleteCellEnd, Way::Delete, ahead(TextUnit::TextEdge)},
};

bool fail(TextSelection& selection, bool isForward)
{
    selection.limit = isForward ? TextLimit::End : TextLimit::Start;
    return false;
}

// A step that ends where nothing may be selected is made and moves nothing.
void place(StyledText const& text, TextSelection& selection, int fixed, int moving)
{
    if (!IsSelectableAt(text, moving))
        return;
    if (fixed == moving)
        selection.setCaret(moving);
    else
        selection.setRange(fixed, moving);
}

bool meetsCell(StyledText const& text, TextSelection& selection, int from, TextStep step)
{
    TextObject const* const object = text.objectAt(step.isForward ? from : from - 1);
    if (step.unit != TextUnit::Character || !object || !object->cell())
        return false;
    selection.limit = step.isForward ? TextLimit::CellAhead : TextLimit::CellBehind;
    return true;
}

bool moveOnce(StyledText const& text, TextSelection& selection, TextStep step)
{
    const int from = step.isForward ? selection.end : selection.start;
    if (step.unit == TextUnit::Character && !selection.isCaret()) {
        selection.setCaret(from);
        return true;
    }
    if (meetsCell(text, selection, from, step))
        return true;
    const int to = StepFrom(text, from, step);
    if (to < 0)
        return fail(selection, step.isForward);
    place(text, selection, to, to);
    return true;
}

bool selectOnce(StyledText const& text, TextSelection& selection, TextStep step)
{
    if (selection.isCaret())
        selection.startMoves = !step.isForward;
    const bool isShrinking = selection.startMoves == step.isForward;
    const int fixed = selection.fixedEnd();
    int to = StepFrom(text, selection.movingEnd(), step, isShrinking);
    if (to < 0 && step.unit == TextUnit::Line)
        to = step.isForward ? text.length() : 0;
    if (to < 0 || to == selection.movingEnd())
        return fail(selection, step.isForward);
    // By words a range shrinks to nothing before it grows on the other side.
    const bool stopsAtFixedEnd = isShrinking && step.unit == TextUnit::Word;
    if (stopsAtFixedEnd)
        to = step.isForward ? std::min(to, fixed) : std::max(to, fixed);
    place(text, selection, fixed, to);
    return true;
}

// All that is selected goes, and what the unit adds to it.
bool deleteUnit(StyledText& text, TextSelection& selection, TextStep step, int count)
{
    TextSelection widened = selection;
    widened.startMoves = !step.isForward;
    while (count-- > 0 && selectOnce(text, widened, step)) {
    }
    widened.start = std::min(widened.start, selection.start);
    widened.end = std::max(widened.end, selection.end);
    if (!DeleteSelection(text, widened))
        return false;
    selection = widened;
    return true;
}

int runMotion(MotionRow const& row, StyledText& text, TextSelection& selection, int count)
{
    if (row.way == Way::Delete)
        return deleteUnit(text, selection, row.step, count) ? count : 0;
    const auto once = row.way == Way::Move ? moveOnce : selectOnce;
    int done = 0;
    while (done < count && selection.limit == TextLimit::None && once(text, selection, row.step))
        ++done;
    // Only characters and lines leave the rest to the cell around.
    const bool canLeave = row.step.unit == TextUnit::Character || row.step.unit == TextUnit::Line;
    return canLeave ? done : count;
}

int deleteCharacters(StyledText& text, TextSelection& selection, bool isForward, int count)
{
    int done = 0;
    if (!selection.isCaret()) {
        if (!DeleteSelection(text, selection))
            return 0;
        ++done;
    }
    while (done < count) {
        TextObject const* const object = text.objectAt(isForward ? selection.start : selection.start - 1);
        if (object && object->cell() && object->isDeletable()) {
            selection.limit = isForward ? TextLimit::CellAhead : TextLimit::CellBehind;
            return done + 1;
        }
        if (!DeleteCharacter(text, selection, isForward))
            break;
        ++done;
    }
    return done;
}

int deletePrevious(StyledText& text, TextSelection& selection, int count)
{
    return deleteCharacters(text, selection, false, count);
}

int deleteNext(StyledText& text, TextSelection& selection, int count)
{
    return deleteCharacters(text, selection, true, count);
}

// Behind a link typing goes on in plain text.
int moveExpressionEnd(StyledText& text, TextSelection& selection, int count)
{
    FormatRuns const& runs = text.runs();
    const int run = runs.indexAt(selection.start);
    const int end = HotCellStyle(runs[run].style) ? runs.endOf(run) : selection.start;
    selection.setCaret(end);
    selection.typing = FormatBehindLink(text, end);
    return count;
}

// Of a formula beside the caret before the words around it.
int expandSelection(StyledText& text, TextSelection& selection, int)
{
    if (selection.isCaret() && (meetsCell(text, selection, selection.start, back(TextUnit::Character)) ||
                                meetsCell(text, selection, selection.end, ahead(TextUnit::Character))))
        return 1;
    if (selection.start == 0 && selection.end == text.length())
        return 0;
    selection.setRange(0, text.length());
    return 1;
}

template <Unicode Character>
int typeCharacter(StyledText& text, TextSelection& selection, int count)
{
    return TypeText(text, selection, std::u16string(std::size_t(std::max(count, 0)), Character)) ? count : 0;
}

int linebreak(StyledText& text, TextSelection& selection, int count)
{
    int done = 0;
    while (done < count && TypeLinebreak(text, selection))
        ++done;
    return done;
}

struct ActionRow
{
    Command command;
    int (*run)(StyledText& text, TextSelection& selection, int count);
};

constexpr ActionRow Actions[] = {
    {Command::DeletePrevious, deletePrevious},
    {Command::DeleteNext, deleteNext},
    {Command::MoveExpressionEnd, moveExpressionEnd},
    {Command::ExpandSelection, expandSelection},
    {Command::Tab, typeCharacter<u'\t'>},
    {Command::Linebreak, linebreak},
    {Command::ShortNameDelimiter, typeCharacter<AliasDelimiterCharacter>},
};

}

int RunTextAction(CommandOrOption command, StyledText& text, TextSelection& selection, int count)
{
    selection.limit = TextLimit::None;
    if (const auto row = std::ranges::find(Motions, command, &MotionRow::command); row != std::end(Motions))
        return runMotion(*row, text, selection, count);
    const auto row = std::ranges::find(Actions, command, &ActionRow::command);
    return row == std::end(Actions) ? 0 : row->run(text, selection, count);
}

std::u16string_view TextPassedOver(StyledText const& text, TextSelection const& before,
                                   TextSelection const& after)
{
    if (after.end != before.end)
        return text.text(std::min(before.end, after.end), std::max(before.end, after.end));
    if (after.start != before.start)
        return text.text(std::min(before.start, after.start), std::max(before.start, after.start));
    return after.isCaret() && after.start > 0 ? text.text(after.start - 1, after.start)
                                              : std::u16string_view();
}
