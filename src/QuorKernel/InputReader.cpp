#include "QuorKernel/InputReader.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/Text/UTF8.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/InputExpression.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/MathNotation.h"
#include "QuorKernel/NamesAtSchool.h"
#include "QuorKernel/SchoolNotation.h"
#include "QuorKernel/Sentences.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <span>

namespace {

std::vector<ExprRef> parseCalculation(std::string const& written, std::span<ExprRef const> operands)
{
    ExamineSource(written);
    const bool hasAlgebra = Kernel::running().algebra.isInstalled();
    const std::string source =
        WithSquareBrackets(WithRoots(hasAlgebra ? WithIntegralCalls(written) : written), operands);
    ParserOffsets offsets;
    SYLink* link = nullptr;
    if (ParseTextToLink(WithIndices(source), ParseMode::Everything, &offsets, &link) != ParserStatus::Read)
        RefuseRest(written, source, operands, int(offsets.first));

    const SYLinkHandle parsed(link);
    std::vector<ExprRef> expressions;
    while (SYReady(link)) {
        const ExprRef read = ReadExprFromLink(link);
        if (!read)
            throw SyntaxFault{0, Told("The expression is nested too deeply.")};
        expressions.push_back(CompleteExpression(read.get(), source, operands));
    }
    return expressions;
}

// Whoever has typed a sentence asks for no operator in it.
std::vector<ExprRef> parse(std::string const& text, std::span<ExprRef const> operands)
{
    try {
        return parseCalculation(text, operands);
    } catch (SyntaxFault& fault) {
        if (HoldsSentence(text))
            fault.text = Told("These words are no calculation. For words choose the style Text.");
        throw;
    }
}

ExprRef power(ExprRef base, ExprRef exponent)
{
    return MakeFunctionExpr(Symbol::Power, AssigningNothing(base.get()), AssigningNothing(exponent.get()));
}

ExprRef divide(ExprRef dividend, ExprRef divisor)
{
    return MakeFunctionExpr(Symbol::Times, AssigningNothing(dividend.get()),
                            power(divisor, MakeIntegerExpr(-1)));
}

bool isRow(ExprObject const* box)
{
    return box->isList() || (box->hasHead("RowBox") && box->length() == 1) ||
           (box->hasHead("BoxData") && box->length() > 0);
}

// TagBox[box, DebugTag[17]]: the front end knows the box by this number.
bool isNumbered(ExprObject const* box)
{
    return box->isCallOf("TagBox", 2) && box->part(2)->isCallOf("DebugTag", 1);
}

// Lists of arguments and single operators are no expressions.
bool isExpression(ExprObject const* boxes)
{
    if (boxes->isString())
        return std::isalnum(static_cast<unsigned char>(boxes->text()[0])) || boxes->text()[0] == '$';
    ExprObject const* const parts = boxes->isCallOf("RowBox", 1) ? boxes->part(1) : nullptr;
    for (int i = 1; parts && parts->isList() && i <= parts->length(); ++i)
        if (parts->part(i)->isString() && std::string_view(parts->text(i)) == ",")
            return false;
    return true;
}

// What the palettes and other programs have, and how the reader of text knows it.
struct Sign
{
    char16_t sign;
    std::u16string_view code;
};
constexpr Sign operatorSigns[] = {{u'\u00B7', u"* DotOperator *"},
                                  {u'\u22C5', u"* DotOperator *"},
                                  {u'\u2219', u"* DotOperator *"},
                                  {u'\u2022', u"* DotOperator *"},
                                  {u'\u00D7', u"* Multiplication *"},
                                  {u'\u00F7', u"/"},
                                  {u'\u2217', u"*"}, // of pages that TeX has set, as are ⩽ and ⩾
                                  {u'\u2013', u"-"},
                                  {u'\u2010', u"-"},
                                  {u'\u2212', u"-"},
                                  {u'\u2264', u"<="},
                                  {u'\u2265', u">="},
                                  {u'\u2A7D', u"<="},
                                  {u'\u2A7E', u">="},
                                  {u'\u2260', u"!="},
                                  {u'\u2227', u"&&"},
                                  {u'\u2228', u"||"},
                                  {u'\u00AC', u"!"},
                                  {u'\u2019', u"'"},
                                  {u'\u00B4', u"'"},
                                  {u'\u2032', u"'"},
                                  {u'\u2033', u"''"},
                                  {u'\u2034', u"'''"},
                                  {u'\u2192', u"->"},
                                  {u'\u00B5', u"\u03BC"}, // the signs of units are letters like these
                                  {u'\u2126', u"\u03A9"},
                                  {u'\uF3A3', u"\n"}}; // the break between typed lines

// Exponents and indices without boxes, as pages and keyboards have them: x², v₀, e⁻ᵏᵗ.
struct SmallCharacters
{
    char16_t sign;
    std::u16string_view small, plain;
};
constexpr SmallCharacters smallCharacters[] = {
    {u'^', u"⁰¹²³⁴⁵⁶⁷⁸⁹⁻⁺ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻᵀ", u"0123456789-+abcdefghijklmnoprstuvwxyzT"},
    {u'_', u"₀₁₂₃₄₅₆₇₈₉₋₊ₐₑₕᵢⱼₖₗₘₙₒₚᵣₛₜᵤᵥₓ", u"0123456789-+aehijklmnoprstuvx"}};

// Writes those with which the rest begins as typed ones; returns how many. What follows is none of them: v₀t.
std::size_t addSmallCharacters(std::u16string_view rest, std::u16string& text)
{
    for (SmallCharacters const& row : smallCharacters) {
        const std::size_t count = std::min(rest.find_first_not_of(row.small), rest.size());
        if (count == 0)
            continue;
        std::u16string plain;
        for (const char16_t small : rest.substr(0, count)) {
            plain += row.plain[row.small.find(small)];
            if (row.sign == u'^' && IsASCIILetter(plain.back())) // k and t are factors, and max is an index
                plain += u' ';
        }
        const bool isNumber = plain.find_first_not_of(u"0123456789") == plain.npos;
        text += row.sign + (isNumber ? plain : u'(' + plain + u')');
        if (count < rest.size())
            text += u' ';
        return count;
    }
    return 0;
}

constexpr std::string_view degreeSign = "\u00B0";

// Of 90°/alpha° both are angles, and so of text such as 90°/30°. False without a number or name before the
// sign.
bool addDegrees(std::u16string& text)
{
    const auto isPartOfAngle = [](char16_t c) {
        return !IsWholeName(c) && (c > 0x7F || std::isalnum(c) || c == u'.' || c == u'_');
    };
    const auto start = std::find_if_not(text.rbegin(), text.rend(), isPartOfAngle).base();
    if (start == text.end())
        return false;
    text.insert(start, u'(');
    text += u" \u00B0)";
    return true;
}

// Of 1/3½ all of 3½ is below the line, and so of text.
void addTypedFraction(std::u16string_view typedBefore, char16_t sign, std::u16string& text)
{
    const std::string before = ToUTF8(typedBefore);
    const std::string_view number = NumberBefore(before);
    const bool isMixed = IsWholeNumber(number);
    if (isMixed)
        text.insert(text.find_last_not_of(u' ') + 1 - number.size(), u"(");
    text.append(isMixed ? u"+" : u"").append(1, sign).append(isMixed ? u")" : u"");
}

// Keyboards with º have no °, and it looks alike. Behind a letter it belongs to the name: nº.
bool isDegree(std::u16string_view typed, std::size_t at)
{
    return typed[at] == u'\u00B0' || (typed[at] == u'\u00BA' && (at == 0 || IsASCIIDigit(typed[at - 1])));
}

// Of the units °C and °F, which are letters like other units; 0 for any other °, such as that of 45°x.
char16_t unitOfTemperature(std::u16string_view rest)
{
    if (rest.size() < 2 || (rest.size() > 2 && (IsASCIILetter(rest[2]) || IsASCIIDigit(rest[2]))))
        return 0;
    return rest[1] == u'C' ? u'\u2103' : rest[1] == u'F' ? u'\u2109' : u'\0';
}

// A token, or all that somebody has typed in a cell of plain text. What stands in quotes stays.
std::string textOfToken(ExprObject const* token)
{
    const std::u16string typed = LinkTextToUnicode(token->text());
    std::u16string text;
    bool isQuoted = false;
    for (std::size_t at = 0; at < typed.size(); ++at) {
        const std::u16string_view rest = std::u16string_view(typed).substr(at);
        if (const std::size_t count = isQuoted ? 0 : addSmallCharacters(rest, text); count > 0) {
            at += count - 1;
            continue;
        }
        auto const* const sign = std::ranges::find(operatorSigns, typed[at], &Sign::sign);
        if (!isQuoted && sign != std::end(operatorSigns)) {
            text += sign->code;
            continue;
        }
        if (!isQuoted && isDegree(typed, at)) {
            if (const char16_t unit = unitOfTemperature(rest)) {
                text.append(text.empty() ? u"" : u" ").push_back(unit);
                ++at;
            } else if (!addDegrees(text)) {
                text += u'\u00B0';
            }
            continue;
        }
        if (!isQuoted && IsWholeName(typed[at]) && FractionIn(ToUTF8(rest.substr(0, 1)))) {
            addTypedFraction(std::u16string_view(typed).substr(0, at), typed[at], text);
            continue;
        }
        isQuoted ^= typed[at] == u'"';
        if (isQuoted && typed[at] == u'\\' && at + 1 < typed.size())
            text += typed[at++];
        text += typed[at];
    }
    return ToUTF8(text);
}

bool isLogarithm(ExprObject const* box)
{
    return box->isCallOf("SubscriptBox", 2) && box->part(1)->isString() &&
           FunctionMeantBy(box->text(1)) == "Log";
}

// x₁ and x̄ as they are typed: x_1. Empty for boxes that are no names.
std::string typedName(ExprObject const* box)
{
    if (!box->isCallOf("SubscriptBox", 2) || isLogarithm(box))
        return box->isString() ? textOfToken(box) : ToUTF8(AccentedName(box));
    std::string name = typedName(box->part(1)) + '_';
    for (ExprRef const& part : PartsOfRow(box->part(2))) {
        const std::string token = typedName(part.get());
        name += token == "," ? "_" : name.ends_with('_') ? token : ' ' + token;
    }
    return NameBefore(name) == name ? name : std::string();
}

bool isLineBreak(ExprObject const* box)
{
    return box->isString() && textOfToken(box) == "\n";
}

// Typed lines, each of which is an input, in one cell.
bool hasLines(ExprObject const* boxes)
{
    return boxes->hasHead("BoxData") && boxes->length() > 0 && boxes->part(1)->isList();
}

bool endsLine(ExprObject const* box)
{
    while (box->isCall() && box->length() > 0)
        box = box->part(box->length());
    return box->isString() && textOfToken(box).ends_with('\n');
}

// With a break between any two of them, which the program may leave out.
std::vector<ExprRef> linesOf(ExprObject const* boxes)
{
    std::vector<ExprRef> lines;
    for (ExprRef const& line : ArgumentsOf(boxes->part(1))) {
        if (!lines.empty() && !isLineBreak(line.get()) && !endsLine(lines.back().get()))
            lines.push_back(MakeStringExpr("\n"));
        lines.push_back(line);
    }
    return lines;
}

// Of 250/2 and 250², which may be the end of 1 250/2; null without one.
ExprObject const* firstToken(ExprObject const* box)
{
    while (box->isCallOf("FractionBox", 2) || box->isCallOf("SuperscriptBox", 2))
        box = box->part(1);
    return box->isString() ? box : nullptr;
}

// A raised sign that is no exponent: that of f″, and of 30° where it is raised once more, as TeX has it. Null
// for anything else.
ExprRef raisedMark(ExprObject const* box)
{
    if (!box->isCallOf("SuperscriptBox", 2) || !box->part(2)->isString())
        return nullptr;
    const std::string mark = textOfToken(box->part(2));
    if (mark == degreeSign || mark == "\u2218")
        return MakeStringExprFromUnicode(u"\u00B0");
    return mark.find_first_not_of('\'') == std::string::npos ? ExprRef(box->part(2)) : nullptr;
}

bool isClosing(ExprObject const* box)
{
    const std::string_view token = box->isString() ? box->text() : "";
    return token == ")" || token == "]" || token == "}";
}

constexpr Sentence wholeExponent = "Put all of the number into the fraction or power, not only its end.";

// A row is the text of its tokens; any other box is one operand in it.
class RowText
{
public:
    void add(ExprObject const* box)
    {
        lookForLetterOfSign(box);
        if (isNumbered(box) && !isExpression(box->part(1)))
            box = box->part(1);
        if (box->isString()) {
            const std::string token = textOfToken(box);
            const int characters = int(LinkTextToUnicode(box->text()).size());
            const std::string_view last = std::string_view(text).substr(text.rfind(' ') + 1);
            if (token.starts_with("^(") && token.find('+') != token.npos && last.starts_with(OperandPrefix))
                throw SyntaxFault{length, Told(wholeExponent)}; // the ˣ⁺¹ of e²ˣ⁺¹, whose 2 is in a box
            if (Fraction const* const fraction = FractionIn(token))
                addFraction(*fraction, token.substr(fraction->sign.size()), characters);
            else if (token.starts_with(degreeSign))
                addDegree(token.substr(degreeSign.size()), characters);
            else
                addToken(token, characters);
        } else if (const std::string name = typedName(box); !name.empty()) {
            addToken(name, lengthOf(box));
        } else if (IsDifferential(box)) {
            addToken(std::string(DifferentialSign), 1);
        } else if (HasLimits(box, u"\u222B") && Kernel::running().algebra.isInstalled()) {
            addToken("\u222B {", 1);
            add(box->part(2));
            addToken(",", 0);
            add(box->part(3));
            addToken("}", 0);
        } else if (hasLines(box)) {
            for (ExprRef const& line : linesOf(box))
                add(line.get());
        } else if (isRow(box)) {
            if (box->isList())
                addParts(ArgumentsOf(box));
            else
                add(box->part(1));
        } else if (const ExprRef mark = raisedMark(box)) {
            add(box->part(1));
            add(mark.get());
        } else if (box->isCallOf("SuperscriptBox", 2) && mayGiveArguments(box->part(1))) {
            add(box->part(1));
            addToken(std::string(RaisingSign), 0);
            addOperand(box->part(2), ReadBoxes);
        } else if (box->isCallOf("SuperscriptBox", 2) && (text.ends_with('_') || isClosing(box->part(1)))) {
            // The 1² of x_1², and the )² of (x + 1)² where each bracket is a token.
            add(box->part(1));
            addToken("^", 0);
            addOperand(box->part(2), ReadBoxes);
        } else if (const std::vector<ExprRef> parts = QuotientBeforeDifferential(box, text); !parts.empty()) {
            for (ExprRef const& part : parts)
                add(part.get());
        } else {
            if (box->isCallOf("FractionBox", 2) && box->part(1)->isString() && box->part(2)->isString())
                ExamineMixedNumber(text, box->text(1), box->text(2), length);
            if (ExprObject const* const token = firstToken(box))
                examineBefore(textOfToken(token), box->isCallOf("SuperscriptBox", 2) ? "^" : "");
            addOperand(box, ReadBoxes);
        }
    }

