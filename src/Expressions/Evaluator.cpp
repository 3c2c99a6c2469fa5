#include "Expressions/Evaluator.h"

#include "Containers/Map.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluation/EvaluatorFunctions.h"
#include "Expressions/ExprArray.h"
#include "Expressions/FrontEndServices.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprClasses.h"
#include "Expressions/RewriteExpr.h"

#include <array>
#include <cstring>
#include <utility>

namespace {

// The values that stand for Slot[1], Slot[2] … in the body of a function.
using Slots = std::span<ExprObject const* const>;

bool isPureFunction(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Function, 1);
}

// A Dynamic that the evaluator takes off, unless somebody entered a function of its own for it.
bool isDynamic(ExprObject const* expression)
{
    return expression->isCallOf(Symbol::Dynamic) && expression->length() > 0 &&
           !FindEvaluatorFunction(expression->head());
}

bool isHeld(ExprObject const* call)
{
    return call->isCallOf(Symbol::Dynamic) || IsHeldHead(call->head());
}

ExprObject const* withoutOuterDynamic(ExprObject const* expression)
{
    return isDynamic(expression) ? expression->part(1) : expression;
}

bool isNumericCache(ExprObject const* expression, EvaluationData const& data)
{
    return data.numeric && expression->isCallOf(Symbol::NCache, 2);
}

FrontEndValueHandler const* valueHandler(ExprObject const* head)
{
    return head->isSymbol() ? GetFrontEndServices().valueHandler(head) : nullptr;
}

// The last large values that were measured, until the outermost evaluation ends: a loop reads the same table
// in each round.
class MeasuredValues
{
public:
    static constexpr double smallest = 1000, largest = 1 << 22;

    // 0 for any other.
    static double sizeOf(ExprObject const* value)
    {
        for (auto const& [known, size] : values)
            if (known == value)
                return size;
        return 0;
    }
    static void keep(ExprObject const* value, double size)
    {
        if (size >= smallest && size <= largest && sizeOf(value) == 0)
            values[next++ % values.size()] = {value, size};
    }
    static void forget() { values = {}; }

private:
    static inline std::array<std::pair<ExprRef, double>, 4> values;
    static inline std::size_t next = 0;
};

// One level of evaluation. Functions may start evaluations of their own, so the levels of all are counted
// together. Once there were too many, or a value grew too large, everything fails until the first one ends: a
// function that applies itself twice would go on forever.
class EvaluationLevel
{
public:
    EvaluationLevel() { hasFailed = ++depth > MaxExpressionDepth || hasFailed; }
    ~EvaluationLevel()
    {
        if (--depth > 0)
            return;
        wasGivenUp = std::exchange(hasFailed, false);
        MeasuredValues::forget();
    }
    EvaluationLevel(EvaluationLevel const&) = delete;
    EvaluationLevel& operator=(EvaluationLevel const&) = delete;

    static bool isGivenUp() { return hasFailed; }
    static void giveUp() { hasFailed = true; }

    static inline bool wasGivenUp = false; // the last whole evaluation

private:
    static inline int depth = 0;
    static inline bool hasFailed = false;
};

// What values come to when they are written out, in words of memory. Their parts are shared, so that a line
// of nested functions can stand for more than any memory holds; whoever walks through it, or packs its
// numbers, would not come back.
class ValueSizes
{
public:
    static constexpr double largest = 1 << 24;

    [[gnu::noinline]] double sizeOf(ExprObject const* value)
    {
        const double size = measured(value);
        if (value->isCall())
            MeasuredValues::keep(value, size);
        return size;
    }

    // The same once the slots are replaced.
    double sizeWith(ExprObject const* body, Slots slots)
    {
        if (!body->isCall() || body->isCallOf(Symbol::Function))
            return sizeOf(body);
        if (body->isCallOf(Symbol::Slot, 1)) {
            const int slot = body->partInteger(1);
            return slot >= 1 && std::size_t(slot) <= slots.size() ? sizeOf(slots[std::size_t(slot) - 1]) : 1;
        }
        double size = 1;
        for (ExprObject const* part : AsFunction(body)->parts())
            size += sizeWith(part, slots);
        return size;
    }

private:
    double measured(ExprObject const* value)
    {
        if (value->isPackedArray())
            return double(AsPacked(value)->size()) / sizeof(double);
        if (value->isAtom())
            return value->isSymbolOrString() ? 1 + double(AsText(value)->view().size()) / sizeof(double) : 1;
        if (auto const* const known = sizes.findNode(value))
            return known->value;
        double size = MeasuredValues::sizeOf(value);
        if (size > 0)
            return size;
        size = 1;
        for (ExprObject const* part : AsFunction(value)->parts())
            size += measured(part);
        sizes.put(value, size, false);
        return size;
    }

