#include "QuorKernel/FormWriter.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/NumberExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/VariableNames.h"
#include "QuorKernel/DisplayedHeads.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/MathNotation.h"
#include "QuorKernel/MaximaNotation.h"
#include "QuorKernel/NamedValues.h"
#include "QuorKernel/NamesAtSchool.h"
#include "Synaptor/NumberText.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <span>
#include <vector>

namespace {

// The heads that are written as operators, and their signs in books. How tightly each binds stands in the
// table of operators.
struct OperatorForm
{
    Symbol head;
    char const* token;
    std::u16string_view signInBooks = {};
};
constexpr OperatorForm infixForms[] = {
    {Symbol::StringJoin, "<>"},         {Symbol::Equal, "=="},
    {Symbol::Unequal, "!=", u"≠"},      {Symbol::Less, "<"},
    {Symbol::LessEqual, "<=", u"≤"},    {Symbol::Greater, ">"},
    {Symbol::GreaterEqual, ">=", u"≥"}, {Symbol::SameQ, "==="},
    {Symbol::UnsameQ, "=!="},           {Symbol::And, "&&", u"∧"},
    {Symbol::Or, "||", u"∨"},           {Symbol::Rule, "->", u"\uF522"},
    {Symbol::RuleDelayed, ":>"},        {Symbol::Set, "="},
    {Symbol::SetDelayed, ":="},
};

// Inside brackets nothing needs parentheses.
constexpr int insideBrackets = -100;

int precedenceOf(char const* token)
{
    return FindOperatorToken(std::string_view(token))->after->precedence;
}

bool isNegativeNumber(ExprObject const* expression)
{
    return expression->isNumber() && expression->realValue() < 0;
}

// Products within one another read as one.
void addFactors(ExprObject const* expression, std::vector<ExprObject const*>& factors)
{
    if (!expression->isCallOf(Symbol::Times)) {
        factors.push_back(expression);
        return;
    }
    for (int i = 1; i <= expression->length(); ++i)
        addFactors(expression->part(i), factors);
}

// Whether a minus sign comes first, which a sum turns into a difference.
bool hasMinus(ExprObject const* expression)
{
    while (expression->isCallOf(Symbol::Times) && expression->length() > 1)
        expression = expression->part(1);
    return isNegativeNumber(expression);
}

// The text as it is typed.
std::string quoted(char const* text, std::u16string_view lineBreak = u"\\n")
{
    std::u16string typed = u"\"";
    for (const char16_t character : LinkTextToUnicode(text)) {
        if (character == '"' || character == '\\')
            typed += u'\\';
        if (character == '\n')
            typed += lineBreak;
        else
            typed += character;
    }
    return UnicodeToLinkText(typed + u'"');
}

// What is put together of tokens: a line of text, or boxes.

struct TextPieces
{
    using Piece = std::string;
    bool showsQuotes;

    Piece token(std::string_view text) const { return std::string(text); }
    Piece symbol(std::string_view name) const { return token(WithoutMaximaContext(name)); }
    Piece number(std::string_view digits) const { return token(digits); }
    Piece separator(MaximaForm const& form) const { return separator(form.sign); }
    Piece separator(OperatorForm const& form) const { return separator(form.token); }
    Piece separator(std::string_view token) const
    {
        return token == "," ? ", " : " " + std::string(token) + " ";
    }
    Piece string(char const* text) const { return showsQuotes ? quoted(text) : text; }
    Piece row(std::vector<Piece> pieces) const
    {
        std::string line;
        for (Piece const& piece : pieces)
            line += piece;
        return line;
    }
    Piece timesSign(Piece const&, Piece const&) const { return "*"; }
    // Both sides stand on one line, where they may need parentheses.
    static constexpr bool areSidesApart = false;
    static constexpr bool marksPrecision = false;
    Piece quotient(Piece numerator, Piece denominator) const { return numerator + "/" + denominator; }
    Piece power(Piece base, Piece exponent) const { return base + "^" + exponent; }
    Piece displayed(ExprObject const*) const { return {}; }
    Piece notation(ExprObject const*) const { return {}; }
    static constexpr bool writesAsBooks = false;
    Piece meaning(Piece piece, ExprObject const*) const { return piece; }
    static bool isSomething(Piece const& piece) { return !piece.empty(); }
};

// As maxima reads it. Signs of their own are for products, quotients and powers that may be those of
// matrices.
struct MaximaPieces : TextPieces
{
    bool areOfMatrices;