    void addIndexed(ExprObject const* name, ExprObject const* indices)
    {
        addToken("Subscript [", 0);
        addOperand(name, ReadBoxes);
        addToken(",", 0);
        add(indices);
        addToken("]", 0);
    }

    std::vector<ExprRef> read() const
    {
        try {
            return parse(text, operands);
        } catch (SyntaxFault& fault) {
            fault.position = positionInBoxes(fault.position);
            throw;
        }
    }

private:
    static int lengthOf(ExprObject const* boxes)
    {
        return int(LinkTextToUnicode(PlainTextOfBoxes(boxes).c_str()).size());
    }

    void addOperand(ExprObject const* boxes, ExprRef (*read)(ExprObject const*))
    {
        auto& textBefore = Kernel::running().typedInput->textBefore;
        const TypedInput::TextBefore here{text, textBefore};
        const Temporarily before(textBefore, &here);
        try {
            addValue(read(boxes), lengthOf(boxes));
        } catch (SyntaxFault& fault) {
            fault.position += length;
            throw;
        }
    }

    void addValue(ExprRef value, int characters)
    {
        addToken(std::string(OperandPrefix) + std::to_string(operands.size()), characters);
        operands.push_back(std::move(value));
    }

    // The (x) behind sin, f' or a name that only the text before it makes a function.
    bool mayGiveArguments(ExprObject const* box) const
    {
        if (!box->isCallOf("RowBox", 1) || !box->part(1)->isList() || NameBefore(text).empty())
            return false;
        const std::vector<ExprRef> parts = ArgumentsOf(box->part(1));
        int depth = 0;
        const auto closesFirst = [&depth](ExprRef const& part) {
            const std::string_view token = part->isString() ? part->text() : "";
            depth += (token == "(") - (token == ")");
            return depth == 0;
        };
        return parts.size() > 1 && std::ranges::find_if(parts, closesFirst) == parts.end() - 1;
    }

