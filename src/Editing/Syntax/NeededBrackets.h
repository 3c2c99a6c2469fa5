// What is put among others keeps its value there. Whoever puts something somewhere, by a key, a template, the
// clipboard or an evaluation, asks here which brackets that takes.
#pragma once

#include "Boxes/Box.h"
#include "Boxes/BoxSlot.h"
#include "Boxes/BoxTypes.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class Selection;
struct LexicalClass;

// What stands beside a place, and would take a part of the content for its own.
struct Neighbour
{
    int precedence = 0;     // of the operator; 0 where nothing reaches for the content
    bool joinsEqual = true; // content that binds as tightly may do without brackets
    bool isOperand = false; // the two are multiplied
    bool isWord = false;    // letters and digits beside it would belong to it
    bool isLetter = false;  // of the name that the place is in, where letters are factors
};

struct Neighbours
{
    Neighbour before = {}, behind = {};
    bool isInsideToken = false; // what is put there becomes a part of a word
    bool isPart = false;        // whatever comes there is one part to its structure
    bool isCaret = false;       // nothing stands there yet
    bool isTerm = false;        // with its sign, which connects it with what stands before: the + 3 of a + 3
    bool isTorn = false;        // what stands there is no part of the formula: the a + b of 2 a + b
    bool isCall = false;        // a function may stand before the bracket that is there now
};

// Code calls f[x], but its kernel may also read f(x) so, f'(x), sin^2(x) or log_2(x): only what is right
// either way is done there. Where the name ends that stands before the bracket at this place, which is the
// place itself for all else.
int EndOfFunctionBefore(Box const& root, int place);

// Of a range in the tree; a caret is an empty one.
Neighbours NeighboursOf(Box const& root, int left, int right);
Neighbours NeighboursOf(Selection const& selection);
// The same where the line goes on outside of the tree; null where it ends there.
Neighbours NeighboursOf(Selection const& selection, BoxSlot before, BoxSlot behind);
// Of many ranges, in their order.
std::vector<Neighbours> NeighboursOf(Box const& root, std::span<CharacterRange const> ranges);
// Of the base that such scripts get.
Neighbours NeighboursOfBase(BoxTypeNumber scripts);

// Puts brackets around a formula that would fall apart there. What is none by itself, as "+ 1" and "a, b",
// stays as it is, and so does a single token.
void KeepTogether(BoxSlot& content, Neighbours const& around);
// The same for what becomes the base of such scripts.
void KeepTogetherAsBase(BoxSlot& content, BoxTypeNumber scripts);
// The same, and no token joins the words beside it.
void KeepApart(BoxSlot& content, Neighbours const& around);
// Whether the operators beside it leave it whole where it stands: b + c is no part of a - b + c.
bool IsPart(Box const& content, Neighbours const& around);
// Whether it is evaluated to a single value, which can take its place: "a, b" and two statements have more.
// What is all of an input may have commas, which some languages read as one statement.
bool HasOneValue(Box const& content, bool isInput);
// What a structure takes of a selected range: numbers as a whole, and no operator, comma or line break at its
// ends, which connect it with what stands beside it. The range itself where it holds nothing else.
struct SelectedOperand
{
    CharacterRange range;
    // The minus of a - b + c is that of b alone, so it goes with the sum, and a plus connects that with a.
    bool needsPlus = false;
};
SelectedOperand OperandIn(Box const& root, CharacterRange const& range);
// Whether each bracket in it has its partner there, too.
bool HasWholeBrackets(Box const& content);
// Takes away the brackets that a call or structure has got as the base of such scripts, which it has no more.
void DropBracketsOfBase(BoxSlot& base, BoxTypeNumber scripts);

// Signs that can only stand before their operand, as nabla and the quantifiers do, have scripts of their own,
// and so has the end of a letter's name that there is not. Between operands bars have them, arrows and what
// no key types: f|ᵤ, M ⊗ₖ N.
bool HasOwnScripts(LexicalClass const& info, std::u16string_view sign);

// For text in whatever language, between these characters; 0 for an end.
// The part at its end that an operator behind it would take: a number, a name, a call or a bracket.
std::u16string_view LastOperandOf(std::u16string_view text);
// The same for a fraction, which goes on with the quotient before it: a/b/c.
std::u16string_view LastQuotientOf(std::u16string_view text);
// What a structure takes of a selected part, as in formulas.
SelectedOperand OperandIn(std::u16string_view text, int start, int end);
// Such as a.b, a part of an object in some languages and a product in others. Either way b has its own
// exponent.
bool BeginsWithPath(std::u16string_view text);
// A formula for that, in which each structure is one letter. Only what begins before that place is in it.
std::u16string OutlineOf(Box const& formula, int end);
// What stands in it behind the last bracket that nothing closes.
std::u16string_view InsideOpenBracket(std::u16string_view text);
// The same behind a bar, as that of a determinant, should one at the end close it.
std::u16string_view InsideOpenBar(std::u16string_view text);
// From the last comma in that bracket on; nothing without such a bracket.
std::u16string_view LastEntryOf(std::u16string_view text);
// Of code, where no quote goes on in the next line.
bool IsInString(std::u16string_view text, int place, std::u16string_view quotes = u"\"");
// In the place of that part of another text. In the language of this program words side by side are a
// product; in others one of them is no name, or both stand in a comment.
std::u16string KeptTogether(std::u16string_view text, std::u16string_view around, int start, int end,
                            bool isOtherLanguage = false);
// The same for many parts of one text, which is read once. It has to stay while this does.
class SurroundingCode
{
public:
    explicit SurroundingCode(std::u16string_view code, bool isOtherLanguage = false);
    std::u16string keepTogether(std::u16string_view text, int start, int end);

private:
    void read();

    std::u16string_view const code;
    bool const isOtherLanguage;
    std::u16string brackets; // the same length, with bars that are some
    std::vector<bool> isInString;
};
bool IsPart(std::u16string_view text, int start, int end);
bool HasOneValue(std::u16string_view text, int start, int end);
// The smallest part that holds the range and more: a word, what is connected with it ever more loosely, what
// stands in a bracket, and the call. The range itself when it is all there is.
CharacterRange PartAround(std::u16string_view text, CharacterRange const& range);
// A complete formula of numbers, names and calls, such as statements never are.
bool IsArithmetic(std::u16string_view text);
// Side by side they would be in one word.
bool JoinWords(char16_t before, char16_t behind);
