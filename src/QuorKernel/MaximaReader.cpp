#include "QuorKernel/MaximaReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Text/CharacterClasses.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputReader.h"
#include "QuorKernel/MaximaNotation.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <cctype>
#include <span>

namespace {

// Names, calls, lists and indices are read here, as they are in maxima's lines. All else is left to the
// reader of formulas, which gets them as operands.

std::u16string textOf(ExprObject const* box)
{
    return box->isString() ? LinkTextToUnicode(box->text()) : std::u16string();
}

bool isToken(ExprRef const& box, std::u16string_view text)
{
    return textOf(box.get()) == text;
}

bool isInName(char16_t c)
{
    return IsASCIILetter(c) || c == u'_' || c == u'%' || c == u'\\' || (c >= u'\u0386' && c < u'\u2000') ||
           (c >= u'\u00C0' && c <= u'\u024F' && c != u'×' && c != u'÷');
}

}

bool IsNameInMaxima(ExprObject const* box)
{
    const std::u16string text = textOf(box);
    return !text.empty() && isInName(text[0]) && text != u"π" && text != u"%";
}

namespace {

ExprRef operand(ExprRef const& meaning)
{
    return MakeFunctionExpr("InterpretationBox", MakeStringExpr("x"), meaning);
}

bool isRow(ExprObject const* box)
{
    return box->isList() || (box->isCallOf("RowBox", 1) && box->part(1)->isList());
}

// ∑ and ∏ take what stands behind them in their row.
bool isSeries(ExprObject const* row)
{
    ExprObject const* const parts = row->isList() ? row : row->part(1);
    ExprObject const* const first = parts->length() > 1 ? parts->part(1) : nullptr;
    return first && (first->isCallOf("UnderoverscriptBox") || first->isCallOf("SubsuperscriptBox")) &&
           first->length() > 2 && (textOf(first->part(1)) == u"∑" || textOf(first->part(1)) == u"∏");
}

// Behind a \ maxima takes anything into a name, which formulas divide there: a\+b is a, \+ and b.
bool isOneName(ExprObject const* box, ExprObject const* next)
{
    const std::u16string name = textOf(box), rest = textOf(next);
    if (!IsNameInMaxima(box) || rest.empty())
        return false;
    std::size_t at = 0;
    bool endsWithMarked = false;
    for (; at < name.size(); ++at) {
        endsWithMarked = name[at] == u'\\';
        at += endsWithMarked;
    }
    const bool isOpen = at > name.size(); // its last \ marks what comes next
    return isOpen || rest[0] == u'\\' || (endsWithMarked && (isInName(rest[0]) || IsASCIIDigit(rest[0])));
}

void addPieces(ExprObject const* box, std::vector<ExprRef>& pieces)
{
    if (box->isCallOf("TagBox", 2) && box->part(2)->isString() && std::string_view(box->text(2)) == "Set")
        box = box->part(1);
    if (!isRow(box) || isSeries(box)) {
        if (!pieces.empty() && isOneName(pieces.back().get(), box))
            pieces.back() = MakeStringExprFromUnicode(textOf(pieces.back().get()) + textOf(box));
        else
            pieces.push_back(box);
        return;
    }
    for (ExprRef const& part : ArgumentsOf(box->isList() ? box : box->part(1)))
        addPieces(part.get(), pieces);
}

// What maxima's lines are made of, and no formula.
bool isKeyword(ExprRef const& piece)
{
    constexpr std::u16string_view words[] = {u"if",   u"then", u"elseif", u"else",   u"for", u"from", u"step",
                                             u"next", u"thru", u"while",  u"unless", u"do",  u"in"};
    return std::ranges::find(words, textOf(piece.get())) != std::end(words);
}

class FormulaReader
{
public:
    explicit FormulaReader(IsMaximaFunction const& isKnownFunction) : isFunction(isKnownFunction) {}

    ExprRef read(std::span<ExprRef const> pieces) const
    {
        if (const auto colon =
                std::ranges::find_if(pieces, [](ExprRef const& p) { return isToken(p, u":"); });
            colon != pieces.end())
            return MaximaCall(":", {read({pieces.begin(), colon}), read({colon + 1, pieces.end()})});
        const std::vector<ExprRef> prepared = prepare(pieces);
        return InMaximasNames(ReadBoxes(MakeListExpr(std::span(prepared)).get()).get());
    }

private:
    using Pieces = std::span<ExprRef const>;