    void addParts(std::vector<ExprRef> parts)
    {
        OpenRowBeforeDifferential(parts, text);
        for (std::span<ExprRef const> rest = parts; !rest.empty();) {
            const std::size_t count = CountOfNotation(rest, text);
            if (count == 1) {
                add(rest[0].get());
            } else {
                const ExprRef notation = MakeListExpr(rest.first(count));
                lookForLetterOfSign(notation.get());
                addOperand(notation.get(), ReadNotation);
                if (letterOfSign.empty())
                    letterOfSign = LetterBelow(rest[0].get());
            }
            rest = rest.subspan(count);
        }
    }

    // In lim x² + x the limit is that of x², and so are sums. Whoever has written that may have meant all of
    // it.
    void lookForLetterOfSign(ExprObject const* box)
    {
        if (letterOfSign.empty())
            return;
        const bool isMeant = HoldsFreeLetter(box, letterOfSign);
        if (isMeant)
            Kernel::running().report(
                "General", "sign",
                Told("lim and ∑ take the product behind them. A sum needs brackets: lim (x^2 + x)."));
        constexpr std::string_view ends = ",;=\n)]}";
        if (isMeant || (box->isString() && ends.find(box->text()) != ends.npos))
            letterOfSign.clear();
    }

    struct Token
    {
        int place; // in the text, in characters
        int start; // in the characters of the boxes, which it has so many of
        int length;
    };

