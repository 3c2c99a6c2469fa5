#include "QuorKernel/Algebra.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Temporarily.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/CallForms.h"
#include "QuorKernel/ExactValues.h"
#include "QuorKernel/FormWriter.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Remarks.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace {

// Why there is no value, or what is worth knowing about one.
struct MessageText
{
    std::string_view tag;
    Sentence text;
};
constexpr MessageText messages[] = {
    {"also", "{1} solves it, too."},
    {"always", "This holds for every value for which it is defined."},
    {"any", "{1} is any number."},
    {"arguments", "This is written {1}."},
    {"complex-letter", "Letters are real numbers. A complex one is written x + I y."},
    {"condition", "{1} is no condition, as 0 < x < 5 is."},
    {"conditional", "This solves the equation only where the letters have suitable values."},
    {"convergent", "This is the value wherever it is finite."},
    {"real-roots", "This holds where all roots in it are real numbers."},
    {"decimals", "No formula was found for this. These are its decimal numbers."},
    {"depends", "This depends on whether {1}. Say what holds: $Assumptions = {1}."},
    {"differential", "This is a differential equation. What solves it is written {1}."},
    {"differential-variable", "Say which letter the function depends on: dsolve(y' = y, y, x)."},
    {"digits", "The calculator knows only the first 15 digits of {1}, and a remainder needs all of them."},
    {"diverges", "This has no finite value."},
    {"division", "This is not defined, as 1/0 is not."},
    {"ends", "Say between which ends, as in solve(sin(x) > 1/2, x, 0 < x < 5)."},
    {"found", "These solutions were found, and there may be others."},
    {"function",
     "A function is written with its letter, as in {1}(t). Clear[{1}] makes a letter of {1} again."},
    {"functions",
     "A fit needs a formula, or a list of functions of {1} alone. Clear[a] takes the value of a letter "
     "away."},
    {"inequality", "Inequalities can be solved for one letter. Beside others it needs a factor of known "
                   "sign, as for a > 0."},
    {"inverse", "This is the remainder of a fraction. The inverse among whole numbers is {1}."},
    {"letters", "{1} has no letter to be found. Clear[a] takes the value of a letter away."},
    {"list", "This needs a list of values: {1, 2, 6}."},
    {"many", "This is one of many solutions."},
    {"memory", "This ended without an answer. It may take too much memory."},
    {"noantiderivative", "No formula is known that has this derivative."},
    {"noderivative", "No derivative is known for this."},
    {"nodifferential", "This is no differential equation for that function."},
    {"noextreme", "There is no such value."},
    {"nolimit", "There is no limit."},
    {"nolimit-sides", "There is no limit: from the left and from the right it is {1}."},
    {"nolist", "Letters and numbers are no lists. What solves A x = b is LinearSolve[A, b]."},
    {"nosolution", "There is no solution."},
    {"nosolution-real", "There is no real solution."},
    {"order", "This is the derivative by each of these letters. Where the last is the order, write {1}."},
    {"others-where", "There may be another result where {1} is 0."},
    {"part", "The parts of a list are taken with double brackets: x[[1]]."},
    {"points", "A fit goes by points of two numbers. Of two lists x and y, Transpose[{x, y}] makes them, and "
               "d[[All, {1, 2}]] has those of a table d."},
    {"polynomials", "{1} is no whole number. Polynomials have a PolynomialGCD[a, b]."},
    {"range", "This needs a range: {x, 0, 1}."},
    {"real", "There are more than 20 solutions. These are the real ones; NSolve lists all as decimals."},
    {"shapes", "The sizes of these matrices or lists don't fit."},
    {"singular", "This matrix has no inverse."},
    {"toolarge", "This number is too large for that."},
    {"unknown", "{1} is not known."},
    {"unknown-absent", "{1} does not stand in this equation. The product of a and {1} is written a {1}."},
    {"unknown-among", "Say for which letter of {1} this is, as in solve(a x = b, x)."},
    {"unknown-missing", "Say for which letter this is, as in solve(a x = b, x)."},
    {"unknown-several",
     "Several equations need as many unknowns, as in solve({x + y = 3, x - y = 1}, {x, y})."},
    {"unknown-set", "{1} does not stand here, perhaps since it has a value. Formulas that are evaluated "
                    "after Clear[{1}] keep it."},
    {"unknown-wrong", "{1} is no letter that could be unknown."},
    {"unsolved", "No solution was found."},
    {"unsure", "No value could be found that is sure."},
    {"vectors", "Beside a matrix, a blank between two lists makes their dot product. Brackets keep the "
                "lists apart: (A v) w."},
    {"whole", "{1} is any whole number."},
    {"whole-number", "{1} is no whole number."},
};

