// What belongs to a formula in a sentence, where it is typed like words: a key makes a formula of what stands
// before the caret, and what follows goes on in it until the next word.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

class Box;

// Where the formula begins whose last part does: "the loss L(w) = " goes with the norm behind it, and p( with
// the x of p(x, which gets an index.
std::size_t StartOfFormulaInWords(std::u16string_view line, std::size_t lastPart);
// The same for a part that comes next, a root or a bracket: "T = 2π" goes with it, and
// the f' of a call.
std::size_t StartOfFormulaBefore(std::u16string_view line, bool isCall = false);
// Where the last sentence before `end` goes on behind its first word, when that is one letter: "A p = 2" of
// Hungarian, and "O x = 2" of Portuguese. 0 without one. A matrix looks the same, but not before a sign.
std::size_t StartBehindArticle(std::u16string_view line, std::size_t end);
// Formulas have space of their own beside operators.
std::u16string WithoutBlanksAtSigns(std::u16string_view words);
// Whether a letter behind it is an operand that it waits for: behind an operator, a sum with its limits,
// log₂.
bool AwaitsOperand(Box const& formula);
// Whether the sign at its end awaits nothing, as in |ψ⟩, |n> and x*; blanks behind it don't matter.
bool EndsInClosingSign(std::u16string_view outline);
// Words behind a formula that are a function of it, as the next character shows: " log q" before a bracket.
bool IsFunctionBehindFormula(std::u16string_view words, char16_t next);
// Too long for a product of letters, and no function.
bool IsLongWord(std::u16string_view word);
// So does what a formula before them would have to go on with: " energy)" and " is", but not " mc".
bool BeginsWithWord(std::u16string_view text);
// No word of a single letter, as "a" and "I" are in some language. Where only a factor is likely,
// prepositions of other languages are none.
bool IsVariable(char16_t letter, bool isLikely = true);
// Behind a number stands a unit, where other operands have a factor.
bool EndsInNumber(Box const& formula);
bool EndsInFraction(Box const& formula);
// Words behind a formula that are one more factor of it, as the next character shows: the T of n k_B T, and
// the I t of U₀ I t = W. The sentence before them tells its language.
bool IsFactorBehindFormula(Box const& formula, std::u16string_view words, char16_t next,
                           std::u16string_view sentence);
// The part at the end of a formula's outline that belongs to the sentence when a letter follows: its blank,
// and the words of "x-axis" and "x (see page 2)".
std::u16string_view WordsBehindFormula(std::u16string_view outline);
// Of a sentence.
bool IsMark(char16_t c);
// Those of the sentence, which end the formula; in a bracket they are of that.
std::u16string_view MarksBehindFormula(std::u16string_view outline);
// Whether the formula goes on behind them, as the next character shows: they are those of 2.5 and of x₁,x₂.
// Directly behind it only an operator does.
bool GoesOnBehindMarks(std::u16string_view marks, char16_t next);
// For a closing one that a key types; 0 for any other character.
char16_t OpeningBracketOf(char16_t closing);
// And other marks that stand at words alone; ' is a prime.
bool IsQuote(char16_t c);
// Whether the formula goes on until a bracket closes, as in "x₁ = (a b". One behind a blank holds words
// unless an operator stands in its beginning: "x₁ (1 - a b".
bool IsBracketOpen(std::u16string_view outline);