    int positionInBoxes(int place) const
    {
        const auto next = std::ranges::upper_bound(tokens, place, {}, &Token::place);
        if (next == tokens.begin())
            return 0;
        Token const& token = *std::prev(next);
        return token.start + std::min(place - token.place, token.length);
    }

    // 3½ is a number, and exact. Names behind the sign may be stored with it.
    void addFraction(Fraction const& fraction, std::string const& name, int characters)
    {
        const std::string sign(fraction.sign);
        const bool isMixed = IsWholeNumber(std::string_view(text).substr(text.rfind(' ') + 1));
        if (!isMixed || !changeNumberBefore('+' + sign, 1))
            addToken(sign, 1);
        if (!name.empty())
            addToken(name, characters - 1);
    }

    // What is typed behind the sign may be stored with it: 45°t, 12°30'.
    void addDegree(std::string const& rest, int characters)
    {
        if (!changeNumberBefore(" " + std::string(degreeSign), 1))
            addToken(std::string(degreeSign), 1);
        if (!rest.empty())
            addToken(rest, characters - 1);
    }

    // The last token, if it is a number. That of r³ ends with one.
    static std::string_view numberAtEnd(std::string_view text)
    {
        text = WithoutBlanksBehind(text);
        text.remove_prefix(text.rfind(' ') + 1);
        return NumberBefore(text) == text ? text : std::string_view();
    }