    // All that is no row keeps its shape.
    ExprRef prepareBox(ExprRef const& box) const
    {
        if (isToken(box, u"\uF528") || isToken(box, u"\uF527"))
            throw SyntaxFault{0, Told("A place is still empty.")};
        if (box->isString())
            return IsNameInMaxima(box.get()) ? operand(MaximaName(box->text())) : numberOf(box);
        if (box->isAtom() || box->isRule() || box->hasHead("InterpretationBox") || box->hasHead("TagBox"))
            return box;
        if (box->isCallOf("UnderscriptBox", 2) && textOf(box->part(1)) == u"lim")
            return ExprReplacePart(box, 2, prepareBox(box->part(2)));
        if (!isRow(box.get()))
            return ExprMapParts(box.get(), [this](ExprObject const* part) { return prepareBox(part); });
        std::vector<ExprRef> pieces;
        if (isSeries(box.get())) {
            pieces = ArgumentsOf(box->isList() ? box.get() : box->part(1));
            const ExprRef sign = prepareBox(pieces.front());
            pieces = prepare(Pieces(pieces).subspan(1));
            pieces.insert(pieces.begin(), sign);
        } else if (box->isList() && !box->length()) {
            return box;
        } else if (box->isList() && std::ranges::all_of(ArgumentsOf(box.get()), [](ExprRef const& row) {
                       return row->isList();
                   })) { // the rows of a grid
            return ExprMapParts(box.get(), [this](ExprObject const* row) {
                return ExprMapParts(row, [this](ExprObject const* cell) { return prepareBox(cell); });
            });
        } else {
            addPieces(box.get(), pieces);
            pieces = prepare(pieces);
        }
        return MakeFunctionExpr("RowBox", MakeListExpr(std::span(pieces)));
    }

    // 2.5e-3, and 2.5b-3 with all its digits.
    static ExprRef numberOf(ExprRef const& token)
    {
        std::string text = token->text();
        const std::size_t exponent = text.find_first_of("eEbB");
        if (exponent == text.npos || !std::isdigit(static_cast<unsigned char>(text[0])))
            return token;
        if (text[exponent] == 'b' || text[exponent] == 'B')
            return operand(MaximaName(text));
        return MakeStringExpr(text.replace(exponent, 1, "*^"));
    }

    std::vector<ExprRef> prepare(Pieces pieces) const
    {
        std::vector<ExprRef> prepared;
        const bool hasIntegral = std::ranges::any_of(pieces, isIntegral);
        while (!pieces.empty())
            pieces = pieces.subspan(takeOperand(pieces, prepared, hasIntegral));
        return prepared;
    }

    static bool isIntegral(ExprRef const& piece)
    {
        return isToken(piece, u"∫") ||
               (piece->isCall() && piece->length() > 0 && textOf(piece->part(1)) == u"∫");
    }

    // How many pieces it has taken.
    std::size_t takeOperand(Pieces pieces, std::vector<ExprRef>& prepared, bool hasIntegral) const
    {
        const std::u16string text = textOf(pieces[0].get());
        const bool isMarked = (text == u"%" || text == u"'") && pieces.size() > 1 && baseName(pieces[1]);
        if (isMarked) {
            std::vector<ExprRef> joined(pieces.begin() + 1, pieces.end());
            joined[0] = withMark(joined[0], text == u"%" ? "%" : "'");
            return 1 + takeOperand(joined, prepared, false);
        }
        if (text == u"%") {
            prepared.push_back(operand(MaximaName("%")));
            return 1;
        }
        if (text == u"[" || text == u"{") {
            const std::size_t end = closing(pieces, 0);
            prepared.push_back(
                operand(MaximaCall(text == u"[" ? "[" : "{", arguments(pieces.subspan(1, end - 1)))));
            return end + 1;
        }
        if (hasIntegral && text.size() == 2 && text[0] == u'd') { // dx
            prepared.push_back(pieces[0]);
            return 1;
        }
        for (auto const& [word, sign] :
             {std::pair(u"and", "&&"), std::pair(u"or", "||"), std::pair(u"not", "!")})
            if (text == word) {
                prepared.push_back(MakeStringExpr(sign));
                return 1;
            }
        if (isKeyword(pieces[0]))
            throw SyntaxFault{0, "In a formula \"" + std::string(pieces[0]->text()) +
                                     "\" stands outside of brackets, fractions and powers."};
        if (const std::size_t count = takeDerivative(pieces, prepared); count > 0)
            return count;
        if (ExprRef head = headOf(pieces[0]))
            return takeCall(pieces, std::move(head), prepared);
        if (const std::size_t count = takeRaisedFunction(pieces, prepared); count > 0)
            return count;
        prepared.push_back(prepareBox(pieces[0]));
        return 1;
    }

