#include "Cells/Styled/TextFormulas.h"

#include "Boxes/Box.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Cells/CellContent.h"
#include "Cells/CellKinds.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/InlineCell.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Styled/FormulaWords.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/EditingActions.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NoLoopScope.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/CharacterSyntax.h"
#include "Text/Editing/TextActions.h"
#include "Text/Editing/TextEdits.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <string>
#include <vector>

namespace {

constexpr CommandOrOption FormulaCommands[] = {
    CommandOrOption::Superscript, CommandOrOption::Subscript, CommandOrOption::Fraction,
    CommandOrOption::Radical,     CommandOrOption::Above,     CommandOrOption::Below,
    CommandOrOption::NewColumn,   CommandOrOption::NewRow,    CommandOrOption::Make2D,
};

bool isForTable(CommandOrOption command)
{
    return command == CommandOrOption::NewColumn || command == CommandOrOption::NewRow;
}

bool isInTable(Cell const& cell)
{
    for (Cell const* each = &cell; each && each->isInline(); each = each->parentCell)
        if (Box* const box = each->inlinePlacement->box;
            box && box->findAncestorOfType(BoxTypeNumber::GridBox))
            return true;
    return false;
}

// How much of it the command takes: all, or the operand at its end.
enum class Takes
{
    All,
    LastOperand
};

// One Undo takes it back together with what was done to the text.
void continueInside(Cell& cell, std::u16string const& typed, CommandOrOption command, Takes takes)
{
    LayoutCell(OutermostCell(cell));
    const auto select = [&](Takes part) {
        const int end = CellScope(cell).shown().length();
        SelectContent(cell.notebook(), cell, part == Takes::All ? 0 : end, end);
    };
    select(typed.empty() ? takes : Takes::All);
    const auto change = [&](auto const& edit) {
        EditCell(cell, UndoType::Typing, [&](CellContent& content, ContentSelection& selection) {
            edit(content, selection);
            return true;
        });
        LayoutCell(OutermostCell(cell));
    };
    if (!typed.empty()) {
        change(
            [&](CellContent& content, ContentSelection& selection) { content.typeText(selection, typed); });
        if (takes == Takes::All)
            select(takes);
    }
    change(
        [&](CellContent& content, ContentSelection& selection) { content.doCommand(selection, command, 1); });
    if (command == CommandOrOption::Make2D && !typed.empty()) {
        const int end = CellScope(cell).shown().length();
        SelectContent(cell.notebook(), cell, end, end);
    }
}

void continueLater(Cell& cell, std::u16string typed, CommandOrOption command, Takes takes = Takes::All)
{
    NoLoopScope::afterwards(
        [inside = LiveRef<Cell>(cell), typed = std::move(typed), command, takes, place = UserPlace::now()] {
            const UserPlace user(place);
            if (inside)
                continueInside(*inside, typed, command, takes);
        });
}

Cell* formulaAt(StyledText const& text, int place)
{
    TextObject* const object = text.objectAt(place);
    EmbeddedCell* const inside = object ? object->cell() : nullptr;
    return inside && inside->cell().type == CellType::Typeset ? &inside->cell() : nullptr;
}

std::u16string outlineOf(Cell& formula, int end = std::numeric_limits<int>::max())
{
    const CellScope scope(formula);
    Box const* const boxes = scope.shown().boxTree();
    return boxes ? OutlineOf(*boxes, end) : std::u16string();
}

// Formulas in the line belong to it as what they show.
std::u16string shownAt(StyledText const& text, int place)
{
    Cell* const formula = formulaAt(text, place);
    return formula ? outlineOf(*formula) : std::u16string(text.text(place, place + 1));
}

// All of a text, and a part of it.
struct ShownCode
{
    ShownCode(StyledText const& code, int partStart, int partEnd)
    {
        for (int place = 0; place < code.length(); ++place) {
            text += shownAt(code, place);
            places.resize(text.size(), place);
            if (place < partStart)
                start = int(text.size());
            if (place < partEnd)
                end = int(text.size());
        }
    }