    // Puts one value in the place of the number that ends the text and what follows it: 3½, 90°. So both are
    // angles in 90°/30°. False without a number.
    bool changeNumberBefore(std::string const& rest, int characters)
    {
        const std::string number(numberAtEnd(text));
        const std::string_view before = std::string_view(text).substr(0, text.size() - number.size());
        if (number.empty() || !numberAtEnd(before).empty())
            return false;
        const Token last = tokens.back();
        tokens.pop_back();
        text.resize(before.size() - std::min<std::size_t>(before.size(), 1));
        textLength = last.place - int(!before.empty());
        length = last.start;
        addValue(parse(number + rest, {}).front(), last.length + characters);
        return true;
    }

    // The half of 3½, what is typed as 2.5e-3, 3x10^8 and 0xFF, and the indices of v_0, a_1_2 and x_(n+1).
    bool isRestOfNumber(std::string const& token) const
    {
        const auto isOfName = [](char c) {
            return std::isalnum(static_cast<unsigned char>(c)) || (c & 0x80);
        };
        const char last = text.empty() ? ' ' : text.back(),
                   beforeIndex = text.size() > 1 ? text.end()[-2] : ' ';
        if (last == '_' ? isOfName(beforeIndex) && (IsWholeNumber(token) || token == "(")
                        : isOfName(last) && token.starts_with('_'))
            return true;
        const std::string_view before = std::string_view(text).substr(text.rfind(' ') + 1);
        return (FractionIn(token) && IsWholeNumber(before)) ||
               (before == "0" && std::isalpha(static_cast<unsigned char>(token[0]))) ||
               ((BeginsExponent(token) || token == TimesTen) && !numberAtEnd(text).empty());
    }

