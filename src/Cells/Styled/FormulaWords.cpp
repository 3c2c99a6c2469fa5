#include "Cells/Styled/FormulaWords.h"

#include "Boxes/Box.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Expressions/FunctionWords.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Resources/CharacterSyntax.h"
#include "Text/FormatRuns.h"
#include "Text/Spelling/Letters.h"

#include <algorithm>
#include <iterator>

using namespace std::literals;

namespace {

constexpr std::u16string_view marksOfSentence = u",;:.?!…";

// Two letters may be a product.
constexpr std::size_t shortestWord = 3;

// An operator, perhaps of several characters. Two hyphens are a dash.
bool isSign(std::u16string_view word)
{
    constexpr std::u16string_view signs = u"=<>~+-*/";
    const bool areSigns = std::ranges::all_of(word, [signs](char16_t c) {
        LexicalClass const* const info = c > u'\x7F' ? LexicalInfoFor(c) : nullptr;
        return signs.find(c) != signs.npos || (info && info->type() == InfixToken);
    });
    return !word.empty() && word != u"--" && (areSigns || word == u":=");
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
        InsideOpenBracket(word).size() < word.size() || isSign(word.substr(word.size() - 1)))
        return false;
    for (std::u16string_view rest = word; !rest.empty();) {
        if (rest.size() > 1 && rest[0] == u'Δ')
            rest.remove_prefix(1); // of ΔT
        const std::size_t letters = letterCount(rest);
        const std::u16string_view name = rest.substr(0, letters);
        rest.remove_prefix(std::max<std::size_t>(letters, 1));
        if (letters > 1 && !rest.starts_with(u'(') && !rest.starts_with(u'[') && !IsFunctionWord(name))
            return false;
    }
    return true;
}

// Of y''; a quote has another one before it.
std::u16string_view withoutPrimes(std::u16string_view word)
{
    const std::size_t letters = letterCount(word);
    return letters > 0 && word.find_first_not_of(u'\'', letters) == word.npos ? word.substr(0, letters)
                                                                              : word;
}

// With all that its brackets hold: "f(x, y)" is one.
std::size_t startOfWord(std::u16string_view line, std::size_t end)
{
    int depth = 0;
    for (; end > 0 && (depth > 0 || line[end - 1] != u' '); --end)
        depth += int(OpeningBracketOf(line[end - 1]) != 0) -
                 int(std::u16string_view(u"([{").find(line[end - 1]) != std::u16string_view::npos);
    return end;
}

// The apostrophe of "l'O₂" and "dell'H₂O"; that of u'v is a prime.
bool isElision(std::u16string_view line, std::size_t apostrophe)
{
    if (line[apostrophe] != u'\'' || apostrophe + 1 >= line.size() || !IsLetter(line[apostrophe + 1]))
        return false;
    std::size_t start = apostrophe;
    while (start > 0 && IsLetter(line[start - 1]))
        --start;
    const std::u16string word = ToLowerCase(line.substr(start, apostrophe - start));
    return word.size() > 1 ||
           (word.size() == 1 && std::u16string_view(u"cdjlmnst").find(word[0]) != word.npos);
}

// In one word with its bracket, a name of several letters is that of code: diff(x.
bool isCalled(std::u16string_view line, bool isOneWord)
{
    const auto letters = std::size_t(std::find_if_not(line.rbegin(), line.rend(), IsLetter) - line.rbegin());
    return letters == 1 || IsFunctionWord(line.substr(line.size() - letters)) || (letters > 1 && !isOneWord);
}

// Of the call whose bracket opens before them, as in N(0, 1.
bool areArguments(std::u16string_view line, std::size_t start, std::size_t end)
{
    while (start < end) {
        const std::size_t blank = std::min(line.find(u' ', start), end);
        std::u16string_view word = line.substr(start, blank - start);
        word.remove_suffix(std::size_t(word.ends_with(u',') || word.ends_with(u';')));
        if (!isTerm(word) && !isSign(word))
            return false;
        start = blank + 1;
    }
    return true;
}