    // None where anything else is among them.
    static int primesIn(ExprObject const* box)
    {
        const std::u16string text = textOf(box);
        const bool isPrimes = text.find_first_not_of(u"'′″") == text.npos;
        return isPrimes ? int(text.size()) + int(std::ranges::count(text, u'″')) : 0;
    }

    // f'(x), with the prime behind the name or raised.
    std::size_t takeDerivative(Pieces pieces, std::vector<ExprRef>& prepared) const
    {
        const bool isRaised = pieces[0]->isCallOf("SuperscriptBox", 2);
        ExprObject const* const name = isRaised ? pieces[0]->part(1) : pieces[0].get();
        int order = isRaised ? primesIn(pieces[0]->part(2)) : 0;
        std::size_t open = 1;
        for (; open < pieces.size() && primesIn(pieces[open].get()) > 0; ++open)
            order += primesIn(pieces[open].get());
        if (order == 0 || !IsNameInMaxima(name))
            return 0;
        const std::size_t end =
            open < pieces.size() && isToken(pieces[open], u"(") ? closing(pieces, open) : open;
        const std::vector<ExprRef> given =
            end > open ? arguments(pieces.subspan(open + 1, end - open - 1)) : std::vector<ExprRef>();
        if (given.size() != 1)
            throw SyntaxFault{0, "Write diff(y, x), so that it is plain by what y' is the derivative."};
        prepared.push_back(operand(
            MaximaCall("derivative_at", {MaximaName(name->text()), given[0], MakeIntegerExpr(order)})));
        return end + 1;
    }

    // The name at the beginning of x², f₁ and x; null for all else.
    static char const* baseName(ExprRef const& box)
    {
        ExprObject const* base = box.get();
        while (base->isCallOf("SuperscriptBox", 2) || base->isCallOf("SubscriptBox", 2))
            base = base->part(1);
        return IsNameInMaxima(base) ? base->text() : nullptr;
    }

    static ExprRef withMark(ExprRef const& box, std::string const& mark)
    {
        return box->isString() ? MakeStringExpr(mark + box->text())
                               : ExprReplacePart(box, 1, withMark(box->part(1), mark));
    }

    // x and x₁, which a bracket behind it calls.
    ExprRef headOf(ExprRef const& box) const
    {
        if (IsNameInMaxima(box.get()) || textOf(box.get()).starts_with(u'\''))
            return MaximaName(box->text());
        if (!box->isCallOf("SubscriptBox", 2) || !IsNameInMaxima(box->part(1)))
            return nullptr;
        std::vector<ExprRef> pieces, parts = {MaximaName(box->part(1)->text())};
        addPieces(box->part(2), pieces);
        for (ExprRef const& index : arguments(pieces))
            parts.push_back(index);
        return WithEachIndex(MaximaCall("@", parts).get());
    }

    std::size_t takeCall(Pieces pieces, ExprRef head, std::vector<ExprRef>& prepared) const
    {
        std::size_t count = 1;
        if (count < pieces.size() && isToken(pieces[count], u"[")) {
            const std::size_t end = closing(pieces, count);
            std::vector<ExprRef> parts = arguments(pieces.subspan(count + 1, end - count - 1));
            parts.insert(parts.begin(), head);
            head = MaximaCall("@", parts);
            count = end + 1;
        }
        if (count < pieces.size() && isToken(pieces[count], u"(")) {
            const std::size_t end = closing(pieces, count);
            head = call(head, arguments(pieces.subspan(count + 1, end - count - 1)));
            count = end + 1;
        } else if (const std::vector<ExprRef> inside =
                       count < pieces.size() ? inRaisedBracket(pieces[count]) : std::vector<ExprRef>();
                   !inside.empty()) { // f(x)², where the bracket alone is raised
            head = call(head, arguments(Pieces(inside).subspan(1, inside.size() - 2)));
            head = MakeFunctionExpr(Symbol::Power, head, readBox(pieces[count]->part(2)));
            ++count;
        }
        prepared.push_back(operand(head));
        return count;
    }