std::string textOnCall(ExprObject const* function)
{
    const std::string_view form = CallFormOf(function->text());
    return form.empty() ? std::string(function->text()) + "[x]" : std::string(form);
}

std::string textOf(ExprObject const* argument)
{
    if (IsConstantOfSolution(argument)) {
        std::u16string name = u"c";
        for (const char digit : std::to_string(argument->partInteger(1)))
            name += char16_t(u'₀' + digit - '0');
        return UnicodeToLinkText(name);
    }
    if (argument->isList()) {
        std::string entries;
        for (ExprRef const& entry : ArgumentsOf(argument))
            entries += (entries.empty() ? "" : ", ") + textOf(entry.get());
        return '{' + entries + '}';
    }
    return FormulaAsTyped(argument);
}

void report(ExprObject const* message)
{
    std::string_view tag = message->length() && message->part(1)->isString() ? message->text(1) : "failed";
    ExprObject const* const about = message->length() > 1 ? message->part(2) : nullptr;
    if (tag == "unknown-absent" && ValueOfName(about))
        tag = "unknown-set"; // of x^2 = 4 an x = 3 has made 9 = 4
    auto const* const found = std::ranges::find(messages, tag, &MessageText::tag);
    const Sentence text = found == std::end(messages) ? Sentence("This can't be worked out.") : found->text;
    // Values that were to be a list, as those of a cell that was not evaluated today.
    ExprObject const* const unset =
        about && (tag == "list" || tag == "unset") ? FindUnsetSymbol(about) : nullptr;
    if (unset && IsAmong(unset, Kernel::running().values.parameters)) // it is still to come
        return;
    const std::optional<Remark> remark = about && tag == "list" ? RemarkOn(about) : std::nullopt; // Foo[x]
    const bool isFunction = about && about->isSymbol() && IsAlgebraName(about->text());
    const bool isCall = isFunction && (tag == "arguments" || tag == "differential"); // D may be a letter
    const std::string name = about && tag == "function" ? NameOfFunction(about) : std::string();
    const std::string shown = tag == "function" ? (name.empty() ? "f" : name)
                              : isCall          ? textOnCall(about)
                              : about           ? textOf(about)
                                                : "?";
    Kernel::running().report("Algebra", std::string(tag).c_str(),
                             unset                                  ? TextOnUnsetSymbol(about, unset)
                             : remark                               ? remark->text
                             : isFunction && tag == "unknown-wrong" ? TextOnNameInUse(about->text())
                                                                    : Told(text, {shown}));
}

// What holds in this session stands where the user can see, set and clear it.
ExprRef assumptionsName()
{
    return MakeSymbolExpr("$Assumptions");
}

ExprRef assumptions()
{
    const ExprRef value = ValueOfName(assumptionsName().get());
    const bool isNone = !value || value == BuiltinSymbol(Symbol::True);
    return isNone ? MakeListExpr() : value->isList() ? value : MakeListExpr(value);
}

// What is said of other letters than those of the function that is being defined, of a table or of a fit.
// These others are no letters of WithOwnLetters.
ExprRef assumedOfOthers(ExprRef assumed, ExprObject const* expression)
{
    SymbolValues const& values = Kernel::running().values;
    for (std::vector<ExprRef> const& letters :
         {values.parameters, values.counters, LettersOfFits(expression)})
        for (ExprRef const& letter : letters) {
            const ExprRef other = MakeSymbolExpr('$' + NameAsTyped(letter.get()));
            assumed = ReplaceLetters(assumed, {&letter, 1}, {&other, 1});
        }
    return assumed;
}