// Where the y of "k = 2 y T₁" may be "and"; that of "k = y T₁" and "y' + 2 y x²" is a factor.
bool isBehindEquation(std::u16string_view line)
{
    const std::size_t relation = line.find_last_of(u"=<>≤≥≈") + 1,
                      start = line.find_first_not_of(u' ', relation);
    return relation > 0 && start != line.npos && !isSign(line.substr(line.size() - 2, 1)) &&
           areArguments(line, start, line.size() - 1);
}

bool holdsIntegral(Box const& box)
{
    return box.characters() == u"∫" || std::ranges::any_of(box.children(), [](BoxSlot const& each) {
               return each && holdsIntegral(*each);
           });
}

// "And" and "or" of one letter, in languages that are known by other words. English, French and German have
// none: their y and e are variables.
bool isConjunction(char16_t letter, std::u16string_view sentence)
{
    struct Language
    {
        std::u16string_view conjunctions, letters, words;
    };
    constexpr Language languages[] = {
        {u"yeo", u"íóúñãõ",
         u" con com si se el los las una uma para por sea sean sia siano seja dado dada dados "
         u"donde dove onde cuando quando entonces allora vale valen tiene tem del di della é è "},
        {u"y", u"", u" es "},
        {u"i", u"ąęłńśźż", u" dla jest gdy przy niech gdzie ako gdje kada "},
    };
    if (letter == u'и' || letter == u'і')
        return true;
    for (auto const& [conjunctions, letters, words] : languages) {
        if (conjunctions.find(letter) == conjunctions.npos)
            continue;
        if (sentence.find_first_of(letters) != sentence.npos)
            return true;
        std::u16string_view rest = sentence;
        for (std::size_t length; !rest.empty(); rest.remove_prefix(std::max<std::size_t>(length, 1))) {
            length = letterCount(rest);
            const std::u16string word = u' ' + ToLowerCase(rest.substr(0, length)) + u' ';
            if (length > 0 && words.find(word) != words.npos)
                return true;
        }
    }
    return false;
}