    // In a result it has been worked out as far as it can be.
    Piece symbol(std::string_view name) const
    {
        return !areOfMatrices && name == "Maxima`derivative_of" ? "'diff" : TextPieces::symbol(name);
    }
    Piece number(std::string_view digits) const { return NumberInMaxima(digits); }
    Piece string(char const* text) const { return quoted(text, u"\n"); } // \n is n there
    Piece timesSign(Piece const&, Piece const&) const { return sign("*", u"⋅"); }
    Piece quotient(Piece numerator, Piece denominator) const
    {
        return numerator + sign("/", u"÷") + denominator;
    }
    Piece power(Piece base, Piece exponent) const { return base + sign("^", u"↑") + exponent; }
    std::string sign(char const* ofNumbers, std::u16string_view ofMatrices) const
    {
        return areOfMatrices ? UnicodeToLinkText(ofMatrices) : ofNumbers;
    }
};

struct BoxPieces
{
    using Piece = ExprRef;

    Piece token(std::string_view text) const { return MakeStringExpr(text); }
    Piece symbol(std::string_view name) const
    {
        if (name.starts_with(MaximaContext))
            return token(SignOfMaximaName(name));
        const ExprRef accented = MakeAccentedName(name);
        return accented ? accented : token(SignOfName(name));
    }
    Piece number(std::string_view digits) const { return token(digits); }
    Piece separator(std::string_view token) const { return MakeStringExpr(token); }
    Piece separator(MaximaForm const& form) const { return MakeStringExprFromUnicode(form.signInBooks); }
    Piece separator(OperatorForm const& form) const
    {
        return form.signInBooks.empty() ? token(form.token) : MakeStringExprFromUnicode(form.signInBooks);
    }
    Piece string(char const* text) const { return MakeStringExpr(quoted(text)); }
    Piece row(std::vector<Piece> pieces) const
    {
        return pieces.size() == 1 ? pieces[0] : MakeFunctionExpr("RowBox", MakeListExpr(std::span(pieces)));
    }
    // Were the product typed, a bracket would call the name before it, and 73 127 could be one number.
    Piece timesSign(Piece const& left, Piece const& right) const
    {
        if (isPowerOfNumber(left.get()) && isPowerOfNumber(right.get()))
            return MakeStringExprFromUnicode(u"×");
        const bool looksLikeCall = beginsWithBracket(right.get()) && endsWithFunction(left.get());
        return token(looksLikeCall ? "*" : " ");
    }
    static constexpr bool areSidesApart = true;
    static constexpr bool marksPrecision = true;
    Piece quotient(Piece numerator, Piece denominator) const
    {
        return MakeFunctionExpr("FractionBox", numerator, denominator);
    }
    Piece power(Piece base, Piece exponent) const
    {
        return MakeFunctionExpr("SuperscriptBox", base, exponent);
    }
    static bool isPowerOfNumber(ExprObject const* box)
    {
        while (box->isCallOf("SuperscriptBox", 2))
            box = box->part(1);
        char const* const text = box->isString() ? box->text() : "";
        return std::isdigit(static_cast<unsigned char>(text[*text == '-']));
    }
    static bool beginsWithBracket(ExprObject const* box)
    {
        while (box->isCallOf("RowBox", 1) || box->isCallOf("SuperscriptBox", 2) ||
               (box->isList() && box->length() > 0))
            box = box->part(1);
        return box->isString() && std::string_view(box->text()) == "(";
    }
    // Also sin², f₁ and y'.
    static bool endsWithFunction(ExprObject const* box)
    {
        while (box->isCallOf("SuperscriptBox", 2) || box->isCallOf("SubscriptBox", 2))
            box = box->part(1);
        ExprObject const* const parts = box->isCallOf("RowBox", 1) ? box->part(1) : nullptr;
        const bool isDerivative = parts && parts->isListOf(2) && parts->part(2)->isString() &&
                                  std::string_view(parts->text(2)).starts_with('\'');
        return isDerivative || (box->isString() && Kernel::running().isCalled(box));
    }
    Piece displayed(ExprObject const* expression) const
    {
        if (IsConstantOfSolution(expression))
            return meaning(MakeFunctionExpr("SubscriptBox", token("c"), MakeBoxes(expression->part(1))),
                           expression);
        if (ExprRef box = MakeMaximaBox(expression, MakeBoxes))
            return box;
        if (expression->isCallOf("Abs", 1))
            return meaning(row({token("|"), MakeBoxes(expression->part(1)), token("|")}), expression);
        if (expression->hasHead("Piecewise") && expression->length() > 0 &&
            std::ranges::all_of(ArgumentsOf(expression->part(1)),
                                [](ExprRef const& row) { return row->isListOf(2); }))
            return cases(expression);
        return expression->isCallOf("Sqrt", 1) ? MakeFunctionExpr("SqrtBox", MakeBoxes(expression->part(1)))
                                               : MakeDisplayedBox(expression, MakeBoxes);
    }
    Piece notation(ExprObject const* expression) const { return MakeMaximaNotation(expression, MakeBoxes); }
    // Values beside their conditions, behind a brace.
    Piece cases(ExprObject const* piecewise) const
    {
        std::vector<ExprRef> rows;
        for (ExprRef const& row : ArgumentsOf(piecewise->part(1)))
            rows.push_back(MakeListExpr(MakeBoxes(row->part(1)), MakeBoxes(row->part(2))));
        if (piecewise->length() > 1)
            rows.push_back(MakeListExpr(MakeBoxes(piecewise->part(2)), token("otherwise")));
        return meaning(
            row({MakeStringExprFromUnicode(u"\uF361"),
                 MakeFunctionExpr("GridBox", MakeListExpr(std::span(rows)),
                                  ParseStringToExpr("GridBoxAlignment -> {\"Columns\" -> {{Left}}}"))}),
            piecewise);
    }
    static constexpr bool writesAsBooks = true;
    // What looks like something else keeps what it means.
    Piece meaning(Piece piece, ExprObject const* expression) const
    {
        return MakeFunctionExpr("InterpretationBox", piece, expression);
    }
    static bool isSomething(Piece const& piece) { return piece != nullptr; }
};

template <class Pieces>
class FormWriter : Pieces
{
public:
    using Piece = typename Pieces::Piece;

