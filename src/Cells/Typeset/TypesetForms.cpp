// What boxes are as text.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/Cell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/FormulaAsText.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

namespace {

// The mark of the end is no character of the content.
std::u16string charactersOf(Box const& root, ContentSelection::Range const& range)
{
    std::u16string characters = FlattenTree(&root);
    characters.resize(std::min(characters.size(), std::size_t(range.end)));
    return characters.substr(std::min(characters.size(), std::size_t(range.start)));
}

// Factors of formulas stand side by side without a space.
bool wouldJoin(std::u16string& text, char16_t next)
{
    const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
    if (text.empty())
        return false;
    const int length = int(text.size()), start = TrailingSymbolStart(text);
    if (start >= length)
        return isDigit(text.back()) && isDigit(next);
    // The precision of a number ends before the symbol.
    const bool isPrecision =
        text[std::size_t(start)] == u'`' && start > 0 && isDigit(text[std::size_t(start) - 1]);
    if (isPrecision || text.back() == u'`')
        return false;
    text += next;
    const bool isSameSymbol = TrailingSymbolStart(text) == start;
    text.pop_back();
    return isSameSymbol;
}

// What the editor puts in by itself is none of it.
std::u16string typedCharacters(std::u16string_view characters)
{
    std::u16string typed;
    typed.reserve(characters.size());
    bool isBehindImplicit = false;
    for (const char16_t c : characters) {
        LexicalClass const* const known = BuiltinLexicalClass(c);
        if (known && known->implicit) {
            isBehindImplicit = true;
            continue;
        }
        if (std::exchange(isBehindImplicit, false) && wouldJoin(typed, c))
            typed += u' ';
        typed += c == IndentingNewlineCharacter ? u'\n' : c;
    }
    return typed;
}

// Only the marks around them tell boxes in a string from its text.
bool isStringWithBoxes(Box const& box)
{
    return box.is(BoxTypeNumber::TextBox) && !std::ranges::all_of(box.children(), [](BoxSlot const& child) {
               return !child || IsStringText(*child);
           });
}

// Tags, templates and what could not be read stand for more than they show.
bool saysAllInCharacters(Box const& root)
{
    return !FindOuterBox(root, 0, root.characterCount, [](Box const& each) {
        return isStringWithBoxes(each) ||
               (each.is(BoxFlag::NeedsFullForm) && !each.is(BoxFlag::RestyledChild));
    });
}

class RowSearch : public FindingWalk
{
public:
    explicit RowSearch(Box& root)
    {
        looksIntoMatches = true;
        visit(root, 0);
    }
    bool accepts(Box const& box, int) const override { return box.is(BoxTypeNumber::RowBox); }
};

// Whether the operator next to that child, on either side, would take a part of it for its own.
bool isHeldLoosely(std::span<BoxSlot const> row, std::size_t index)
{
    Box const* const content = StripPassThroughBoxes(row[index].get());
    if (!content->is(BoxTypeNumber::RowBox) || content->children().empty())
        return false;
    const int precedence = GetBoxPrecedence(*content).own;
    const LexicalType last = content->children().back()->getLexicalClass()->type();
    const bool isPostfix = last == PostfixToken; // it reaches as far to the left as it can
    if (precedence == 0 ||
        (last != OperandToken && last != ClosingToken && !isPostfix)) // code is not complete
        return false;
    const auto takes = [&](BoxSlot const& next) {
        LexicalClass const* const info = next->getLexicalClass();
        const bool isOperator =
            info->type() == PrefixToken || info->type() == InfixToken || info->type() == PostfixToken;
        return isOperator && info->precedence >= precedence;
    };
    const auto isSeen = [](BoxSlot const& next) {
        return next->getLexicalClass()->type() != WhitespaceToken;
    };
    const auto before = std::ranges::find_if(row.first(index).rbegin(), row.first(index).rend(), isSeen);
    const auto after = std::ranges::find_if(row.subspan(index + 1), isSeen);
    return (before != row.first(index).rend() && takes(*before)) ||
           (!isPostfix && after != row.end() &&
            (takes(*after) || (*after)->getLexicalClass()->type() == CallOpeningToken));
}

bool isSpace(char16_t c)
{
    LexicalClass const* const known = BuiltinLexicalClass(c);
    return c <= u' ' || (known && (known->implicit || known->type() == WhitespaceToken));
}

// How many characters that are no space stand before each.
std::vector<int> countsOfSeen(std::u16string_view characters)
{
    std::vector<int> counts = {0};
    for (const char16_t c : characters)
        counts.push_back(counts.back() + int(!isSpace(c)));
    return counts;
}

// Formulas hold together without brackets what characters alone do not.
std::u16string withNeededBrackets(Box& root, std::u16string const& characters)
{
    std::vector<std::pair<int, int>> groups;
    const RowSearch rows(root);
    for (std::size_t i = 0; i < rows.boxes.size(); ++i) {
        const std::span<BoxSlot const> children = rows.boxes[i]->children();
        int start = rows.positions[i];
        for (std::size_t child = 0; child < children.size(); start += children[child++]->characterCount)
            if (isHeldLoosely(children, child))
                groups.emplace_back(start, start + children[child]->characterCount);
    }
    if (groups.empty())
        return characters;

    const BoxSlot read = TokenizeAndCreate(typedCharacters(characters));
    const std::vector<int> seen = countsOfSeen(characters), seenAgain = countsOfSeen(FlattenTree(read.get()));
    if (seenAgain.size() <= std::size_t(read->characterCount))
        return characters;
    std::set<std::pair<int, int>> rowsAgain;
    const RowSearch again(*read);
    for (std::size_t i = 0; i < again.boxes.size(); ++i) {
        const auto start = std::size_t(again.positions[i]);
        rowsAgain.emplace(seenAgain[start], seenAgain[start + std::size_t(again.boxes[i]->characterCount)]);
    }
    std::vector<int> opening(characters.size() + 1), closing(characters.size() + 1);
    for (auto [start, end] : groups) {
        if (std::size_t(end) > characters.size() ||
            rowsAgain.contains({seen[std::size_t(start)], seen[std::size_t(end)]}))
            continue;
        while (start < end && isSpace(characters[std::size_t(start)]))
            ++start;
        while (start < end && isSpace(characters[std::size_t(end) - 1]))
            --end;
        ++opening[std::size_t(start)];
        ++closing[std::size_t(end)];
    }
    std::u16string text;
    for (std::size_t i = 0; i <= characters.size(); ++i) {
        text.append(std::size_t(closing[i]), u')').append(std::size_t(opening[i]), u'(');
        text += characters.substr(i, 1);
    }
    return text;
}

BoxTextMode modeFor(TextUse use, CellStyle const* style)
{
    ClipboardFormat form = use == TextUse::Package ? ClipboardFormat::Package : ClipboardFormat::InputText;
    if (LeavesOutHidden(use))
        form = GetCellStyleKeyword<ClipboardFormat>(style, StyleOption::TextClipboardType);
    return form == ClipboardFormat::PlainText ? BoxTextMode::PlainText
           : form == ClipboardFormat::Package ? BoxTextMode::InputText
                                              : BoxTextMode::SpacedText;
}

}