void tellAssumption(ExprRef const& assumption)
{
    Kernel::running().print(
        Told("Assuming {1}, until Clear[$Assumptions].", {FormulaAsTyped(assumption.get())}));
}

void assume(ExprRef const& assumption)
{
    Kernel::running().values.set(assumptionsName().get(), {ExprAppend(assumptions(), assumption)});
    tellAssumption(assumption);
}

}

void ExamineAssumption(ExprObject const* name, ExprObject const* value)
{
    if (assumptionsName() == ExprRef(name) &&
        !Kernel::running().algebra.valueOf(MakeFunctionExpr("Simplify", Symbol::True, ExprRef(value)).get()))
        throw NoValueSignal();
}

// A window with a button for each answer. Null when there is nobody who could press one. Who closes it wants
// no result.
ExprRef Algebra::answerOfUser(ExprObject const* question)
{
    Kernel& kernel = Kernel::running();
    // The front end waits for what it shows, and the letter of a function stands for all values.
    if (kernel.dynamics.current() || kernel.values.isOpen(question))
        return nullptr;
    std::vector<ExprRef> buttons;
    for (int i = 1; i <= question->length(); ++i) {
        const ExprRef action = MakeFunctionExpr("Algebra`Choose", MakeIntegerExpr(i));
        buttons.push_back(
            MakeFunctionExpr("ButtonBox", MakeBoxes(question->part(i)),
                             MakeFunctionExpr(Symbol::RuleDelayed, MakeSymbolExpr("ButtonFunction"), action),
                             MakeRuleExpr(MakeSymbolExpr("Evaluator"), Symbol::Automatic),
                             MakeRuleExpr(MakeSymbolExpr("Appearance"), MakeStringExpr("DialogBox"))));
        buttons.push_back(MakeStringExpr(" "));
    }
    const ExprRef row = MakeFunctionExpr("RowBox", MakeListExpr(std::span(buttons)));
    const ExprRef cells = MakeListExpr(
        MakeFunctionExpr(Symbol::Cell, MakeStringExpr(Told("The result depends on what holds:")),
                         MakeStringExpr("Text")),
        MakeFunctionExpr(Symbol::Cell, MakeFunctionExpr(Symbol::BoxData, row), MakeStringExpr("Text")));
    const ExprRef window = kernel.ask(
        "CallPacket",
        {MakeFunctionExpr(
            "FrontEnd`NotebookPutReturnObject",
            MakeFunctionExpr(
                "Notebook", cells, MakeRuleExpr(MakeSymbolExpr("WindowTitle"), MakeStringExpr("Question")),
                ParseStringToExpr("WindowFrame -> \"ModelessDialog\""),
                ParseStringToExpr("WindowFloating -> True"),
                ParseStringToExpr("WindowFrameElements -> {\"CloseBox\"}"),
                ParseStringToExpr("WindowElements -> {}"), ParseStringToExpr("WindowToolbars -> {}"),
                ParseStringToExpr("WindowSize -> {420, 110}"), ParseStringToExpr("ShowCellBracket -> False"),
                ParseStringToExpr("Saveable -> False"), ParseStringToExpr("Editable -> False"),
                ParseStringToExpr("NotebookEventActions -> {\"WindowClose\" :> Algebra`Choose[0], "
                                  "PassEventsDown -> True}")))});
    if (!window->hasHead("NotebookObject"))
        return nullptr;
    const auto close = [&] {
        kernel.ask("CallPacket", {MakeFunctionExpr("FrontEnd`NotebookClose", window,
                                                   ParseStringToExpr("ClosingEvent -> \"Answered\""))});
    };
    chosen = -1;
    try {
        while (chosen < 0 || chosen > question->length())
            kernel.runDialog();
    } catch (AbortSignal) {
        close();
        throw;
    }
    if (chosen == 0)
        throw AbortSignal();
    close();
    return question->part(chosen);
}