    explicit FormWriter(Pieces pieces) : Pieces(pieces) {}

    // In parentheses when it binds less tightly than the place asks for.
    Piece write(ExprObject const* expression, int needed = insideBrackets)
    {
        Kernel::running().step();
        if (expression->isSymbol())
            return this->symbol(HoldsValueWithIndex(expression) ? NameAsTyped(expression)
                                                                : WrittenVariableName(expression->text()));
        if (expression->isString())
            return this->string(expression->text());
        if (expression->isNumber())
            return enclose(writeNumber(expression, false),
                           isNegativeNumber(expression) ? precedenceOf("+") : needed, needed);
        return writeCompound(expression, needed);
    }

private:
    using Row = std::vector<Piece>;

    Piece enclose(Piece piece, int precedence, int needed)
    {
        return precedence >= needed ? piece : this->row({this->token("("), piece, this->token(")")});
    }

    Piece writeNumber(ExprObject const* number, bool withoutMinus)
    {
        char buffer[LongestMachineNumber];
        std::string_view text = WriteNumber(number, buffer);
        // What the mark stands in is shown with as many digits as the reader wants to see.
        char marked[LongestRealText + 1];
        if (Pieces::marksPrecision && number->isMachineReal() && std::isfinite(number->realValue()))
            text = {marked, std::size_t(WriteRealText(number->realValue(), PrecisionMark::Always, marked))};
        if (withoutMinus)
            text.remove_prefix(1);
        return this->number(text);
    }