    static std::vector<ExprRef> inRaisedBracket(ExprRef const& box)
    {
        std::vector<ExprRef> pieces;
        if (box->isCallOf("SuperscriptBox", 2))
            addPieces(box->part(1), pieces);
        const bool isBracket =
            pieces.size() > 1 && isToken(pieces[0], u"(") && closing(pieces, 0) + 1 == pieces.size();
        return isBracket ? pieces : std::vector<ExprRef>();
    }

    // The logarithm to another base has it as an index.
    static ExprRef call(ExprRef const& head, std::vector<ExprRef> const& given)
    {
        static const ExprRef log = MaximaName("log");
        constexpr char const* index = "Maxima`@";
        if (!head->hasHead(index) || head->part(1) != log.get())
            return MakeFunctionExpr(head, std::span(given));
        return MakeFunctionExpr(Symbol::Times, MaximaCall("log", given),
                                MakeFunctionExpr(Symbol::Power, MaximaCall("log", {ExprRef(head->part(2))}),
                                                 MakeIntegerExpr(-1)));
    }

    // sin²(x) is the square of the call, and sin⁻¹(x) the inverse function. Behind x² a bracket is a factor.
    std::size_t takeRaisedFunction(Pieces pieces, std::vector<ExprRef>& prepared) const
    {
        ExprRef const& box = pieces[0];
        if (pieces.size() < 2 || !isToken(pieces[1], u"(") || !box->isCallOf("SuperscriptBox", 2) ||
            !IsNameInMaxima(box->part(1)) || !isFunction(box->part(1)->text()))
            return 0;
        const std::size_t end = closing(pieces, 1);
        const std::string name = box->part(1)->text();
        const ExprRef exponent = readBox(box->part(2));
        const std::vector<ExprRef> given = arguments(pieces.subspan(2, end - 2));
        const bool isInverse = exponent->isMachineInteger() && exponent->integerValue() == -1;
        if (isInverse && !isFunction("a" + name))
            throw SyntaxFault{0, "Write 1/" + name + "(x), or the name of the inverse function."};
        prepared.push_back(operand(isInverse
                                       ? MaximaCall("a" + name, given)
                                       : MakeFunctionExpr(Symbol::Power, MaximaCall(name, given), exponent)));
        return end + 1;
    }

    ExprRef readBox(ExprObject const* box) const
    {
        std::vector<ExprRef> pieces;
        addPieces(box, pieces);
        return read(pieces);
    }

    static std::size_t closing(Pieces pieces, std::size_t open)
    {
        int depth = 0;
        for (std::size_t at = open; at < pieces.size(); ++at) {
            const std::u16string text = textOf(pieces[at].get());
            depth += int(text == u"(" || text == u"[" || text == u"{") -
                     int(text == u")" || text == u"]" || text == u"}");
            if (depth == 0)
                return at;
        }
        throw SyntaxFault{0, "A bracket has no partner in the same place of the formula."};
    }

    std::vector<ExprRef> arguments(Pieces pieces) const
    {
        std::vector<ExprRef> given;
        int depth = 0;
        std::size_t start = 0;
        for (std::size_t at = 0; at <= pieces.size() && !pieces.empty(); ++at) {
            const std::u16string text = at < pieces.size() ? textOf(pieces[at].get()) : u",";
            depth += int(text == u"(" || text == u"[" || text == u"{") -
                     int(text == u")" || text == u"]" || text == u"}");
            if (text != u"," || depth > 0)
                continue;
            given.push_back(read(pieces.subspan(start, at - start)));
            start = at + 1;
        }
        return given;
    }