    std::u16string text;
    std::vector<int> places; // in the code, of each character
    int start = 0, end = 0;
};

// A line up to there, and `more` of the formula there.
struct LineOfCode
{
    LineOfCode(StyledText const& code, int end, std::u16string_view more = {})
    {
        const std::u16string_view before = code.text(0, end);
        const std::size_t lineEnd = before.find_last_of(u"\n\r");
        for (int i = lineEnd == before.npos ? 0 : int(lineEnd) + 1; i < end; ++i) {
            text += shownAt(code, i);
            places.resize(text.size(), i);
        }
        text += more;
        places.resize(text.size() + 1, end);
    }

    // Of all that an open bracket holds at its end: a matrix has all of (-1 for its first entry.
    std::size_t entryLength() const { return LastOperandOf(text).empty() ? 0 : LastEntryOf(text).size(); }

    std::u16string text;
    std::vector<int> places; // in the code, of each character
};

// Where the operand begins that ends there, or behind `more` of the formula there.
int startOfOperand(StyledText const& text, int end, CommandOrOption command, std::u16string_view more = {})
{
    const LineOfCode line(text, end, more);
    const std::size_t operand =
        (command == CommandOrOption::Fraction ? LastQuotientOf(line.text) : LastOperandOf(line.text)).size();
    return line.places[line.text.size() - std::max(operand, isForTable(command) ? line.entryLength() : 0)];
}

// Of code in whatever language only what the command is meant for; of other text the word, and what signs
// connect with it.
Takes selectWhatStandsBefore(Cell const& cell, StyledText& text, TextSelection& selection,
                             CommandOrOption command)
{
    if (cell.isOn(StyleOption::Evaluatable)) {
        const int operand = startOfOperand(text, selection.end, command);
        // Of a sum or an integral the sign itself takes limits alone.
        const std::u16string_view before = text.text(operand, selection.end);
        LexicalClass const* const sign = before.size() == 1 ? LexicalClassFor(before[0]) : nullptr;
        if (command == CommandOrOption::Fraction && sign && sign->marked)
            return Takes::All;
        int start = operand;
        // The 2 of 2x goes with it: languages that write f(x) need a sign there, which formulas do without.
        for (int next; (next = startOfOperand(text, start, command)) < start;)
            start = next;
        selection.setRange(selection.end, start);
        const std::u16string_view taken = text.text(selection.start, selection.end);
        const bool isOne =
            start == operand && taken.find(ObjectCharacter) == taken.npos && !BeginsWithPath(taken);
        return isOne || isForTable(command) ? Takes::All : Takes::LastOperand;
    }
    const std::u16string_view before = text.text(0, selection.end);
    selection.setRange(selection.end, int(StartOfFormulaInWords(before, isForTable(command))));
    return Takes::LastOperand;
}

// The bracket of a call looks raised together with its function, so it is.
void takeInFunction(Cell const& cell, StyledText const& text, TextSelection& selection,
                    CommandOrOption command)
{
    const std::u16string_view selected = text.text(selection.start, selection.end);
    const bool isScript = command == CommandOrOption::Superscript || command == CommandOrOption::Subscript;
    if (isScript && IsOtherLanguage(cell.style()) &&
        (selected.starts_with(u'(') || selected.starts_with(u'[')))
        selection.setRange(selection.end,
                           std::min(startOfOperand(text, selection.end, command), selection.start));
}

// That connects it with what stands before. Among words the minus of "at -b" is that of b, and "a-b" and
// "a - b" are differences.
bool beginsWithSign(StyledText const& text, TextSelection const& selection)
{
    const std::u16string_view all = text.text(), signs = u"+-";
    const std::size_t sign = all.find_first_not_of(u' ', std::size_t(selection.start));
    const std::size_t end = std::size_t(selection.end);
    return sign < end && signs.find(all[sign]) != signs.npos &&
           (sign > 0 && all[sign - 1] == u' ') == (sign + 1 < end && all[sign + 1] == u' ');
}

constexpr std::u16string_view ScriptSigns = u"^_";

// Such as the (-E of e^(-E, perhaps behind a sign.
bool beginsWithOpenBracket(std::u16string_view script)
{
    script.remove_prefix(std::min(script.find_first_not_of(u"+-"), script.size()));
    for (std::size_t end = script.size(); end > 0; --end) {
        end -= InsideOpenBracket(script.substr(0, end)).size();
        if (end <= 1)
            return end == 1;
    }
    return false;
}

// Among words, too, ^ raises and _ lowers, once a formula is made of them. What comes into a bracket that is
// still open could not follow it there.
BoxSlot boxesOfWords(std::u16string_view words, CellStyle* style)
{
    const auto isOther = [](char16_t c) { return c == u'\\' || c == u'"' || IsLinearSyntaxCharacter(c); };
    const auto isSign = [](char16_t c) { return ScriptSigns.find(c) != ScriptSigns.npos; };
    if (std::ranges::none_of(words, isSign) || isSign(words.front()) || isSign(words.back()) ||
        std::ranges::any_of(words, isOther))
        return CreateBoxFromText(words, style, true);
    std::u16string spelled = u"\\!\\(";
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (isSign(words[i]) && !beginsWithOpenBracket(words.substr(i + 1)))
            spelled += u'\\';
        spelled += words[i];
    }
    return CreateBoxFromText(spelled + u"\\)", style, true);
}