class Algebra::Turn
{
public:
    explicit Turn(Algebra& algebra) : asked(algebra.isAsked, true) {}
    ~Turn() { Kernel::running().dynamics.symbolChanged(name().get()); }

    // What the front end shows depends on its end as on the variables that were read for it.
    static ExprRef name() { return MakeSymbolExpr("Algebra`Turn"); }

private:
    const Temporarily<bool> asked;
};

bool Algebra::isFree() const
{
    if (isThere && isAsked)
        Kernel::running().dynamics.symbolRead(Turn::name().get());
    return isThere && !isAsked;
}

ExprRef Algebra::valueOf(ExprObject const* expression)
{
    const ExprRef answer = answerTo(expression);
    if (!answer) {
        report(MakeFunctionExpr("Message", MakeStringExpr("memory")).get());
        return nullptr;
    }
    if (!answer->hasHead("Value") || answer->length() == 0) {
        if (const std::optional<Remark> remark = RemarkOnRefused(expression))
            Kernel::running().report("General", remark->tag, remark->text);
        else
            report(answer.get());
        return nullptr;
    }
    for (int i = 2; i <= answer->length(); ++i)
        report(answer->part(i));
    return answer->part(1);
}

ExprRef Algebra::answerTo(ExprObject const* expression)
{
    constexpr int mostQuestions = 20;
    const Turn busy(*this);
    IndexedLetters letters;
    // With x > 0 assumed, the x of an integral from -1 to 1 or of a limit is another one.
    const ExprRef apart = WithOwnLetters(ExprRef(expression), ArgumentsOf(assumptions().get()));
    // What waited for a condition, such as solve(x^2 = a, x) in if(a > 0, …), has its equations as typed.
    static const ExprRef typed[] = {Symbol::Set}, meant[] = {Symbol::Equal};
    const ExprRef asked = letters.toSymbols(ExprReplaceAll(apart, typed, meant).get());
    const auto answerWith = [&](ExprRef const& assumed) {
        const ExprRef answer = process.ask(asked.get(), letters.toSymbols(assumed.get()).get(),
                                           [] { Kernel::running().wait(); });
        return answer ? letters.toNames(answer.get()) : answer;
    };
    // And f(x) = sqrt(x^2) is for any x, unless it has a value for those alone.
    const ExprRef general = assumedOfOthers(assumptions(), expression);
    const bool isForAny = general == assumptions();
    if (ExprRef answer = isForAny ? nullptr : answerWith(general); answer && answer->hasHead("Value"))
        return answer;
    for (int i = 0; i < mostQuestions; ++i) {
        ExprRef answer = answerWith(assumptions());
        if (!isForAny && answer && answer->hasHead("Value"))
            tellAssumption(assumptions());
        if (!answer || !answer->hasHead("Question"))
            return answer;
        const ExprRef assumption = answerOfUser(answer.get());
        if (!assumption) { // a value of $Assumptions takes the old one away
            const ExprRef all = ExprAppend(assumptions(), answer->part(1));
            return MakeFunctionExpr("Message", MakeStringExpr("depends"),
                                    all->length() == 1 ? all->part(1) : all.get());
        }
        assume(assumption);
    }
    return MakeFunctionExpr("Message", MakeStringExpr("unsure"));
}

ExprRef WithAssumptions(ExprRef const& condition)
{
    Kernel& kernel = Kernel::running();
    const bool isOpen =
        kernel.values.isOpen(condition.get()) || condition->contains(BuiltinSymbol(Symbol::Slot));
    if (isOpen || assumptions()->length() == 0 || condition->isAtom() || !IsFormula(condition.get()) ||
        !kernel.algebra.isFree())
        return condition;
    const ExprRef pieces = MakeListExpr(MakeListExpr(MakeIntegerExpr(1), condition)); // and 0 elsewhere
    const ExprRef answer = kernel.algebra.valueOf(MakeFunctionExpr("Piecewise", pieces).get());
    if (!answer || !answer->isMachineInteger())
        return condition;
    return answer->integerValue() == 1 ? Symbol::True : Symbol::False;
}