// Each by itself: " I t ".
bool areLetters(std::u16string_view words)
{
    for (std::size_t i = 0; i < words.size(); ++i)
        if (i % 2 == 0 ? words[i] != u' ' : !IsLetter(words[i]))
            return false;
    return words.size() > 1;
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

// Behind the apostrophe of "x₁'s" and "x₁'in"; that of u'v, f'dx and f'cos is a prime, and so is that of X'y
// and of b = X'u.
bool isEnding(std::u16string_view word, bool isInEquation)
{
    if (word == u"y" || (isInEquation && word.size() == 1))
        return word == u"s";
    const bool hasVowel = !std::ranges::all_of(word, [](char16_t c) { return IsVariable(c); });
    return word == u"s" || (hasVowel && !IsFunctionWord(word));
}

// Where the blank before the bracket of "x (see page 2)" stands, also while that is open; the end without
// one.
std::size_t startOfRemark(std::u16string_view formula)
{
    const bool isClosed = !formula.empty() && OpeningBracketOf(formula.back());
    const std::u16string_view inside =
        InsideOpenBracket(formula.substr(0, formula.size() - std::size_t(isClosed)));
    const std::size_t start = formula.size() - std::size_t(isClosed) - inside.size();
    const std::size_t letters = letterCount(inside), digits = inside.find_first_not_of(u"0123456789.");
    const std::u16string_view rest = inside.substr(letters);
    // Before the next word, "in eV" and "in" alone are as good.
    const bool isBeforeWord =
        rest.empty() ? !isClosed : rest.size() > 1 && rest[0] == u' ' && IsLetter(rest[1]);
    const bool isNumber = digits == inside.npos && !inside.empty();
    // Of "z. B.", "l'une" and "pq-Formel".
    const bool isHyphenated = rest.starts_with(u'-') && letterCount(rest.substr(1)) >= shortestWord;
    const bool isShort = letters > 0 && (rest.starts_with(u'.') || rest.starts_with(u'\'') || isHyphenated);
    const bool isWord = isNumber || isShort || letters >= shortestWord || (letters > 1 && isBeforeWord);
    return isWord && !IsFunctionWord(inside.substr(0, letters)) && start > 2 && formula[start - 2] == u' '
               ? start - 2
               : formula.size();
}

// Of the first of them, "v-t-diagram" names what is drawn over what.
std::size_t lengthOfHyphenated(std::u16string_view formula, std::size_t length)
{
    const std::u16string_view before = formula.substr(0, formula.size() - length);
    const bool isNamed = before.size() > 2 && before[before.size() - 2] == u'-' && IsLetter(before.back());
    return isNamed ? length + 2 : length;
}

// Of " i.e", before its second point.
std::size_t lengthOfAbbreviation(std::u16string_view formula)
{
    std::size_t start = formula.size();
    while (start > 0 && IsLetter(formula[start - 1]))
        --start;
    const bool isOne = start < formula.size() && start > 2 && formula[start - 1] == u'.' &&
                       IsLetter(formula[start - 2]) && formula[start - 3] == u' ';
    return isOne ? formula.size() - start + 3 : 0;
}

// Of "kₓ-axis", and of "t₁ - that" and "T = const" where the sign stands between words; the 2 of n-2 and the
// kT of E-kT are none.
std::size_t lengthOfWordWithSign(std::u16string_view formula, std::size_t shortest = shortestWord)
{
    std::size_t start = formula.size();
    while (start > 0 && IsLetter(formula[start - 1]))
        --start;
    const std::u16string_view word = formula.substr(start), before = formula.substr(0, start);
    const bool isHyphenated = start > 1 && before.ends_with(u'-') && before[start - 2] != u' ';
    // Of "nₖ-th", and of the Hungarian "k²-re".
    constexpr std::u16string_view endings[] = {u"te", u"th", u"et", u"ot", u"re", u"ra", u"ed", u"ig"};
    if (isHyphenated && std::ranges::find(endings, word) != std::end(endings))
        return word.size() + 1;
    if (word.size() < shortest || IsFunctionWord(word) || start < 2)
        return 0;
    if (before.ends_with(u'-'))
        return isHyphenated ? lengthOfHyphenated(formula, word.size() + 1) : 0;
    const bool isApart = start > 3 && before[start - 1] == u' ' && before[start - 3] == u' ';
    return isApart && isSign(before.substr(start - 2, 1)) ? word.size() + 3 : 0;
}

}

bool IsLongWord(std::u16string_view word)
{
    return word.size() >= shortestWord && letterCount(word) == word.size() && !IsFunctionWord(word) &&
           !IsFunctionWithArgument(word);
}

bool BeginsWithWord(std::u16string_view text)
{
    const std::u16string_view word = text.substr(0, letterCount(text));
    return word.size() == 2 ? !IsVariable(word[0]) || !IsVariable(word[1]) : IsLongWord(word);
}

bool IsVariable(char16_t letter, bool isLikely)
{
    constexpr std::u16string_view words = u"aeiouyåöüıήόàèéòóôηοаеиоуявксіїєз", prepositions = u"ksvwz";
    return IsLetter(letter) && letter != u'I' && words.find(letter) == words.npos &&
           (isLikely || prepositions.find(letter) == prepositions.npos);
}

