#include "Editing/Undo.h"

#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

// What one command has changed in several places.
class JoinedSteps final : public UndoStep
{
public:
    explicit JoinedSteps(std::vector<std::unique_ptr<UndoStep>> steps) : steps(std::move(steps)) {}

    void exchange() override
    {
        std::ranges::reverse(steps);
        for (auto const& step : steps)
            if (step->isPossible())
                step->exchange();
    }
    bool hasChange() const override
    {
        return std::ranges::any_of(steps, [](auto const& step) { return step->hasChange(); });
    }
    bool isPossible() const override
    {
        return std::ranges::any_of(steps, [](auto const& step) { return step->isPossible(); });
    }
    std::size_t bytes() const override
    {
        return std::accumulate(steps.begin(), steps.end(), std::size_t(0),
                               [](std::size_t sum, auto const& step) { return sum + step->bytes(); });
    }
    bool forget(int place) override
    {
        std::erase_if(steps, [=](auto const& step) { return step->forget(place); });
        return steps.empty();
    }

private:
    std::vector<std::unique_ptr<UndoStep>> steps;
};

}

bool UndoHistory::isAnyPossible(Steps const& steps)
{
    return std::ranges::any_of(steps, [](auto const& step) { return step->isPossible(); });
}

bool UndoHistory::exchangeLast(Steps& from, Steps& to)
{
    endRun();
    lastCommand = 0;
    while (!from.empty() && !from.back()->isPossible())
        from.pop_back();
    if (from.empty() || isExchanging)
        return false;
    std::unique_ptr<UndoStep> step = std::move(from.back());
    from.pop_back();
    isExchanging = true;
    step->exchange();
    isExchanging = false;
    to.push_back(std::move(step));
    return true;
}

void UndoHistory::forget(int place)
{
    endRun();
    lastCommand = 0;
    const auto isOver = [=](auto const& step) { return step->forget(place); };
    std::erase_if(done, isOver);
    std::erase_if(undone, isOver);
}

void UndoHistory::clear()
{
    endRun();
    lastCommand = 0;
    // Cells go with them, and may look at the lists.
    const Steps going = std::exchange(done, {}), others = std::exchange(undone, {});
}

void UndoHistory::endChange(std::size_t formerSteps)
{
    const std::size_t count = done.size() - formerSteps;
    const Steps outdated = std::exchange(undone, {});
    if (count > 1) {
        const auto first = done.begin() + std::ptrdiff_t(formerSteps);
        Steps steps(std::make_move_iterator(first), std::make_move_iterator(done.end()));
        done.erase(first, done.end());
        done.push_back(std::make_unique<JoinedSteps>(std::move(steps)));
    }
    dropOldSteps();
}

void UndoHistory::dropOldSteps()
{
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), CellStyleCommand::MaxUndoSize);
    std::size_t kept = 1, size = done.back()->bytes();
    while (kept < done.size()) {
        size += done[done.size() - kept - 1]->bytes();
        if (size >= std::size_t(std::max(limit, 0)))
            break;
        ++kept;
    }
    const auto behind = done.end() - std::ptrdiff_t(kept);
    const Steps outdated(std::make_move_iterator(done.begin()), std::make_move_iterator(behind));
    done.erase(done.begin(), behind);
}

UndoScope::UndoScope(UndoHistory& history, int command)
    : history(history.isExchanging ? nullptr : &history),
      formerSteps(history.done.size() - std::size_t(command != 0 && history.lastCommand == command)),
      command(command)
{
    if (this->history)
        ++history.openScopes;
}

UndoScope::UndoScope(UndoHistory& changed, UndoType type, int place, StepMaker const& record)
    : UndoScope(changed)
{
    const UndoHistory::Run wanted = {type, place};
    if (!history || (type != UndoType::Single && history->run == wanted))
        return;
    std::unique_ptr<UndoStep> made = record();
    step = made.get();
    formerRun = std::exchange(history->run, made ? std::optional(wanted) : std::nullopt);
    if (made) {
        history->done.push_back(std::move(made));
        history->hasNewSteps = true;
    }
}

UndoScope::~UndoScope()
{
    if (!history)
        return;
    auto& steps = history->done;
    const auto own = std::ranges::find(steps, step, &std::unique_ptr<UndoStep>::get);
    if (step && own != steps.end() && !step->hasChange()) {
        steps.erase(own);
        history->run = formerRun;
    }
    if (--history->openScopes > 0 || !std::exchange(history->hasNewSteps, false) ||
        steps.size() <= formerSteps)
        return;
    history->endChange(formerSteps);
    history->lastCommand = command;
}

void UndoScope::cancel()
{
    UndoHistory::Steps dropped;
    while (history && history->done.size() > formerSteps)
        history->exchangeLast(history->done, dropped);
}