    Piece writeCompound(ExprObject const* expression, int needed)
    {
        if (Piece box = this->displayed(expression); Pieces::isSomething(box))
            return box;
        if (Piece box = this->notation(expression); Pieces::isSomething(box))
            return enclose(box, precedenceOf("*"), needed);
        if (const std::optional<MaximaForm> form = MaximaFormOf(expression))
            return writeInMaxima(*form, expression, needed);
        if (expression->isList())
            return this->row({this->token("{"), writeArguments(expression), this->token("}")});
        if (expression->length() > 1) {
            if (expression->isCallOf(Symbol::Plus))
                return enclose(writeSum(expression), precedenceOf("+"), needed);
            if (expression->isCallOf(Symbol::Times))
                return enclose(writeProduct(expression, false),
                               precedenceOf(hasMinus(expression) ? "+" : "*"), needed);
            if (expression->isCallOf(Symbol::Power, 2))
                return writePower(expression, needed);
            if (Pieces::writesAsBooks && expression->isCallOf(Symbol::Equal, 2))
                return enclose(writeEquation(expression), precedenceOf("=="), needed);
            if (Pieces::writesAsBooks && expression->isCallOf("PlusMinus", 2))
                return enclose(writeWithError(expression), precedenceOf("+"), needed);
            for (OperatorForm const& form : infixForms)
                if (expression->isCallOf(form.head))
                    return enclose(writeInfix(expression, form), precedenceOf(form.token), needed);
            if (expression->isCallOf(Symbol::Part))
                return writePart(expression);
        }
        return writeRareOperator(expression, needed);
    }

    Piece writeInMaxima(MaximaForm const& form, ExprObject const* expression, int needed)
    {
        const int precedence = form.bindsLike ? precedenceOf(form.bindsLike) : insideBrackets;
        Row pieces;
        const bool isIndexed = form.name == MaximaForm::Name::FirstPart;
        if (form.name != MaximaForm::Name::None)
            pieces.push_back(
                write(isIndexed ? expression->part(1) : expression->head(), precedenceOf("^") + 1));
        if (!form.open.empty())
            pieces.push_back(this->token(form.open));
        for (int i = isIndexed ? 2 : 1; i <= expression->length(); ++i) {
            if (i > (isIndexed ? 2 : 1)) {
                pieces.push_back(this->separator(form));
                if (Pieces::writesAsBooks && form.sign == ",") // 1,5 is one number there
                    pieces.push_back(this->token(" "));
            }
            pieces.push_back(write(expression->part(i), form.bindsLike ? precedence + 1 : insideBrackets));
        }
        if (!form.close.empty())
            pieces.push_back(this->token(form.close));
        return enclose(this->row(std::move(pieces)), precedence, form.bindsLike ? needed : insideBrackets);
    }

    Piece writeRareOperator(ExprObject const* expression, int needed)
    {
        if (expression->hasHead("EntryNamed")) // x₁ in the formula of a function
            return write(expression->part(2), needed);
        if (expression->isCallOf(Symbol::Slot, 1) && expression->part(1)->isMachineInteger()) {
            const int number = expression->partInteger(1);
            return this->token(number == 1 ? "#" : "#" + std::to_string(number));
        }
        if (expression->isCallOf(Symbol::Function, 1)) {
            const int precedence = precedenceOf("&");
            return enclose(this->row({write(expression->part(1), precedence), this->token("&")}), precedence,
                           needed);
        }
        if (expression->isCallOf(Symbol::Not, 1)) {
            const int precedence = FindOperatorToken(std::string_view("!"))->before->precedence;
            return enclose(this->row({this->token("!"), write(expression->part(1), precedence)}), precedence,
                           needed);
        }
        if (expression->isCallOf("Factorial", 1))
            return writeFactorial(expression, needed);
        if (isDerivative(expression))
            return this->row(
                {write(expression->part(1), precedenceOf("^") + 1),
                 this->token(std::string(std::size_t(expression->head()->partInteger(1)), '\''))});
        const std::string_view name =
            Pieces::writesAsBooks && expression->head()->isSymbol() && expression->length() == 1
                ? NameInBooks(expression->head()->text())
                : std::string_view();
        if (!name.empty() && FunctionMeantBy(name) == expression->head()->text())
            return this->row(
                {this->token(name), this->token("("), writeArguments(expression), this->token(")")});
        return this->row({write(expression->head(), precedenceOf("^") + 1), this->token("["),
                          writeArguments(expression), this->token("]")});
    }

