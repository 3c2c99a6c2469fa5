#include "Cells/Styled/FormulaWords.h"

#include "Boxes/Box.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/FunctionWords.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Resources/CharacterSyntax.h"
#include "Text/FormatRuns.h"
#include "Text/Spelling/Letters.h"

#include <algorithm>

namespace {

enum class Sign
{
    None,
    Operator,
    Relation
};

Sign signOf(std::u16string_view word)
{
    constexpr std::u16string_view relations = u"=<>~", operators = u"+-*/";
    if (word.empty() || word == u"--")
        return Sign::None;
    Sign found = Sign::Operator;
    for (const char16_t c : word) {
        LexicalInfo const* const info = c > u'\x7F' ? LexicalInfoFor(c) : nullptr;
        const bool isInfix = info && info->type() == eInfix;
        const bool isSign = isInfix || word == u":=" || operators.find(c) != operators.npos;
        if (relations.find(c) != relations.npos ||
            (isInfix && info->precedence < PlusMinusLexInfo->precedence))
            found = Sign::Relation;
        else if (!isSign)
            return Sign::None;
    }
    return found;
}

bool isFunctionWord(std::u16string_view word)
{
    return std::ranges::find(FunctionWords, word) != std::end(FunctionWords);
}

std::size_t letterCount(std::u16string_view text)
{
    return std::size_t(std::ranges::find_if_not(text, IsLetter) - text.begin());
}

// A variable, a number or a call, also several without a blank among them. Longer words are those of the
// sentence unless they are called.
bool isTerm(std::u16string_view word)
{
    constexpr std::u16string_view ends = u".,:;!?'\"";
    if (word.empty() || word.find(ObjectCharacter) != word.npos || ends.find(word.back()) != ends.npos ||
        InsideOpenBracket(word).size() < word.size() || signOf(word.substr(word.size() - 1)) != Sign::None)
        return false;
    for (std::u16string_view rest = word; !rest.empty();) {
        const std::size_t letters = letterCount(rest);
        const std::u16string_view name = rest.substr(0, letters);
        rest.remove_prefix(std::max<std::size_t>(letters, 1));
        if (letters > 1 && !rest.starts_with(u'(') && !rest.starts_with(u'[') && !isFunctionWord(name))
            return false;
    }
    return true;
}

// Without its scripts.
std::u16string_view lastName(Box const& formula)
{
    Box const* last = StripWrapperBoxes(&formula);
    while (last->is(BoxFlag::Row) || last->is(BoxFlag::Scripts)) {
        std::span<BoxSlot const> const parts = last->children();
        const auto part = std::ranges::find_if(parts.rbegin(), parts.rend(), [](BoxSlot const& each) {
            return BoxHasSignificantToken(each.get());
        });
        if (part == parts.rend())
            return {};
        last = StripWrapperBoxes(last->is(BoxFlag::Scripts) ? last->child(0) : part->get());
    }
    return last->characters();
}

}

std::size_t StartOfFormulaInWords(std::u16string_view line, std::size_t lastPart)
{
    const std::u16string_view part = line.substr(lastPart), inside = InsideOpenBracket(part);
    if (inside.size() < part.size()) {
        const std::u16string_view called = LastOperandOf(part.substr(0, part.size() - inside.size() - 1));
        if (letterCount(called) != called.size() || (called.size() != 1 && !isFunctionWord(called)))
            return line.size() - inside.size();
    }
    std::size_t start = lastPart;
    bool isBehindSign = signOf(part.substr(0, 1)) == Sign::Relation, isRelated = isBehindSign;
    for (std::size_t end = lastPart; end > 1 && line[end - 1] == u' ';) {
        const std::size_t word = line.rfind(u' ', end - 2) + 1;
        const std::u16string_view text = line.substr(word, end - 1 - word);
        const Sign sign = signOf(text);
        // Before "x = " stands no factor, but perhaps the article.
        if (sign != Sign::None ? isBehindSign : !isTerm(text) || (isRelated && !isBehindSign))
            break;
        isRelated |= sign == Sign::Relation;
        isBehindSign = sign != Sign::None;
        if (isRelated && !isBehindSign)
            start = word;
        end = word;
    }
    return start;
}

std::u16string WithoutBlanksAtSigns(std::u16string_view words)
{
    std::u16string formula;
    const auto isSign = [](std::u16string_view text) { return signOf(text) != Sign::None; };
    for (std::size_t i = 0; i < words.size(); ++i)
        if (words[i] != u' ' || !(isSign(words.substr(i + 1, 1)) ||
                                  isSign(words.substr(0, i).substr(i - std::min<std::size_t>(i, 1)))))
            formula += words[i];
    return formula;
}

bool AwaitsOperand(Box const& formula)
{
    const Neighbour before = NeighboursOf(formula, formula.nChars, formula.nChars).before;
    return before.precedence > 0 && (!before.isOperand || isFunctionWord(lastName(formula)));
}

bool IsFunctionBehindFormula(std::u16string_view words, char16_t next)
{
    if (!words.starts_with(u' '))
        return false;
    words.remove_prefix(1);
    const std::size_t letters = letterCount(words);
    if (!isFunctionWord(words.substr(0, letters)))
        return false;
    const std::u16string_view operand = words.substr(letters);
    if (operand.empty())
        return next == u'(';
    const bool isVariable = operand.size() == 2 && IsLetter(operand[1]) && !IsLetter(next);
    return operand.front() == u' ' && (isVariable || (operand.size() == 1 && IsASCIIDigit(next)));
}