    // A line or an exponent may have taken the end of a number. What is refused without it is refused here:
    // 1 250/2, 1.5e-3/2 and 15%².
    void examineBefore(std::string const& token, char const* sign) const
    {
        constexpr std::size_t most = 40;
        const std::size_t start = text.size() > most ? text.find(' ', text.size() - most) : 0;
        const std::string before = text.substr(std::min(start, text.size()));
        const bool isRest = isRestOfNumber(token);
        try {
            ExamineSource(before + (isRest ? "" : " ") + token + sign);
        } catch (SyntaxFault& fault) {
            fault.position = positionInBoxes(textLength - CharacterCount(before) + fault.position);
            throw;
        }
        if (isRest && FractionIn(token))
            throw SyntaxFault{length, Told(wholeExponent)};
    }

    // Tokens stay apart, but for the two brackets of a part and the rest of a number. An index has no point:
    // that of v_1.v_2 multiplies.
    void addToken(std::string const& token, int characters)
    {
        const std::string number = token.substr(0, token.find('.')), rest = token.substr(number.size());
        if (text.ends_with('_') && !rest.empty() && IsWholeNumber(number)) {
            addToken(number, int(number.size()));
            addToken(rest, characters - int(number.size()));
            return;
        }
        const bool isBracket = token == "[" || token == "]";
        const bool standsApart =
            !text.empty() && !(isBracket && text.back() == token[0]) && !isRestOfNumber(token);
        if (standsApart)
            text += ' ';
        const int place = textLength + int(standsApart);
        tokens.push_back({place, length, characters});
        text += token;
        textLength = place + CharacterCount(token);
        length += characters;
    }

    std::string text;
    int textLength = 0; // in characters
    std::vector<Token> tokens;
    int length = 0; // of the boxes
    std::vector<ExprRef> operands;
    std::u16string letterOfSign; // of a limit or a sum that has ended
};

ExprRef readGrid(ExprObject const* rows)
{
    std::vector<ExprRef> lists;
    for (int i = 1; i <= rows->length(); ++i) {
        if (!rows->isList() || !rows->part(i)->isList()) // which shows nothing of what it holds
            RefuseSign("GridBox", {});
        std::vector<ExprRef> cells;
        for (int j = 1; j <= rows->part(i)->length(); ++j)
            cells.push_back(ReadBoxes(rows->part(i, j)));
        lists.push_back(MakeListExpr(std::span(cells)));
    }
    return MakeListExpr(std::span(lists));
}

// The base of a logarithm, or an index.
ExprRef readIndexed(ExprObject const* box)
{
    if (isLogarithm(box))
        return MakeFunctionExpr(Symbol::Function,
                                MakeFunctionExpr("Log", ReadBoxes(box->part(2)),
                                                 MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1))));
    RowText name;
    name.addIndexed(box->part(1), box->part(2));
    return name.read().front();
}

struct BoxReading
{
    char const* box;
    int arguments; // at least
    ExprRef (*read)(ExprObject const* box);
};

ExprRef readContents(ExprObject const* box)
{
    return ReadBoxes(box->part(1));
}

ExprRef readTagged(ExprObject const* box)
{
    const std::string_view tag = box->length() > 1 && box->part(2)->isString() ? box->text(2) : "";
    // The sign of derivatives and integrals is no variable, which would cancel out in dy/dx.
    if (tag == "Differential")
        RefuseSign("d", "d");
    ExprRef content = readContents(box);
    if (tag == "Binomial" && content->isListOf(2) && content->part(1)->isListOf(1) &&
        content->part(2)->isListOf(1))
        return MakeFunctionExpr("Binomial", content->part(1, 1), content->part(2, 1));
    return isNumbered(box) ? Kernel::running().debugger.mark(std::move(content), box->part(2)->partInteger(1))
                           : content;
}