// An operator with scripts of its own, as in ∇^2 and ∫_0^1. Linear syntax raises operands alone.
struct OperatorWithScripts
{
    explicit OperatorWithScripts(std::u16string_view words)
    {
        LexicalClass const* const info = words.front() > u'\x7F' ? LexicalClassFor(words.front()) : nullptr;
        if (!info || !info->expectsOperandAfter() || info->opens())
            return;
        length = 1;
        for (std::u16string_view* script : {&first, &second}) {
            const std::u16string_view rest = words.substr(length);
            const bool isSign = rest.size() > 1 && ScriptSigns.find(rest[0]) != ScriptSigns.npos;
            const std::size_t end = isSign ? 1 + lengthOfScript(rest.substr(1)) : 1;
            if (end == 1 || (!first.empty() && first[0] == rest[0]))
                break;
            *script = rest.substr(0, end);
            length += end;
        }
    }
    BoxSlot boxes(std::u16string_view words, CellStyle* style) const
    {
        const bool isRaisedFirst = first[0] == u'^';
        std::vector<BoxSlot> parts;
        parts.push_back(MakeScannedToken(words.substr(0, 1), LexicalClassFor(words.front())));
        for (std::u16string_view const script :
             {isRaisedFirst ? second : first, isRaisedFirst ? first : second})
            if (!script.empty())
                parts.push_back(CreateBoxFromText(script.substr(1), style, true));
        return CreateBox(!second.empty() ? BoxTypeNumber::SubsuperscriptBox
                         : isRaisedFirst ? BoxTypeNumber::SuperscriptBox
                                         : BoxTypeNumber::SubscriptBox,
                         parts);
    }

    std::u16string_view first, second; // with their signs
    std::size_t length = 0;

private:
    // A name or number, perhaps behind a minus, or what is in brackets.
    static std::size_t lengthOfScript(std::u16string_view rest)
    {
        if (rest[0] == u'(')
            return rest.find(u')') + 1;
        const std::size_t start = rest[0] == u'-' && rest.size() > 1 ? 1 : 0;
        const LexedToken token = LexToken(LineStartLexicalClass, rest.substr(start), nullptr);
        return token.info->type() == OperandToken ? start + std::size_t(token.length) : 0;
    }
};

