#include "Editing/Undo.h"

#include "Foundation/Temporarily.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::ptrdiff_t StepsKept = 20;
constexpr std::size_t LargeStep = 2'000'000;

UndoType runOf(UndoType type)
{
    return type == UndoType::Line || type == UndoType::Structure ? UndoType::Typing : type;
}

// What one command has changed in several places.
class JoinedSteps final : public UndoStep
{
public:
    void add(std::unique_ptr<UndoStep> step) { steps.push_back(std::move(step)); }

    void exchange() override
    {
        std::ranges::reverse(steps);
        for (auto const& step : steps)
            if (step->isPossible())
                step->exchange();
    }
    void endChange() override { steps.back()->endChange(); }
    bool isWaiting() const override
    {
        return std::ranges::any_of(steps, [](auto const& step) { return step->isWaiting(); });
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
    void leaveFile() override
    {
        for (auto const& step : steps)
            step->leaveFile();
    }
    bool forget(int place) override
    {
        std::erase_if(steps, [=](auto const& step) { return step->forget(place); });
        return steps.empty();
    }

private:
    std::vector<std::unique_ptr<UndoStep>> steps;
};

// Behind what can be exchanged: the last steps can have no change yet.
auto firstWaiting(std::vector<std::unique_ptr<UndoStep>>& steps)
{
    auto first = steps.end();
    while (first != steps.begin() && !first[-1]->isPossible() && first[-1]->isWaiting())
        --first;
    return first;
}

}

bool UndoHistory::isAnyPossible(Steps const& steps)
{
    return std::ranges::any_of(steps, [](auto const& step) { return step->isPossible(); });
}

// Runs are long where a step takes long to record.
bool UndoHistory::goesOn(UndoType type, int place) const
{
    if (!run || run->place != place || run->type != runOf(type))
        return false;
    const bool isPart = type == UndoType::Moving || (type != UndoType::Structure && !run->hasNewLine &&
                                                     Clock::now() - run->lastChange < typingPause);
    return isPart || (type != UndoType::Single && done.back()->bytes() > LargeStep);
}

UndoStep const* UndoHistory::last(Steps& steps)
{
    auto behind = firstWaiting(steps);
    while (behind != steps.begin() && !behind[-1]->isPossible()) {
        steps.erase(behind - 1);
        stepsSinceSaved.reset();
        behind = firstWaiting(steps);
    }
    return behind == steps.begin() ? nullptr : behind[-1].get();
}

bool UndoHistory::undo()
{
    if (UndoStep const* const step = last(done); step && step->isOfWhole() && !isExchanging)
        joinUndone(*step);
    const bool isDone = exchangeLast(done, undone);
    if (isDone && stepsSinceSaved)
        --*stepsSinceSaved;
    return isDone;
}

bool UndoHistory::redo()
{
    const bool isDone = exchangeLast(undone, done);
    if (isDone && stepsSinceSaved)
        ++*stepsSinceSaved;
    return isDone;
}

void UndoHistory::contentSaved()
{
    endRun();
    lastCommand = 0;
    const bool isMidChange = isExchanging || (openChange && openChange->hasBegun());
    stepsSinceSaved = isMidChange ? std::nullopt : std::optional(0);
}

void UndoHistory::contentChanged()
{
    if (isExchanging)
        return;
    if (openChange)
        openChange->isNoted = true;
    else
        stepsSinceSaved.reset();
}

// What has been undone since the whole came can only be brought again where that stands. One step that
// brings all of it outlives that.
void UndoHistory::joinUndone(UndoStep const& whole)
{
    stepsSinceSaved.reset();
    for (UndoStep const* step = last(undone); step && !step->isOfWhole(); step = last(undone))
        exchangeLast(undone, done);
    if (last(done) == &whole)
        return;
    std::unique_ptr<UndoStep> newest = whole.ofPresent();
    while (last(done) != &whole)
        exchangeLast(done, undone);
    undone.push_back(std::move(newest));
}

bool UndoHistory::exchangeLast(Steps& from, Steps& to)
{
    endRun();
    lastCommand = 0;
    if (!last(from) || isExchanging)
        return false;
    const auto behind = firstWaiting(from);
    const std::ptrdiff_t waitingCount = from.end() - behind;
    std::unique_ptr<UndoStep> step = std::move(behind[-1]);
    from.erase(behind - 1);
    try {
        const Temporarily exchanging(isExchanging, true);
        step->exchange();
    } catch (...) {
        from.push_back(std::move(step));
        contentReplaced(); // by half of what was to come
        throw;
    }
    if (std::unique_ptr<UndoStep> rest = step->rest()) {
        from.insert(from.end() - std::min(waitingCount, std::ssize(from)), std::move(rest));
        stepsSinceSaved.reset();
    }
    to.insert(firstWaiting(to), std::move(step));
    return true;
}

void UndoHistory::add(std::unique_ptr<UndoStep> step)
{
    endRun();
    lastCommand = 0;
    stepsSinceSaved.reset();
    done.push_back(std::move(step));
}

void UndoHistory::addToNewest(std::unique_ptr<UndoStep> step)
{
    endRun();
    lastCommand = 0;
    const Steps outdated = std::exchange(undone, {});
    if (done.empty() || done.back()->isOfWhole())
        return;
    done.push_back(std::move(step));
    joinSteps(done.size() - 2);
}