std::size_t StartOfFormulaInWords(std::u16string_view line, std::size_t lastPart)
{
    std::size_t start = lastPart, bracket = line.size() - InsideOpenBracket(line).size(); // 0 for none
    if (bracket > 1 && isCalled(line.substr(0, bracket - 1), bracket > lastPart) &&
        areArguments(line, bracket, lastPart)) {
        start = std::min(start, line.rfind(u' ', bracket - 2) + 1);
        bracket = 0;
    }
    start = std::max(start, bracket);
    // The minus of "= -x" is that of x.
    const std::u16string_view first = line.substr(start, 1);
    bool isBehindSign = isSign(first) && first != u"-" && first != u"+";
    bool isConnected = isBehindSign || line.find(u'=', start) != line.npos, isBehindArticle = false;
    for (std::size_t end = start; end > bracket + 1 && line[end - 1] == u' ';) {
        const std::size_t word = std::max(startOfWord(line, end - 1), bracket);
        const std::u16string_view text = line.substr(word, end - 1 - word);
        const bool isOperator = isSign(text);
        if (isOperator ? isBehindSign : !isTerm(withoutPrimes(text)))
            break;
        // A y there is a variable where no equation ends before it.
        if (text.size() == 1 && !isBehindSign &&
            (text[0] != u'y' || isBehindEquation(line.substr(0, word))) &&
            isConjunction(text[0], line.substr(0, word)))
            break;
        // What stands before "x = " without a sign may be the article.
        const bool isFactor =
            isBehindSign || text.find(u'+') != text.npos || (text.size() == 1 && IsVariable(text[0], false));
        const bool isEquation = !isOperator && !isBehindArticle && text.find(u'=') != text.npos;
        isConnected |= isOperator || isEquation;
        isBehindArticle |= !isFactor && text.size() == 1 && IsLetter(text[0]);
        if (isEquation || (isConnected && isFactor))
            start = word;
        isBehindSign = isOperator;
        end = word;
    }
    // Of "the first term—x" and "d'x" it is the x.
    for (std::size_t place = start; place < line.size(); ++place)
        if (IsQuote(line[place]) || isElision(line, place))
            start = place + 1;
    return start;
}

std::size_t StartOfFormulaBefore(std::u16string_view line, bool isCall)
{
    const std::size_t word = std::max(line.rfind(u' ') + 1, line.size() - InsideOpenBracket(line).size());
    std::u16string_view operand = line.substr(word);
    while (!operand.empty() &&
           (isSign(operand.substr(operand.size() - 1)) || (isCall && operand.back() == u'\'')))
        operand.remove_suffix(1);
    const bool isPart = operand.empty() || isTerm(operand);
    return StartOfFormulaInWords(std::u16string(line) + u'1', isPart ? word : line.size());
}

std::size_t StartBehindArticle(std::u16string_view line, std::size_t end)
{
    for (std::size_t blank = line.substr(0, end).rfind(u' '); blank != line.npos && blank > 0;
         blank = line.rfind(u' ', blank - 1)) {
        const std::u16string_view before = line.substr(0, blank - 1), behind = line.substr(blank + 1);
        const std::u16string letter = ToLowerCase(line.substr(blank - 1, 1));
        const std::size_t last = before.find_last_not_of(u' ');
        const bool isLabelled = last < 4 && before[last] == u')'; // by a) or (iv)
        const bool isFirst =
            last == before.npos ||
            (before.ends_with(u' ') && (isLabelled || u".:?!…"sv.find(before[last]) != before.npos));
        if (isFirst && IsUpperCase(line[blank - 1]) && !IsVariable(letter[0]) &&
            !isSign(behind.substr(0, behind.find(u' '))))
            return blank + 1;
    }
    return 0;
}

std::u16string WithoutBlanksAtSigns(std::u16string_view words)
{
    std::u16string formula;
    // Beside ~ there is none.
    const auto hasSpace = [words](std::size_t place) {
        return place < words.size() && words[place] != u'~' && isSign(words.substr(place, 1));
    };
    for (std::size_t i = 0; i < words.size(); ++i)
        if (words[i] != u' ' || !(hasSpace(i + 1) || hasSpace(i - 1)))
            formula += words[i];
    return formula;
}