BoxSlot TypesetContent::asBoxes(ContentSelection const* part) const
{
    return part ? CopySelectedBoxes(static_cast<BoxSelection const&>(*part).boxes)
                : root().content()->clone();
}

bool TypesetContent::isPlainText() const
{
    return IsPlainTextBox(*root().content(), false);
}

std::u16string TypesetContent::asText(TextUse use, ContentSelection const* part) const
{
    if (use == TextUse::Spelling)
        return charactersOf(*boxes, part ? part->range() : ContentSelection::Range{0, length()});
    // In files code stays as it was typed.
    if (use == TextUse::Package && isPlainText() && saysAllInCharacters(*root().content())) {
        std::u16string characters =
            charactersOf(*boxes, part ? part->range() : ContentSelection::Range{0, length()});
        if (characters.find(StructureCharacter) == characters.npos)
            return typedCharacters(part ? characters : withNeededBrackets(*boxes, characters));
    }
    const BoxSlot selected = part ? asBoxes(part) : nullptr;
    Box const* const all = part ? selected.get() : root().content();
    const BoxSlot shown = all && LeavesOutHidden(use) ? WithoutHiddenBoxes(*all) : nullptr;
    if (all && use == TextUse::Reading && modeFor(use, cell.style()) == BoxTextMode::PlainText)
        return FormulaAsText(shown ? *shown : *all, cell.isOn(StyleOption::Evaluatable)
                                                        ? ReadableNames::OfFunctions
                                                        : ReadableNames::OfSigns);
    const auto write = [&](TextStream* stream) {
        WriteBoxAsLinearSyntax(shown ? shown.get() : all, modeFor(use, cell.style()), stream);
    };
    WritingOptions options;
    options.lineWidth = -1;
    return WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, write)));
}