    // Two signs beside each other would be another function.
    Piece writeFactorial(ExprObject const* factorial, int needed)
    {
        const int precedence = FindOperatorToken(std::string_view("!"))->after->precedence;
        return enclose(this->row({write(factorial->part(1), precedence + 1), this->token("!")}), precedence,
                       needed);
    }

    // Derivative[n][f]
    static bool isDerivative(ExprObject const* expression)
    {
        constexpr int mostPrimes = 9;
        return expression->length() == 1 && expression->head()->isCallOf("Derivative", 1) &&
               expression->head()->part(1)->isMachineInteger() && expression->head()->partInteger(1) > 0 &&
               expression->head()->partInteger(1) <= mostPrimes;
    }

    // x = 2 would give x a value, were it typed.
    Piece writeEquation(ExprObject const* equation)
    {
        const int precedence = precedenceOf("==") + 1;
        return this->meaning(this->row({write(equation->part(1), precedence), this->token("="),
                                        write(equation->part(2), precedence)}),
                             equation);
    }

    Piece writeArguments(ExprObject const* expression, int first = 1)
    {
        Row pieces;
        for (int i = first; i <= expression->length(); ++i) {
            if (i > first)
                pieces.push_back(this->separator(","));
            pieces.push_back(write(expression->part(i)));
        }
        return this->row(std::move(pieces));
    }

    Piece writePart(ExprObject const* expression)
    {
        return this->row({write(expression->part(1), precedenceOf("^") + 1), this->token("[["),
                          writeArguments(expression, 2), this->token("]]")});
    }

    Piece writeInfix(ExprObject const* expression, OperatorForm const& form)
    {
        LexicalClass const* const info = FindOperatorToken(std::string_view(form.token))->after;
        Row pieces;
        for (int i = 1; i <= expression->length(); ++i) {
            if (i > 1)
                pieces.push_back(this->separator(form));
            if (const int end = endOfRange(expression, i); end > i) {
                pieces.push_back(writeRange(expression, i, end));
                i = end;
                continue;
            }
            const bool maySame = i == expression->length() && info->group == LexicalGroup::Right;
            pieces.push_back(write(expression->part(i), info->precedence + !maySame));
        }
        return this->row(std::move(pieces));
    }

    // 2 < x && x <= 3 is 2 < x <= 3.
    static int endOfRange(ExprObject const* conditions, int first)
    {
        const auto isBoth = [&](int i, Symbol strict, Symbol other) {
            const auto isOne = [&](ExprObject const* condition) {
                return condition->isCallOf(strict, 2) || condition->isCallOf(other, 2);
            };
            return isOne(conditions->part(i)) && isOne(conditions->part(i + 1));
        };
        int last = first;
        while (conditions->isCallOf(Symbol::And) && last < conditions->length() &&
               (isBoth(last, Symbol::Less, Symbol::LessEqual) ||
                isBoth(last, Symbol::Greater, Symbol::GreaterEqual)) &&
               conditions->part(last)->part(2) == conditions->part(last + 1)->part(1))
            ++last;
        return last;
    }
    Piece writeRange(ExprObject const* conditions, int first, int last)
    {
        const int tight = precedenceOf("<") + 1;
        Row pieces{write(conditions->part(first)->part(1), tight)};
        for (int i = first; i <= last; ++i) {
            pieces.push_back(this->separator(*std::ranges::find_if(infixForms, [&](OperatorForm const& form) {
                return conditions->part(i)->isCallOf(form.head);
            })));
            pieces.push_back(write(conditions->part(i)->part(2), tight));
        }
        return this->row(std::move(pieces));
    }

    Piece writeWithError(ExprObject const* measured)
    {
        const int tight = precedenceOf("+") + 1;
        return this->row({write(measured->part(1), measured->part(1)->isNumber() ? insideBrackets : tight),
                          this->separator(UnicodeToLinkText(u"\u00B1")), write(measured->part(2), tight)});
    }