// Of a part of a text with formulas in it; null where something else stands among them.
BoxSlot boxesOf(Cell& cell, StyledText const& text, int start, int end)
{
    const bool isCode = cell.isOn(StyleOption::Evaluatable);
    std::vector<BoxSlot> parts;
    for (int i = start; i < end;) {
        if (Cell* const formula = formulaAt(text, i)) {
            parts.push_back(CellScope(*formula).shown().asBoxes());
            ++i;
            continue;
        }
        const std::u16string_view rest = text.text(i, end);
        std::u16string_view characters = rest.substr(0, rest.find(ObjectCharacter));
        if (characters.empty())
            return nullptr;
        if (!isCode) {
            if (const OperatorWithScripts found(characters); !found.first.empty()) {
                parts.push_back(found.boxes(characters, cell.style()));
                i += int(found.length);
                continue;
            }
            std::size_t end = 1;
            while (end < characters.size() && OperatorWithScripts(characters.substr(end)).first.empty())
                ++end;
            characters = characters.substr(0, end);
        }
        std::u16string words(characters);
        if (!isCode && words.starts_with(u' ')) {
            parts.push_back(MakeSpaceToken()); // reading a single letter drops it, and n k would be one name
            words.erase(0, 1);
        }
        if (!words.empty())
            parts.push_back(isCode ? CreateBoxFromText(words, cell.style(), true)
                                   : boxesOfWords(words, cell.style()));
        i += int(characters.size());
    }
    BoxSlot row = CreateBox(BoxTypeNumber::RowBox, parts);
    ReadRowsAgain(row, cell.style());
    return row;
}

// The selection becomes one formula; null, after a message, when it cannot.
Cell* joinIntoFormula(Cell& cell, StyledText& text, TextSelection& selection)
{
    BoxSlot boxes = boxesOf(cell, text, selection.start, selection.end);
    if (!boxes) {
        ReportError(TextResource::cellCannotDoThat);
        return nullptr;
    }
    CellOwner formula = MakeFormulaCell(cell, TypingFormat(text, selection), std::move(boxes));
    Cell* const made = formula.get();
    return InsertObject(text, selection, MakeCellInText(std::move(formula))) ? made : nullptr;
}

// The text that a formula is written in, and its place there; no text for any other formula.
struct TextAround
{
    explicit TextAround(Cell const& formula) : cell(formula.isInline() ? formula.parentCell : nullptr)
    {
        if (!cell || cell->type != CellType::Text)
            return;
        text = CellScope(*cell).shown().styledText();
        while (text && place < text->length() && formulaAt(*text, place) != &formula)
            ++place;
        if (text && place == text->length())
            text = nullptr;
    }

    // With what stands between there and it.
    LiveRef<Cell> join(int start) const
    {
        LiveRef<Cell> joined;
        const int end = place + 1;
        SelectContent(cell->notebook(), *cell, end, end); // where Undo leaves the caret
        EditCell(*cell, UndoType::Single, [&](CellContent& content, ContentSelection& selection) {
            TextSelection& selected = static_cast<TextContentSelection&>(selection).place;
            selected.setRange(end, start);
            joined = joinIntoFormula(*cell, *content.styledText(), selected);
            return bool(joined);
        });
        if (joined)
            LayoutCell(OutermostCell(*joined));
        return joined;
    }

    Cell* cell;
    StyledText const* text = nullptr;
    int place = 0;
};

struct CodeAround : TextAround
{
    explicit CodeAround(Cell const& formula) : TextAround(formula)
    {
        if (text && !cell->isOn(StyleOption::Evaluatable))
            text = nullptr;
    }
};

std::u16string withoutBlanks(std::u16string text)
{
    std::erase(text, u' ');
    return text;
}

// Those at the ends of a selection stand between words.
void leaveOutBlanks(StyledText const& text, TextSelection& selection)
{
    const std::u16string_view selected = text.text(selection.start, selection.end);
    const std::size_t first = selected.find_first_not_of(u' ');
    if (first != selected.npos)
        selection.setRange(selection.start + int(selected.find_last_not_of(u' ')) + 1,
                           selection.start + int(first));
}

bool isOneOperand(Box const& boxes)
{
    const std::u16string outline = OutlineOf(*StripWrapperBoxes(&boxes), std::numeric_limits<int>::max());
    return LastOperandOf(outline).size() == outline.size();
}

// Formulas of this program's own language know no 2.5e-3.
std::u16string withPowersOfTen(std::u16string typed)
{
    const std::size_t mark = typed.find_first_of(u"eE");
    const bool isNumber = mark != typed.npos && mark > 0 && typed.find_first_not_of(u"0123456789.") == mark &&
                          mark + 1 < typed.size() &&
                          typed.find_first_not_of(u"0123456789", mark + 2) == typed.npos;
    return isNumber ? typed.replace(mark, 1, u"*10^") : typed;
}

}