    Map<ExprObject const*, double, ExprPolicy> sizes;
};

class Evaluation
{
public:
    explicit Evaluation(EvaluationData& data) : data(data) {}

    ExprRef valueOf(ExprObject const* expression, Slots slots = {})
    {
        if (expression->isSymbol())
            return symbolValue(expression);
        if (!expression->isCall())
            return expression;
        const EvaluationLevel level;
        ExprRef value = level.isGivenUp() ? nullptr : callValue(expression, slots);
        return level.isGivenUp() ? ExprRef(Symbol::Failed) : value;
    }

private:
    ExprRef symbolValue(ExprObject const* symbol)
    {
        if (FrontEndValueHandler const* const handler = valueHandler(symbol)) {
            // The value may be a symbol again, with a value of its own.
            const EvaluationLevel level;
            ExprRef value = level.isGivenUp() ? nullptr : handler->get(symbol, data);
            return level.isGivenUp() ? ExprRef(Symbol::Failed) : value ? value : symbol;
        }
        ExprRef value = VariableValue(symbol, data);
        if (!value)
            return symbol;
        data.constantResult = false;
        return value;
    }

    ExprRef callValue(ExprObject const* call, Slots slots)
    {
        ExprObject const* const head = call->head();
        if (EvaluatorRow const* const row = FindEvaluatorFunction(head)) {
            ExprRef arguments = withValues(call, slots, row->held);
            ExprRef value = row->function(arguments.get(), data);
            return value ? value : arguments;
        }
        if (data.stripDynamic && isDynamic(call))
            return valueOf(call->part(1), slots);
        if (isNumericCache(call, data))
            return valueOf(call->part(2), slots);
        if (isHeld(call))
            return withSlots(call, slots);

        FrontEndValueHandler const* const handler = valueHandler(head);
        const std::shared_ptr<void> prepared = handler && handler->prepare ? handler->prepare(call) : nullptr;
        ExprRef arguments = withValues(call, slots, HeldArguments::None);
        if (isPureFunction(arguments->head()))
            return apply(arguments.get());
        // {Sin, Cos}[[1]][x] is a call of Sin.
        if (!head->isSymbol() && arguments->head()->isSymbol())
            return valueOf(arguments.get());
        ExprRef value = handler ? handler->get(arguments.get(), data) : nullptr;
        return value ? value : arguments;
    }

    // The call with the values of its arguments. The right side of a RuleDelayed waits for its reader.
    ExprRef withValues(ExprObject const* call, Slots slots, HeldArguments held)
    {
        std::vector<ExprRef> arguments = ArgumentsOf(call);
        ExprObject const* const head = call->head();
        ExprRef newHead = head->isSymbol() ? head : valueOf(head, slots);
        bool isChanged = newHead != head;
        double size = 0; // of what is new
        const std::size_t delayed = call->isCallOf(Symbol::RuleDelayed, 2) ? 1 : arguments.size();
        for (std::size_t i = 0; i < arguments.size(); ++i) {
            const bool isHeld =
                held == HeldArguments::All || (held == HeldArguments::First && i == 0) || i == delayed;
            ExprObject const* const written = AsFunction(call)->arguments()[i];
            arguments[i] = isHeld ? withSlots(written, slots) : valueOf(written, slots);
            if (arguments[i] == written)
                continue;
            isChanged = true;
            size += sizes.sizeOf(arguments[i].get());
        }
        return isChanged && mayMake(size) ? MakeFunctionExpr(std::move(newHead), std::span(arguments)) : call;
    }

    // Out of line, as what follows: evaluation nests deeply, and its stack frames must stay small.
    [[gnu::noinline]] ExprRef withSlots(ExprObject const* written, Slots slots)
    {
        return !slots.empty() && mayMake(sizes.sizeWith(written, slots)) ? SubstituteSlots(written, slots)
                                                                         : ExprRef(written);
    }

    // All that one evaluation makes may stand in memory together.
    [[gnu::noinline]] bool mayMake(double size)
    {
        constexpr double most = 4 * ValueSizes::largest;
        made += size;
        if (size > ValueSizes::largest || made > most)
            EvaluationLevel::giveUp();
        return !EvaluationLevel::isGivenUp();
    }

    // A function of several values is given those of a point as well: (#1 + #2 &)[{x, y}].
    [[gnu::noinline]] ExprRef apply(ExprObject const* call)
    {
        static const ExprRef secondSlot = MakeFunctionExpr(Symbol::Slot, MakeIntegerExpr(2));
        ExprObject const* const body = call->head()->part(1);
        const bool isPoint = call->length() == 1 && call->part(1)->isList() && call->part(1)->length() > 1 &&
                             body->contains(secondSlot.get());
        const std::vector<ExprRef> entries = isPoint ? ArgumentsOf(call->part(1)) : std::vector<ExprRef>();
        std::vector<ExprObject const*> arguments;
        for (ExprRef const& entry : entries)
            arguments.push_back(entry.get());
        for (int i = 1; i <= call->length() && !isPoint; ++i)
            arguments.push_back(call->part(i));
        return valueOf(body, arguments);
    }