bool AwaitsOperand(Box const& formula)
{
    const Neighbour before = NeighboursOf(formula, formula.characterCount, formula.characterCount).before;
    return before.precedence > 0 && (!before.isOperand || IsFunctionWord(lastName(formula)));
}

bool EndsInClosingSign(std::u16string_view outline)
{
    outline = outline.substr(0, outline.find_last_not_of(u' ') + 1);
    if (outline.size() < 2 || outline.ends_with(u'⟩'))
        return outline.size() > 1;
    const char16_t sign = outline.back();
    outline.remove_suffix(1);
    if (sign == u'*')
        return outline.back() != u' ' && !isSign(outline.substr(outline.size() - 1));
    if (sign != u'>')
        return false;
    const std::size_t start = outline.find_last_of(u"|<= ") + 1;
    return start > 0 && start < outline.size() && (outline[start - 1] == u'|' || outline[start - 1] == u'<');
}

bool IsFunctionBehindFormula(std::u16string_view words, char16_t next)
{
    if (!words.starts_with(u' '))
        return false;
    words.remove_prefix(1);
    const std::size_t letters = letterCount(words);
    if (!IsFunctionWord(words.substr(0, letters)))
        return false;
    const std::u16string_view operand = words.substr(letters);
    if (operand.empty())
        return next == u'(';
    const bool isVariable = operand.size() == 2 && IsLetter(operand[1]) && !IsLetter(next);
    return operand.front() == u' ' && (isVariable || (operand.size() == 1 && IsASCIIDigit(next)));
}

bool EndsInNumber(Box const& formula)
{
    const std::u16string_view last = lastName(formula);
    return !last.empty() && IsASCIIDigit(last.front());
}

bool EndsInFraction(Box const& formula)
{
    Box const* last = StripWrapperBoxes(&formula);
    while (last->is(BoxFlag::Row) && last->childCount() > 0)
        last = StripWrapperBoxes(last->child(last->childCount() - 1));
    return last->is(BoxTypeNumber::FractionBox);
}

bool IsFactorBehindFormula(Box const& formula, std::u16string_view words, char16_t next,
                           std::u16string_view sentence)
{
    constexpr std::u16string_view followers = u" +*/([²³", ends = u".,;:)]}\n", relations = u"=<>≤≥≈≪≫∝∼";
    const auto holdsRelation = [&formula, relations] {
        return OutlineOf(formula, formula.characterCount).find_first_of(relations) != std::u16string::npos;
    };
    if (words.starts_with(u'\'')) {
        const std::u16string_view rest = words.substr(1), word = rest.substr(0, letterCount(rest));
        const bool isBeforeSign = std::u16string_view(u"=+").find(next) != std::u16string_view::npos;
        return rest == word ? isBeforeSign || !(IsLetter(next) || isEnding(word, holdsRelation()))
                            : isBeforeSign && rest.substr(word.size()) == u" ";
    }
    // " dx" ends an integral, and " de" is a word.
    if (words.size() == 3 && words.starts_with(u" d") && IsLetter(words[2]))
        return !IsLetter(next) && std::u16string_view(u"aeio").find(words[2]) == words.npos &&
               holdsIntegral(formula);
    std::u16string letters(words);
    const bool isDifference = std::erase(letters, u'Δ') > 0; // of ΔT
    // Before another letter it may be "and".
    const bool isUnit = EndsInNumber(formula) && letters != u" x" && letters != u" n";
    if (isUnit || !areLetters(letters) || (letters.size() > 2 && isConjunction(letters[1], sentence)))
        return false;
    const bool isInEquation = holdsRelation(), isAtEnd = ends.find(next) != ends.npos;
    // In "x₁ = b e y = c" it is one of a word.
    if (relations.find(next) != relations.npos)
        return !isInEquation || letters.size() <= 3;
    if (letters.size() > 2 || (!isAtEnd && followers.find(next) == followers.npos))
        return false;
    // No word of one letter stands there.
    if (isInEquation && isAtEnd)
        return true;
    const char16_t letter = letters.back();
    return IsVariable(letter) && (isDifference || IsUpperCase(letter) || next == u'(' ||
                                  (next != u'.' && IsVariable(letter, isInEquation)));
}

