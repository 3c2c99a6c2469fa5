#include "QuorKernel/SharedVariables.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/AlgebraFunctions.h"
#include "QuorKernel/IndexedLetters.h"
#include "QuorKernel/Kernel.h"
#include "QuorKernel/Sentences.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

struct Step
{
    enum Kind
    {
        Begins, // r = {}, which has nothing to do with the value that r had
        Reads,
        Calls
    };
    Kind kind;
    ExprRef name;
};

// In the order in which they are taken. What a loop counts by is gone behind it, and so is a variable of a
// block, which is none of who calls it. Whoever is called from a block finds it there.
enum class Blocks
{
    Left,
    Entered
};
std::vector<Step> stepsIn(ExprObject const* part, Blocks blocks)
{
    if (part->isSymbol()) {
        const SymbolValues::Value value = Kernel::running().values.get(part);
        return {{value.isDelayed && value.isFunction() ? Step::Calls : Step::Reads, part}};
    }
    std::vector<Step> steps;
    const auto add = [&](ExprObject const* inner) {
        std::ranges::move(stepsIn(inner, blocks), std::back_inserter(steps));
    };
    if (!part->isCall() || part->isPackedArray())
        return steps;
    if (part->isCallOf(Symbol::Set, 2) && IsName(part->part(1))) {
        add(part->part(2));
        steps.push_back(
            {ContainsLetter(part->part(2), part->part(1)) ? Step::Reads : Step::Begins, part->part(1)});
        return steps;
    }
    const bool hasCondition = part->hasHead("If") || part->isCallOf(Symbol::Function);
    for (int i = 1; i <= part->length(); ++i)
        add(hasCondition && i == 1 ? AsCondition(part->part(i)).get() : part->part(i));
    add(part->head());
    const std::vector<ExprRef> own = OwnLettersOf(part);
    if (blocks == Blocks::Left || VariablesOfBlock(part).empty())
        std::erase_if(steps, [&own](Step const& step) { return IsAmong(step.name, own); });
    return steps;
}

std::vector<Step> stepsOf(ExprObject const* function, Blocks blocks)
{
    const ExprRef formula = Kernel::running().values.get(function).expression;
    return formula && formula->isCallOf(Symbol::Function, 1) ? stepsIn(formula->part(1), blocks)
                                                             : std::vector<Step>();
}

}

void RemarkOnSharedVariable(ExprObject const* function)
{
    const std::vector<Step> steps = stepsOf(function, Blocks::Entered);
    for (auto call = steps.begin(); call != steps.end(); ++call) {
        if (call->kind != Step::Calls)
            continue;
        for (Step const& inner : stepsOf(call->name.get(), Blocks::Left)) {
            const auto isIt = [&inner](Step const& step) { return step.name == inner.name; };
            const auto before = std::find_if(steps.begin(), call, isIt),
                       next = std::find_if(call, steps.end(), isIt);
            if (inner.kind == Step::Begins && before != call && before->kind == Step::Begins &&
                next != steps.end() && next->kind == Step::Reads)
                return Kernel::running().report(
                    "Set", "shared",
                    Told("Each call of {1} gives {2} another value. With block({{2}}, …) in it, {1} has its "
                         "own.",
                         {NameAsTyped(call->name.get()), NameAsTyped(inner.name.get())}));
        }
    }
}