    Piece writeSum(ExprObject const* sum)
    {
        Row pieces;
        for (int i = 1; i <= sum->length(); ++i) {
            ExprObject const* const term = sum->part(i);
            const bool isDifference = i > 1 && hasMinus(term);
            if (i > 1)
                pieces.push_back(this->separator(isDifference ? "-" : "+"));
            if (!isDifference)
                pieces.push_back(write(term, i == 1 ? precedenceOf("+") : precedenceOf("+") + 1));
            else
                pieces.push_back(term->isNumber() ? writeNumber(term, true) : writeProduct(term, true));
        }
        return this->row(std::move(pieces));
    }

    Piece writeProduct(ExprObject const* product, bool withoutMinus)
    {
        std::vector<ExprObject const*> parts;
        addFactors(product, parts);
        const bool isMinusOne = parts[0]->isMachineInteger() && parts[0]->integerValue() == -1;
        const auto isDivisor = [](ExprObject const* part) {
            return part->isCallOf(Symbol::Power, 2) && isNegativeNumber(part->part(2));
        };
        const auto divisorCount = std::ranges::count_if(parts, isDivisor);
        const auto factorCount = std::ssize(parts) - divisorCount - isMinusOne;
        const int precedence = sidePrecedence(divisorCount > 0 && factorCount == 1, precedenceOf("*") + 1);
        Row factors, divisors;
        for (std::size_t i = isMinusOne; i < parts.size(); ++i) {
            if (isDivisor(parts[i]))
                addFactor(divisors, writeDivisor(parts[i], divisorCount == 1));
            else if (i == 0 && isNegativeNumber(parts[i]))
                addFactor(factors, writeNumber(parts[i], withoutMinus));
            else
                addFactor(factors, write(parts[i], precedence));
        }
        Piece piece = factors.empty() ? this->token("1") : this->row(std::move(factors));
        if (!divisors.empty()) {
            const bool needsParentheses = !Pieces::areSidesApart && divisors.size() > 1;
            piece =
                this->quotient(piece, enclose(this->row(std::move(divisors)), 0, needsParentheses ? 1 : 0));
        }
        return isMinusOne && !withoutMinus ? this->row({this->token("-"), piece}) : piece;
    }

    void addFactor(Row& factors, Piece factor)
    {
        if (!factors.empty())
            factors.push_back(this->timesSign(factors.back(), factor));
        factors.push_back(std::move(factor));
    }

    // What is all of a side of a fraction needs no brackets there.
    static int sidePrecedence(bool isAlone, int amongOthers)
    {
        return Pieces::areSidesApart && isAlone ? insideBrackets : amongOthers;
    }

    // Power[b, -n] below a line.
    Piece writeDivisor(ExprObject const* power, bool isAlone)
    {
        if (power->part(2)->isMachineInteger() && power->partInteger(2) == -1)
            return write(power->part(1), sidePrecedence(isAlone, precedenceOf("/") + 1));
        return this->power(write(power->part(1), precedenceOf("^") + 1), writeNumber(power->part(2), true));
    }

    Piece writePower(ExprObject const* power, int needed)
    {
        const int precedence = precedenceOf("^");
        if (isNegativeNumber(power->part(2)))
            return enclose(this->quotient(this->token("1"), writeDivisor(power, true)), precedenceOf("/"),
                           needed);
        return enclose(this->power(write(power->part(1), precedence + 1),
                                   write(power->part(2), sidePrecedence(true, precedence))),
                       precedence, needed);
    }
};

}

ExprRef MakeBoxes(ExprObject const* expression)
{
    return FormWriter(BoxPieces()).write(expression);
}

std::string WriteForm(ExprObject const* expression, ExprObject const* form)
{
    return FormWriter(TextPieces{form != BuiltinSymbol(Symbol::OutputForm)}).write(expression);
}

std::string WriteMaxima(ExprObject const* expression, bool mayHoldMatrices)
{
    return FormWriter(MaximaPieces{{true}, mayHoldMatrices}).write(expression);
}