void UndoHistory::forget(int place)
{
    const auto isOver = [=](auto const& step) { return step->forget(place); };
    const bool isOfRun = run && run->place == place;
    stepsSinceSaved.reset();
    if (std::erase_if(done, isOver) > 0 || isOfRun)
        endRun();
    std::erase_if(undone, isOver);
}

void UndoHistory::leaveFile()
{
    for (Steps const* const steps : {&done, &undone})
        for (auto const& step : *steps)
            step->leaveFile();
}

void UndoHistory::contentReplaced()
{
    Steps formerlyDone = std::exchange(done, {}), formerlyUndone = std::exchange(undone, {});
    clear();
    const auto isOver = [](auto const& step) { return !step->isOfWhole(); };
    std::erase_if(formerlyDone, isOver);
    std::erase_if(formerlyUndone, isOver);
    done = std::move(formerlyDone);
    undone = std::move(formerlyUndone);
}

void UndoHistory::clear()
{
    endRun();
    lastCommand = 0;
    stepsSinceSaved.reset();
    // Cells go with them, and may look at the lists.
    const Steps going = std::exchange(done, {}), others = std::exchange(undone, {});
}

void UndoHistory::closeChange()
{
    const OpenChange change = *std::exchange(openChange, {});
    // Steps of a command that goes on join the last one.
    if (change.command != 0 || (change.isNoted && !change.hasNewSteps && !change.hasChanged))
        stepsSinceSaved.reset();
    if (change.hasNewSteps && done.size() > change.firstStep) {
        const Steps outdated = std::exchange(undone, {});
        if (change.joinsDeletion)
            joinSteps(std::max(change.firstStep, std::size_t(1)) - 1);
        else {
            joinSteps(change.firstStep);
            stepsSinceSaved = stepsSinceSaved >= 0 ? std::optional(*stepsSinceSaved + 1) : std::nullopt;
        }
        dropOldSteps();
        lastCommand = change.command;
    }
    if (change.hasChanged && !done.empty())
        done.back()->endChange();
}

// A command that goes on adds to what it has, thousands of times in a long notebook.
void UndoHistory::joinSteps(std::size_t first)
{
    if (done.size() - first <= 1)
        return;
    std::unique_ptr<UndoStep>& oldest = done[first];
    auto* joined = dynamic_cast<JoinedSteps*>(oldest.get());
    if (!joined) {
        auto made = std::make_unique<JoinedSteps>();
        joined = made.get();
        joined->add(std::exchange(oldest, std::move(made)));
    }
    const auto others = done.begin() + std::ptrdiff_t(first) + 1;
    std::for_each(others, done.end(), [=](auto& step) { joined->add(std::move(step)); });
    done.erase(others, done.end());
}

void UndoHistory::dropOldSteps()
{
    if (std::ssize(done) <= StepsKept)
        return;
    const int limit = GetCellStyleInteger(GetGlobalCellStyle(), StyleOption::MaxUndoSize);
    std::size_t left = std::max(budget, std::size_t(std::max(limit, 0)));
    auto first = done.end() - StepsKept;
    while (first != done.begin()) {
        const std::size_t size = first[-1]->bytes();
        if (size > left)
            break;
        left -= size;
        --first;
    }
    const Steps outdated(std::make_move_iterator(done.begin()), std::make_move_iterator(first));
    done.erase(done.begin(), first);
}

UndoScope::UndoScope(UndoHistory& history, int command)
    : history(history.isExchanging ? nullptr : &history), formerSteps(history.done.size()),
      isOutermost(this->history && !history.openChange)
{
    if (!isOutermost)
        return;
    const bool goesOn = command != 0 && history.lastCommand == command;
    history.openChange = {.firstStep = formerSteps - std::size_t(goesOn), .command = command};
}

UndoScope::UndoScope(UndoHistory& changed, UndoType type, int place, StepMaker const& record)
    : UndoScope(changed)
{
    this->type = type;
    if (!history)
        return;
    UndoHistory::OpenChange& change = *history->openChange;
    if (history->goesOn(type, place)) {
        change.goesOnDeleting |= type == UndoType::Deleting && !change.hasNewSteps;
        return;
    }
    history->endRun();
    std::unique_ptr<UndoStep> made = record();
    if (!made) {
        history->stepsSinceSaved.reset();
        return;
    }
    step = made.get();
    change.joinsDeletion |= change.goesOnDeleting && type == UndoType::Deleting;
    history->run = {runOf(type), place};
    history->done.push_back(std::move(made));
    change.hasNewSteps = true;
}

UndoScope::~UndoScope()
{
    if (!history)
        return;
    if (step && !hasChange()) {
        std::erase_if(history->done, [this](auto const& each) { return each.get() == step; });
        history->endRun();
    }
    history->openChange->hasChanged |= type && history->run;
    if (type == UndoType::Single)
        history->endRun();
    if (history->run && type) {
        history->run->hasNewLine = type == UndoType::Line;
        history->run->lastChange = Clock::now();
    }
    if (isOutermost)
        history->closeChange();
}

bool UndoScope::hasChange()
{
    if (!isChanged)
        isChanged = !step || step->hasChange();
    return *isChanged;
}

void UndoScope::cancel()
{
    UndoHistory::Steps dropped;
    while (history && history->done.size() > formerSteps)
        history->exchangeLast(history->done, dropped);
}