ExprRef readFraction(ExprObject const* box)
{
    const ExprRef derivative = ReadDerivative(box);
    return derivative ? derivative : divide(ReadBoxes(box->part(1)), ReadBoxes(box->part(2)));
}

// sin²(x) is the square of the call, and sin⁻¹(x) the inverse function.
ExprRef readPower(ExprObject const* box)
{
    const ExprRef exponent = ReadBoxes(box->part(2));
    const std::string name = box->part(1)->isString() ? FunctionMeantBy(box->text(1)) : std::string();
    if (name.empty() || NameInBooks(name).empty())
        return power(ReadBoxes(box->part(1)), exponent);
    const ExprRef slot = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(1));
    const std::string inverse = InverseInBooks(name);
    if (exponent->isMachineInteger() && exponent->integerValue() == -1 && !inverse.empty())
        return MakeFunctionExpr(Symbol::Function, MakeFunctionExpr(inverse.c_str(), slot));
    return MakeFunctionExpr(Symbol::Function, power(MakeFunctionExpr(name.c_str(), slot), exponent));
}

constexpr BoxReading boxReadings[] = {
    {"FractionBox", 2, readFraction},
    {"SuperscriptBox", 2, readPower},
    {"SqrtBox", 1,
     [](ExprObject const* box) {
         return power(ReadBoxes(box->part(1)), divide(MakeIntegerExpr(1), MakeIntegerExpr(2)));
     }},
    {"RadicalBox", 2,
     [](ExprObject const* box) {
         return power(ReadBoxes(box->part(1)), divide(MakeIntegerExpr(1), ReadBoxes(box->part(2))));
     }},
    {"SubscriptBox", 2, readIndexed},
    {"SubsuperscriptBox", 3,
     [](ExprObject const* box) { return power(readIndexed(box), ReadBoxes(box->part(3))); }},
    {"GridBox", 1, [](ExprObject const* box) { return readGrid(box->part(1)); }},
    {"InterpretationBox", 2, [](ExprObject const* box) { return ExprRef(box->part(2)); }},
    {"StyleBox", 1, readContents},
    {"FormBox", 1, readContents},
    {"TagBox", 1, readTagged},
    {"FrameBox", 1, readContents},
    {"AdjustmentBox", 1, readContents},
    {"PanelBox", 1, readContents},
};

void appendPlainText(ExprObject const* boxes, std::string& text)
{
    if (boxes->isAtom()) {
        if (char const* const characters = boxes->text())
            text += isLineBreak(boxes) ? "\n" : characters;
        return;
    }
    for (ExprRef const& part : hasLines(boxes) ? linesOf(boxes) : ArgumentsOf(boxes))
        if (!part->isRule())
            appendPlainText(part.get(), text);
}

}

// Its tokens, with brackets around what stands in a box of its own: the f(x) of √(f(x)) = 3 begins no line.
static std::string tokensIn(ExprObject const* boxes)
{
    if (const std::string name = typedName(boxes); boxes->isAtom() || !name.empty())
        return name + ' ';
    std::string text;
    for (ExprRef const& part : hasLines(boxes) ? linesOf(boxes) : ArgumentsOf(boxes)) {
        const std::string tokens = tokensIn(part.get());
        if (text.ends_with("_ ") && IsASCIIDigit(char16_t(tokens[0]))) // x_ and 1
            text.pop_back();
        text += isRow(boxes) || raisedMark(boxes) ? tokens : "( " + tokens + ") ";
    }
    return text;
}

static std::vector<ExprRef> readRow(ExprObject const* boxes)
{
    RowText row;
    row.add(boxes);
    return row.read();
}

constexpr char16_t emptyPlaces[] = {PlaceholderCharacter, SelectedPlaceholderCharacter, 0};

// Squares that are still to be filled are no variables, or 3 + □/□ would be 4. What is shown may hold them,
// as a button of a palette does.
static bool hasEmptyPlace(ExprObject const* input)
{
    if (input->isSymbol())
        return LinkTextToUnicode(input->text()).find_first_of(emptyPlaces) != std::u16string::npos;
    if (!input->isCall() || SymbolClass(input->head()) == ExprSymbolClass::Held)
        return false;
    return hasEmptyPlace(input->head()) ||
           std::ranges::any_of(ArgumentsOf(input), hasEmptyPlace, &ExprRef::get);
}