bool MayHoldCells(Cell const& cell)
{
    if (cell.textForm)
        ReportError(TextResource::noInlineCellInTextView);
    else if (!cell.isOn(StyleOption::AllowInlineCells))
        ReportError(TextResource::inlineCellsNotAllowed);
    else
        return true;
    return false;
}

CellOwner MakeFormulaCell(Cell& around, TextFormat const& format, BoxSlot boxes)
{
    CellOwner cell = CellOwner::make(around.notebook(), nullptr, CellType::Typeset);
    cell->inlinePlacement = std::make_unique<InlinePlacement>();
    cell->inlinePlacement->style = format.style;
    // Files keep no format of a cell in a text but the cell's own.
    if (!GetCellStyleBool(format.style, StyleOption::IActive)) {
        cell->styleName = format.styleName;
        cell->setOwnStyle(MergeCellStyleValues(cell->ownStyle(), format.style));
    }
    cell->parentCell = &around;
    cell->content = boxes ? std::make_unique<TypesetContent>(*cell, std::move(boxes))
                          : KindOfCellType(CellType::Typeset).makeEmpty(*cell);
    return cell;
}

bool IsOnlyCharacters(StyledText const& text, TextSelection const& selection)
{
    if (text.text(selection.start, selection.end).find(ObjectCharacter) == std::u16string_view::npos)
        return true;
    ReportError(TextResource::cellCannotDoThat);
    return false;
}

bool IsFormulaCommand(CommandOrOption command)
{
    return std::ranges::find(FormulaCommands, command) != std::end(FormulaCommands);
}

int TypeFormulaInText(Cell& cell, StyledText& text, TextSelection& selection, CommandOrOption command,
                      int count)
{
    if (isForTable(command) && isInTable(cell))
        return 0;
    if (!MayHoldCells(cell))
        return count;
    const bool isCode = cell.isOn(StyleOption::Evaluatable);
    if (!isCode)
        leaveOutBlanks(text, selection);
    const TextSelection selected = selection;
    bool needsPlus = false;
    if (command != CommandOrOption::Make2D &&
        (isCode ? !selection.isCaret() : beginsWithSign(text, selection))) {
        const ShownCode code(text, selection.start, selection.end);
        const SelectedOperand operand = OperandIn(code.text, code.start, code.end);
        if (operand.range.length > 0)
            selection.setRange(code.places[std::size_t(operand.range.end()) - 1] + 1,
                               code.places[std::size_t(operand.range.start)]);
        needsPlus = operand.needsPlus;
    }
    if (isCode)
        takeInFunction(cell, text, selection, command);
    // By themselves a formula and the root of code begin empty; the others take what stands before them.
    const bool beginsEmpty =
        command == CommandOrOption::Make2D || (isCode && command == CommandOrOption::Radical);
    const Takes takes = selection.isCaret() && !beginsEmpty
                            ? selectWhatStandsBefore(cell, text, selection, command)
                            : Takes::All;
    const auto goOnIn = [&, start = selection.start](Cell& formula, std::u16string words, Takes taken) {
        if (needsPlus) {
            selection.setCaret(start);
            InsertText(text, selection, u"+");
            selection.setCaret(selection.end + 1);
        }
        continueLater(formula, std::move(words), command, taken);
    };
    if (Cell* const only = selection.length() == 1 ? formulaAt(text, selection.start) : nullptr) {
        if (command == CommandOrOption::Make2D) { // ends what has begun
            selection.setCaret(selection.end);
            return count;
        }
        only->parentCell = &cell; // it may have come without being laid out since
        goOnIn(*only, {}, takes);
        return count;
    }
    std::u16string typed(text.text(selection.start, selection.end));
    const bool hasStructures = typed.find(ObjectCharacter) != typed.npos ||
                               (!isCode && typed.find_first_of(ScriptSigns) != typed.npos);
    if (hasStructures) {
        if (Cell* const joined = joinIntoFormula(cell, text, selection)) {
            const bool isBegun = command == CommandOrOption::Make2D;
            joined->inlinePlacement->takesWords = isBegun;
            goOnIn(*joined, {}, isBegun ? Takes::LastOperand : takes); // it goes on behind them
        } else {
            selection.setCaret(selected.end); // what is typed next would replace all of it
        }
        return count;
    }
    CellOwner formula = MakeFormulaCell(cell, TypingFormat(text, selection));
    if (command == CommandOrOption::Make2D)
        formula->inlinePlacement->takesWords = true;
    else
        formula->inlinePlacement->words = typed;
    if (!IsOtherLanguage(cell.style()))
        typed = withPowersOfTen(std::move(typed));
    ExprObject const* const style = GetCellStyleExpr(cell.style(), StyleOption::DefaultNewInlineCellStyle);
    formula->setOwnStyle(ReadCellStyleFromExprs({&style, 1}, formula->ownStyle(), {cell}));
    const LiveRef<Cell> made = *formula;
    if (InsertObject(text, selection, MakeCellInText(std::move(formula))))
        goOnIn(*made, std::move(typed), takes);
    return count;
}