    IsMaximaFunction const& isFunction;
};

bool isLineBreak(ExprRef const& box)
{
    return isToken(box, u"\n") || isToken(box, u"\uF3A3");
}

// With a break between the lines, which may stand in a list.
std::vector<ExprRef> piecesOf(ExprObject const* boxes)
{
    while (boxes->hasHead("BoxData") || boxes->hasHead("FormBox") || boxes->hasHead("StyleBox"))
        boxes = boxes->part(1);
    std::vector<ExprRef> pieces;
    for (ExprRef const& line : ItemsOf(boxes)) {
        if (!pieces.empty() && !isLineBreak(pieces.back()) && !isLineBreak(line))
            pieces.push_back(MakeStringExpr("\n"));
        addPieces(line.get(), pieces);
    }
    return pieces;
}

}

ExprRef ReadMaximaFormula(ExprObject const* boxes, IsMaximaFunction const& isFunction)
{
    return FormulaReader(isFunction).read(piecesOf(boxes));
}

namespace {

std::string writeSeen(ExprObject const* formula)
{
    constexpr char const* equation = "Maxima`=";
    const bool isSum = formula->isCallOf(Symbol::Plus), isEquation = formula->hasHead(equation);
    if (!isSum && !isEquation) {
        const bool isWhole = formula->isAtom() || MaximaFormOf(formula);
        const std::string text = WriteMaxima(formula, true);
        return isWhole && !text.starts_with('-') ? text : '(' + text + ')';
    }
    std::string text;
    for (ExprRef const& part : ArgumentsOf(formula))
        text += (text.empty() ? "" : isSum ? "+" : "=") + writeSeen(part.get());
    return text;
}

int depthOf(ExprRef const& piece)
{
    const std::u16string text = textOf(piece.get());
    return int(text == u"(" || text == u"[" || text == u"{") -
           int(text == u")" || text == u"]" || text == u"}");
}

// Where a formula begins and ends: at commas and words of maxima's lines, and at brackets without a partner.
std::vector<bool> divisions(std::span<ExprRef const> pieces)
{
    std::vector<bool> divides(pieces.size());
    std::vector<std::size_t> open;
    for (std::size_t at = 0; at < pieces.size(); ++at)
        if (const int depth = depthOf(pieces[at]); depth > 0)
            open.push_back(at);
        else if (depth < 0 && open.empty())
            divides[at] = true;
        else if (depth < 0)
            open.pop_back();
    for (const std::size_t at : open)
        divides[at] = true;
    int depth = 0;
    for (std::size_t at = 0; at < pieces.size(); ++at) {
        depth += divides[at] ? 0 : depthOf(pieces[at]);
        const bool isSeparator = isToken(pieces[at], u",") || isToken(pieces[at], u";") ||
                                 isToken(pieces[at], u"$") || isLineBreak(pieces[at]) ||
                                 isKeyword(pieces[at]);
        divides[at] = divides[at] || (depth == 0 && isSeparator);
    }
    return divides;
}

bool isOperator(ExprRef const& piece)
{
    constexpr std::u16string_view operators[] = {u"+", u"-", u"−", u"*", u"/", u"=", u"^", u":", u":=",
                                                 u"<", u">", u"≤", u"≥", u"≠", u"·", u"⋅", u"×", u" "};
    return std::ranges::find(operators, textOf(piece.get())) != std::end(operators);
}

}

std::string WriteMaximaLines(ExprObject const* boxes, IsMaximaFunction const& isFunction)
{
    const std::vector<ExprRef> pieces = piecesOf(boxes);
    const std::vector<bool> divides = divisions(pieces);
    const FormulaReader reader(isFunction);
    std::string text;
    for (std::size_t start = 0; start < pieces.size();) {
        // Operators at the ends of what is between have an operand outside.
        if (divides[start] || isOperator(pieces[start])) {
            const std::string token = pieces[start]->text();
            text += isLineBreak(pieces[start]) ? ";\n" : isKeyword(pieces[start]) ? ' ' + token + ' ' : token;
            ++start;
            continue;
        }
        std::size_t end = start;
        while (end < pieces.size() && !divides[end])
            ++end;
        while (isOperator(pieces[end - 1]))
            --end;
        text += writeSeen(reader.read(std::span(pieces).subspan(start, end - start)).get());
        start = end;
    }
    return text;
}
