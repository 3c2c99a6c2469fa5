#include "Text/Editing/TextEdits.h"

#include "Boxes/CellServices.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Text/Editing/HotText.h"
#include "Text/Editing/TextMotion.h"
#include "Text/Editing/Typing.h"

namespace {

bool mayDelete(StyledText const& text, TextSelection const& selection)
{
    return selection.isCaret() || text.isDeletable(selection.start, selection.end);
}

// Whoever writes in a link goes on in it, until the caret moves.
bool isOfLink(TextFormat const& format)
{
    return GetCellStyleBool(format.style, StyleOption::IActive);
}

// What the line before the caret begins with. The first one sets no example.
std::u16string_view indentBefore(StyledText const& text, int caret)
{
    const int start = StepFrom(text, caret, {TextUnit::ParagraphEdge, false});
    int end = start;
    while (start > 0 && end < caret &&
           (text.text()[std::size_t(end)] == ' ' || text.text()[std::size_t(end)] == '\t'))
        ++end;
    return text.text(start, end);
}

}

TextFormat TypingFormat(StyledText const& text, TextSelection const& selection)
{
    if (selection.typing)
        return *selection.typing;
    if (!selection.isCaret())
        return text.typingFormat(selection.start + 1);
    // Behind a formula go on the words before it, which may be bold.
    const std::u16string_view before = text.text(0, selection.start);
    const std::size_t word = before.find_last_not_of(ObjectCharacter) + 1;
    const bool isInLine = word > 0 && before[word - 1] != u'\n' && before[word - 1] != u'\r';
    const int place = isInLine ? int(word) : selection.start;
    return IsBehindLink(text, place) ? FormatBehindLink(text, place) : text.typingFormat(place);
}

bool DeleteSelection(StyledText& text, TextSelection& selection)
{
    if (selection.isCaret() || !mayDelete(text, selection))
        return false;
    const TextFormat format = TypingFormat(text, selection);
    text.remove(selection.start, selection.end);
    selection.setCaret(selection.start);
    selection.typing = format;
    return true;
}

bool DeleteCharacter(StyledText& text, TextSelection& selection, bool isForward)
{
    const int caret = selection.start;
    const int other = StepFrom(text, caret, {TextUnit::Character, isForward});
    if (other < 0)
        return false;
    const int start = std::min(caret, other), end = std::max(caret, other);
    if (!text.isDeletable(start, end))
        return false;
    const int run = text.runs().indexAt(start);
    const bool isWholeRun = text.runs()[run].start == start && text.runs().endOf(run) == end;
    const TextFormat format = text.typingFormat(end);
    text.remove(start, end);
    selection.setCaret(start);
    if (!isForward && (isWholeRun || isOfLink(format)))
        selection.typing = format;
    return true;
}

bool InsertText(StyledText& text, TextSelection& selection, std::u16string_view characters)
{
    if (characters.empty() || !mayDelete(text, selection))
        return false;
    const TextFormat format = TypingFormat(text, selection);
    const int start = selection.start;
    text.replace(start, selection.end, characters, format);
    selection.setCaret(start + int(characters.size()));
    if (isOfLink(format))
        selection.typing = format;
    return true;
}

bool InsertStyledText(StyledText& text, TextSelection& selection, StyledText const& inserted)
{
    if (inserted.isEmpty() || !mayDelete(text, selection))
        return false;
    const int start = selection.start;
    text.replace(start, selection.end, inserted);
    selection.setCaret(start + inserted.length());
    return true;
}

bool InsertObject(StyledText& text, TextSelection& selection, std::unique_ptr<TextObject> object)
{
    if (!mayDelete(text, selection))
        return false;
    const TextFormat format = TypingFormat(text, selection);
    text.remove(selection.start, selection.end);
    text.insert(selection.start, std::move(object), format);
    selection.setCaret(selection.start + 1);
    return true;
}

bool TypeText(StyledText& text, TextSelection& selection, std::u16string_view characters)
{
    if (!InsertText(text, selection, characters))
        return false;
    ConvertTypedText(text, selection);
    return true;
}

bool TypeLinebreak(StyledText& text, TextSelection& selection)
{
    std::u16string inserted = u"\n";
    if (text.settings().indentsNewLines)
        inserted += indentBefore(text, selection.start);
    return TypeText(text, selection, inserted);
}

void ChangeSelectedFormat(StyledText& text, TextSelection& selection,
                          std::function<void(TextRun&)> const& changeRun)
{
    if (!selection.isCaret())
        text.changeFormat(selection.start, selection.end, changeRun);
    TextRun typed = {TypingFormat(text, selection), selection.start, {}};
    changeRun(typed);
    if (selection.isCaret())
        selection.typing = typed;
}

void StyleSelectedText(StyledText& text, TextSelection& selection, TextStyleChange const& change)
{
    EvaluationContext context(text.owner);
    ChangeSelectedFormat(text, selection, [&](TextRun& run) {
        if (run.object)
            run.object->applyStyle(change);
        if (change.name || change.removesName)
            run.styleName = change.name;
        if (change.style) {
            CellStyle* const around =
                change.around ? CombineNamedStyle(context, change.around, run.styleName) : nullptr;
            run.style = CombineCellStyles(&context, run.style, change.style, around,
                                          StyleCombination::BothValues, true);
        }
        if (change.values)
            run.style = MergeCellStyleValues(run.style, change.values);
    });
}