bool EndsAtWords(Cell const& formula)
{
    return formula.isInline() && !formula.inlinePlacement->takesWords && formula.parentCell &&
           formula.parentCell->type == CellType::Text && !formula.parentCell->isOn(StyleOption::Evaluatable);
}

void TakeBackFormula(Cell& formula)
{
    if (!formula.isInline() || formula.inlinePlacement->takesWords || !formula.parentCell ||
        formula.parentCell->type != CellType::Text)
        return;
    std::u16string words = formula.inlinePlacement->words;
    {
        const CellScope scope(formula);
        CellContent const& content = scope.shown();
        if (content.dataSize() == 0)
            words.clear();
        const std::u16string outline = outlineOf(formula);
        // A structure is one letter in the outline, and longer than that. Formulas have a blank in 2x.
        const bool areLeft =
            withoutBlanks(outline) == withoutBlanks(words) && int(outline.size()) == content.length();
        if (words.empty() ? content.dataSize() != 0 : !areLeft)
            return;
    }
    Cell& around = *formula.parentCell;
    const ContentSelection::Range place = CellScope(around).shown().rangeOfInlineCell(formula);
    SelectContent(around.notebook(), around, place.start, place.end);
    EditCell(around, UndoType::Deleting, [&](CellContent& content, ContentSelection& selection) {
        StyledText& text = *content.styledText();
        TextSelection& formulaPlace = static_cast<TextContentSelection&>(selection).place;
        return words.empty() ? DeleteSelection(text, formulaPlace) : InsertText(text, formulaPlace, words);
    });
}

void GoBackIntoFormula(Cell& text)
{
    Notebook& notebook = text.notebook();
    const ContentSelection::Range place = notebook.selection.content->range();
    StyledText const* const characters = CellScope(text).shown().styledText();
    if (!characters || !place.isCaret())
        return;
    const std::u16string_view before = characters->text(0, place.end);
    std::size_t behind = before.size(); // no letter stands among the marks
    while (behind > 0 && before[behind - 1] != ObjectCharacter && !IsASCIILetter(before[behind - 1]))
        --behind;
    const std::size_t object = behind - 1;
    Cell* const formula = object == before.npos ? nullptr : formulaAt(*characters, int(object));
    const std::u16string marks(before.substr(object + 1));
    if (!formula || formula->inlinePlacement->marksBehind != marks)
        return;
    const auto edit = [&](Cell& cell, int start, int end, auto const& change) {
        SelectContent(notebook, cell, start, end);
        if (!marks.empty())
            EditCell(cell, UndoType::Deleting, change);
    };
    edit(text, int(object) + 1, place.end, [](CellContent& content, ContentSelection& selection) {
        return content.doCommand(selection, CommandOrOption::DeletePrevious, 1) == 0;
    });
    const int end = CellScope(*formula).shown().length();
    edit(*formula, end, end, [&](CellContent& content, ContentSelection& selection) {
        content.typeText(selection, marks);
        return true;
    });
}