std::u16string_view WordsBehindFormula(std::u16string_view outline)
{
    const std::size_t end = outline.find_last_not_of(u' ') + 1;
    if (end == 0)
        return outline;
    if (outline.ends_with(u'\'') && !outline.ends_with(u"''") && !IsBracketOpen(outline))
        return outline.substr(std::min(outline.find_last_not_of(u" '") + 1, startOfRemark(outline)));
    if (const std::u16string_view shown = outline.substr(0, end); shown.ends_with(u"--"))
        return outline.substr(shown.find_last_not_of(u" -") + 1); // a dash
    const bool isMark = end > 1 && std::u16string_view(u".?!").find(outline[end - 1]) != outline.npos &&
                        outline[end - 2] != u' ';
    const std::size_t start = end - std::size_t(isMark), remark = startOfRemark(outline.substr(0, start));
    if (remark < start)
        return outline.substr(remark);
    if (InsideOpenBracket(outline).size() < outline.size())
        return outline.substr(end);
    // Of "~ i.i.d.", where the next letter follows at once.
    const std::size_t shortest = outline.ends_with(u'.') ? 1 : shortestWord;
    if (const std::size_t abbreviation = lengthOfAbbreviation(outline.substr(0, end)); abbreviation > 0)
        return outline.substr(end - abbreviation);
    return outline.substr(start - lengthOfWordWithSign(outline.substr(0, start), shortest));
}

bool IsMark(char16_t c)
{
    return marksOfSentence.find(c) != marksOfSentence.npos;
}

std::u16string_view MarksBehindFormula(std::u16string_view outline)
{
    std::size_t end = outline.find_last_not_of(marksOfSentence) + 1;
    if (end == 0 || end == outline.size() ||
        (isSign(outline.substr(end - 1, 1)) && !EndsInClosingSign(outline.substr(0, end))) ||
        InsideOpenBracket(outline).size() < outline.size())
        return {};
    // "a . b" is a product.
    if (outline[end - 1] == u' ')
        return std::u16string_view(u",.…").find(outline[end]) == outline.npos ? outline.substr(end - 1)
                                                                              : std::u16string_view();
    while (end < outline.size() && outline[end] == u'!')
        ++end; // of a factorial
    return outline.substr(end);
}

bool GoesOnBehindMarks(std::u16string_view marks, char16_t next)
{
    if (marks.empty())
        return isSign({&next, 1});
    return std::ranges::all_of(marks, IsMark) && !marks.starts_with(u'…') && next > u' ' && !IsQuote(next) &&
           !OpeningBracketOf(next) && (next == u'…' || !IsMark(next));
}

char16_t OpeningBracketOf(char16_t closing)
{
    constexpr std::u16string_view closings = u")]}⌉⌋", openings = u"([{⌈⌊";
    const std::size_t at = closings.find(closing);
    return at == closings.npos ? u'\0' : openings[at];
}

bool IsQuote(char16_t c)
{
    return std::u16string_view(u"\"“”„«»‘’¿¡–—&").find(c) != std::u16string_view::npos;
}

bool IsBracketOpen(std::u16string_view outline)
{
    const std::u16string_view inside = InsideOpenBracket(outline);
    if (inside.size() == outline.size())
        return false;
    const std::u16string_view before = outline.substr(0, outline.size() - inside.size() - 1);
    if (!before.ends_with(u' ') || (before.size() > 1 && isSign(before.substr(before.size() - 2, 1))))
        return true;
    const std::size_t letters = letterCount(inside);
    const std::size_t next = letters ? letters : inside.find_first_not_of(u"0123456789.");
    const std::size_t sign = inside.find_first_not_of(u' ', next);
    return letters < 2 && sign != inside.npos && isSign(inside.substr(sign, 1));
}