// Without brackets behind them or an index, and not in an option: AxesLabel -> {t, N}.
static void findLettersAlone(ExprObject const* input, std::set<std::string, std::less<>>& letters)
{
    std::string_view name = input->isSymbol() ? input->text() : "";
    name.remove_prefix(name.rfind('`') + 1);
    if (IsAlsoLetter(name))
        letters.emplace(name);
    if (!input->isCall() || IsNameWithIndex(input))
        return;
    for (int i = 1; i <= input->length() - int(input->isRule()); ++i)
        findLettersAlone(input->part(i), letters);
}

// As that of # 1st part, unlike #^2 &.
static bool hasSlotAlone(ExprObject const* part)
{
    if (part->isAtom() || part->isCallOf(Symbol::Function))
        return false;
    return part->isCallOf(Symbol::Slot) || hasSlotAlone(part->head()) ||
           std::ranges::any_of(ArgumentsOf(part), hasSlotAlone, &ExprRef::get);
}

std::vector<ExprRef> ReadInput(ExprObject const* input, std::set<std::string> const& givenFunctions)
{
    TypedInput typed(tokensIn(input));
    typed.givenFunctions = givenFunctions;
    const Temporarily whole(Kernel::running().typedInput, &typed);
    std::vector<ExprRef> expressions = readRow(input), again;
    for (std::size_t i = 0; i < expressions.size(); ++i) {
        std::set<std::string, std::less<>> letters;
        findLettersAlone(expressions[i].get(), letters);
        if (!letters.empty() && letters != std::exchange(typed.lettersAlone, letters))
            again = readRow(input);
        if (!letters.empty())
            expressions[i] = again.at(i);
    }
    if (std::ranges::any_of(expressions, hasEmptyPlace, &ExprRef::get))
        throw SyntaxFault{int(LinkTextToUnicode(PlainTextOfBoxes(input).c_str()).find_first_of(emptyPlaces)),
                          Told("A place is still empty.")};
    if (std::ranges::any_of(expressions, hasSlotAlone, &ExprRef::get))
        throw SyntaxFault{
            int(LinkTextToUnicode(PlainTextOfBoxes(input).c_str()).find(u'#')),
            Told("# stands for what is given to a function that ends with &. A remark is written "
                 "(* like this *).")};
    return expressions;
}

std::vector<ExprRef> StatementsIn(ExprRef const& input)
{
    return input->isCallOf(Symbol::CompoundExpression) ? ArgumentsOf(input.get()) : std::vector{input};
}

ExprRef ReadBoxes(ExprObject const* boxes)
{
    if (!Kernel::running().typedInput) {
        TypedInput typed(tokensIn(boxes));
        const Temporarily whole(Kernel::running().typedInput, &typed);
        return ReadBoxes(boxes);
    }
    if (isRow(boxes) || boxes->isString() || !typedName(boxes).empty()) {
        std::vector<ExprRef> expressions = readRow(boxes);
        if (expressions.empty())
            return Symbol::Null;
        return expressions.size() == 1 ? expressions[0]
                                       : MakeFunctionExpr(Symbol::CompoundExpression, std::span(expressions));
    }
    if (boxes->isAtom())
        return boxes;
    for (BoxReading const& reading : boxReadings)
        if (boxes->hasHead(reading.box) && boxes->length() >= reading.arguments)
            return reading.read(boxes);
    if (ExprRef shown = ReadDisplayedBox(boxes, ReadBoxes))
        return shown;
    // Users see the sign of an integral, not the box of its limits.
    const bool beginsWithText = boxes->length() > 0 && boxes->part(1)->isString();
    const std::string sign = beginsWithText ? OperatorIn(LinkTextToUnicode(boxes->text(1))) : std::string();
    RefuseSign(!sign.empty() ? sign : boxes->head()->isSymbol() ? boxes->head()->text() : "this box", {});
}

bool IsPlainText(ExprObject const* boxes)
{
    if (boxes->isList())
        return std::ranges::all_of(ArgumentsOf(boxes),
                                   [](ExprRef const& part) { return IsPlainText(part.get()); });
    return isRow(boxes) ? IsPlainText(boxes->part(1)) : boxes->isString();
}

std::string PlainTextOfBoxes(ExprObject const* boxes)
{
    std::string text;
    appendPlainText(boxes, text);
    return text;
}