void TakeOperandIntoFormula(Cell& formula, int caret, CommandOrOption command)
{
    const TextAround around(formula);
    if (!around.text)
        return;
    Notebook& notebook = around.cell->notebook();
    // A table takes all that the bracket holds, also where that stands in the text.
    const int entryEnd =
        isForTable(command)
            ? EndOfOpenEntry(static_cast<BoxSelection const&>(*notebook.selection.content).boxes)
            : -1;
    const int takenEnd = std::max(entryEnd, caret);
    const std::u16string before = outlineOf(formula, takenEnd);
    // Among words that is a bracket alone, and the table behind it.
    if (!around.cell->isOn(StyleOption::Evaluatable) && entryEnd < 0 &&
        before.find_last_of(u")]}") + 1 != before.size())
        return;
    const bool isEntry = entryEnd >= 0 && !before.empty() &&
                         LineOfCode(*around.text, around.place, before).entryLength() >= before.size();
    // All of a quotient is divided, also where it begins in front of the formula or of a bracket there.
    const std::u16string_view rest =
        std::u16string_view(before).substr(0, before.size() - LastQuotientOf(before).size());
    const bool isDivisor = command == CommandOrOption::Fraction &&
                           (rest.empty() ? around.text->text(0, around.place) : rest).ends_with(u'/');
    // A bar closes only beside the one that opens it: what follows in |a² - b| + c is no sign of c.
    const LineOfCode line(*around.text, around.place);
    const std::size_t insideBar = InsideOpenBar(line.text).size();
    const bool closesBar = insideBar < line.text.size() && before.find(u'|') != before.npos;
    if (before.empty() || !(isEntry || isDivisor || closesBar || LastOperandOf(before).empty()))
        return;
    const int operand = startOfOperand(*around.text, around.place, command, before);
    const int start = closesBar ? std::min(operand, line.places[line.text.size() - insideBar - 1]) : operand;
    const int behind = CellScope(formula).shown().length() - takenEnd;
    const LiveRef<Cell> joined = start < around.place ? around.join(start) : formula;
    if (!joined || (start == around.place && !isEntry))
        return;
    const int end = CellScope(*joined).shown().length() - behind;
    SelectContent(notebook, *joined, isEntry ? 0 : end, end);
}

Neighbours NeighboursInCode(Cell const& formula, Selection const& selection)
{
    const CodeAround around(formula);
    if (!around.text)
        return NeighboursOf(selection);
    StyledText const& text = *around.text;
    const int behind = around.place + 1;
    const std::size_t lineStart = text.text(0, around.place).find_last_of(u"\n\r");
    const std::size_t length = text.text(behind, text.length()).find_first_of(u"\n\r");
    const int start = lineStart == std::u16string_view::npos ? 0 : int(lineStart) + 1;
    const int end = length == std::u16string_view::npos ? text.length() : behind + int(length);
    const auto boxes = [&](int from, int to) {
        return from < to ? boxesOf(*around.cell, text, from, to) : nullptr;
    };
    return NeighboursOf(selection, boxes(start, around.place), boxes(behind, end));
}

bool IsPartOfCode(StyledText const& text, int start, int end)
{
    const ShownCode code(text, start, end);
    return IsPart(code.text, code.start, code.end);
}

bool HasOneValueInCode(StyledText const& text, int start, int end)
{
    const ShownCode code(text, start, end);
    return HasOneValue(code.text, code.start, code.end);
}

bool IsOperandInCode(Cell& formula)
{
    if (!CodeAround(formula).text)
        return false;
    const CellScope scope(formula);
    Box const* const boxes = scope.native()->boxTree();
    return boxes && isOneOperand(*boxes);
}

std::u16string FormulaInCode(Cell& formula, std::u16string const& written, std::u16string_view code,
                             int place)
{
    const CellScope scope(formula);
    Box const* const boxes = scope.native()->boxTree();
    if (!boxes)
        return written;
    if (isOneOperand(*boxes))
        return KeptTogether(written, code, place, place + 1);
    // Two signs side by side would be another one.
    const bool joinsSigns = place > 0 && !written.empty() &&
                            std::u16string_view(u"+-").find(written[0]) != std::u16string_view::npos &&
                            code[std::size_t(place) - 1] == written[0];
    return joinsSigns ? u' ' + written : written;
}