    EvaluationData& data;
    ValueSizes sizes;
    double made = 0;
};

// Goes the way of an Evaluation without evaluating anything.
class AnswerTest
{
public:
    explicit AnswerTest(EvaluationData const& given) : data(given) { data.dependencyCallback = nullptr; }

    bool isAnswered(ExprObject const* expression)
    {
        if (expression->isSymbol())
            return isSymbolAnswered(expression);
        return !expression->isCall() || isCallAnswered(expression);
    }

private:
    bool isSymbolAnswered(ExprObject const* symbol)
    {
        const ExprSymbolClass symbolClass = SymbolClass(symbol);
        const bool isValue = symbolClass != ExprSymbolClass::None && symbolClass != ExprSymbolClass::Kernel &&
                             symbolClass != ExprSymbolClass::Reader;
        return isValue || valueHandler(symbol) || VariableValue(symbol, data) ||
               GetFrontEndServices().isKnownName(symbol->text());
    }

    bool isCallAnswered(ExprObject const* call)
    {
        ExprObject const* const head = call->head();
        if (EvaluatorRow const* const row = FindEvaluatorFunction(head)) {
            const int firstEvaluated = row->held == HeldArguments::First ? 2 : 1;
            return (!row->accepts || row->accepts(call, data)) &&
                   areAnswered(call, firstEvaluated, call->length());
        }
        if (data.stripDynamic && isDynamic(call))
            return isAnswered(call->part(1));
        if (isNumericCache(call, data))
            return isAnswered(call->part(2));
        if (isHeld(call))
            return true;
        const int lastEvaluated = call->isCallOf(Symbol::RuleDelayed, 2) ? 1 : call->length();
        return isHeadAnswered(head) && areAnswered(call, 1, lastEvaluated);
    }

    // A head that is a call itself must give a function.
    bool isHeadAnswered(ExprObject const* head)
    {
        if (isPureFunction(head))
            return isAnswered(head->part(1));
        if (head->isSymbol())
            return SymbolClass(head) == ExprSymbolClass::Head || valueHandler(head);
        return head->isCall() && valueHandler(head->head()) && isAnswered(head);
    }

    bool areAnswered(ExprObject const* call, int first, int last)
    {
        for (int i = first; i <= last; ++i)
            if (!isAnswered(call->part(i)))
                return false;
        return true;
    }

    EvaluationData data;
};

bool isUnset(ExprObject const* target, ExprObject const* value)
{
    return target->isSymbol() && value->isSymbol() && (value == target || std::strstr(value->text(), "$$"));
}

}

bool IsHeldHead(ExprObject const* head)
{
    // Two boxes of graphics are called List.
    return SymbolClass(head) == ExprSymbolClass::Held ||
           (head->isSymbol() && head != BuiltinSymbol(Symbol::List) &&
            GetFrontEndServices().isBoxName(head->text()));
}

ExprRef EvaluateOptionExpression(ExprObject const* expression, EvaluationData& data)
{
    if (!expression || (!data.frontEnd && !data.kernel))
        return expression;
    const bool isOwn = data.frontEnd && (!data.kernel || IsAnsweredInFrontEnd(expression, data));
    const ExprRef value = isOwn ? EvaluateInFrontEnd(expression, data) : nullptr;
    return isOwn && !(data.kernel && IsRefusedCall(value.get()))
               ? value
               : GetFrontEndServices().evaluateInKernel(data, expression);
}

ExprRef EvaluateInFrontEnd(ExprObject const* expression, EvaluationData& data)
{
    return expression ? Evaluation(data).valueOf(withoutOuterDynamic(expression)) : nullptr;
}

bool WasEvaluationGivenUp()
{
    return EvaluationLevel::isGivenUp() || EvaluationLevel::wasGivenUp;
}

bool IsAnsweredInFrontEnd(ExprObject const* expression, EvaluationData const& data)
{
    return !expression || AnswerTest(data).isAnswered(withoutOuterDynamic(expression));
}

bool IsUnsetDynamicValue(ExprObject const* given, ExprObject const* value, bool pairs)
{
    if (!given || !value || !given->isCallOf(Symbol::Dynamic) || given->length() == 0)
        return false;
    ExprObject const* const target = given->part(1);
    if (pairs && target->isListOf(2) && value->isListOf(2))
        return isUnset(target->part(1), value->part(1)) && isUnset(target->part(2), value->part(2));
    return isUnset(target, value);
}
