#include "Kernels/Dynamic/AutoUpdates.h"

#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Controls/ControlBox.h"
#include "Controls/DynamicBox.h"
#include "Foundation/Everlasting.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/Time1900.h"
#include "Graphics3D/Graphics3DBox.h"
#include "Kernels/Dynamic/ControllerSteering.h"
#include "Kernels/Dynamic/KeptExpressions.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/Dynamic/NumberedObjects.h"
#include "Kernels/Traffic.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/Dynamic/DynamicState.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/EventLoop.h"

#include <algorithm>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace {

struct HashValue
{
    // The bits between two numbers of objects have room for the value's.
    std::size_t operator()(OutdatedValue const& value) const
    {
        return std::hash<int>()(value.object + 2 * value.valueNumber);
    }
};
using Values = std::unordered_set<OutdatedValue, HashValue>;

class Updates
{
public:
    void waitFor(int* trigger, OutdatedValue const& value)
    {
        if (!trigger || !byTrigger[trigger].insert(value).second)
            return;
        *trigger = 1;
        waitsOf[value.object].emplace_back(trigger, value);
    }

    void waitFor(double time, bool coalesces, OutdatedValue const& value)
    {
        if (time <= GetSteadyTime1900() + leastWait)
            return makeDue(value);
        const auto known = std::ranges::find_if(timed, [&](Timed const& each) {
            return each.value == value && each.coalesces == coalesces && (coalesces || each.time == time);
        });
        if (known == timed.end())
            timed.push_back({value, time, coalesces});
        else
            known->time = std::min(known->time, time);
        startTimer();
    }

    void fire(int* trigger)
    {
        if (!trigger || !std::exchange(*trigger, 0))
            return;
        for (OutdatedValue const& value : take(trigger)) {
            std::erase_if(timed, [&](Timed const& each) { return each.coalesces && each.value == value; });
            makeDue(value);
        }
    }

    // All that waits on the word, which is free then.
    Values take(int* trigger)
    {
        const auto found = byTrigger.find(trigger);
        if (found == byTrigger.end())
            return {};
        const Values values = std::move(found->second);
        byTrigger.erase(found);
        for (OutdatedValue const& value : values)
            std::erase(waitsOf[value.object], std::pair(trigger, value));
        return values;
    }

    void forget(int object)
    {
        std::erase_if(timed, [=](Timed const& each) { return each.value.object == object; });
        for (auto const& [trigger, value] : waitsOf[object])
            byTrigger[trigger].erase(value);
        waitsOf.erase(object);
    }

    Values takeDue() { return std::exchange(due, {}); }

private:
    struct Timed
    {
        OutdatedValue value;
        double time;
        bool coalesces;
    };
    static constexpr double leastWait = 0.001;

    void makeDue(OutdatedValue const& value)
    {
        due.insert(value);
        RequestIdlePass();
    }

    void startTimer()
    {
        if (timed.empty() || !GetMainLoop())
            return timer.reset();
        const double next = std::ranges::min(timed, {}, &Timed::time).time;
        timer = std::make_unique<CallbackTimer>(std::max(next - GetSteadyTime1900(), 0.0), false,
                                                [this](CallbackTimer&) { timeHasCome(); });
    }

    void timeHasCome()
    {
        const double now = GetSteadyTime1900() + leastWait;
        const auto past = std::ranges::partition(timed, [=](Timed const& each) { return each.time > now; });
        for (Timed const& each : past)
            makeDue(each.value);
        timed.erase(past.begin(), past.end());
        startTimer();
    }

    std::unordered_map<int*, Values> byTrigger;
    std::unordered_map<int, std::vector<std::pair<int*, OutdatedValue>>> waitsOf; // each object
    std::vector<Timed> timed;
    Values due;
    std::unique_ptr<CallbackTimer> timer;
};

Updates& updates()
{
    static Everlasting<Updates> only;
    return *only;
}

DynamicBox const* shownBy(NumberedObject const* object)
{
    return object && object->cell() ? dynamic_cast<DynamicBox const*>(object->box) : nullptr;
}

// Cells whose layout is going to wait for a kernel.
std::set<Cell const*> cellsThatWait(Values const& due)
{
    std::set<Cell const*> cells;
    for (OutdatedValue const& value : due) {
        NumberedObject const* const object = value.callback ? nullptr : FindNumberedObject(value.object);
        DynamicBox const* const shown = shownBy(object);
        if (shown && shown->hasAskedKernel() && shown->isAwaited())
            cells.insert(&OutermostCell(*object->cell()));
    }
    return cells;
}

void update(NumberedObject const& object, ObjectValueNumber valueNumber)
{
    Cell* const cell = object.cell();
    if (!cell)
        return KeepNotebookEvaluated(*object.notebook());
    const bool isSteered = object.box && object.box->is(BoxTypeNumber::Graphics3DBox) &&
                           valueNumber == Graphics3DBox::SteeredByControllers;
    if (isSteered)
        return SteerByControllers(object);
    if (object.box) {
        if (ControlBox* const control = AsControl(object.box))
            control->markStale(valueNumber);
        object.box->invalidateFormat();
    } else
        cell->forgetStyle(); // an option of the cell
    CellChanged(*cell, CellChange::Layout);
}

// While they are laid out they see themselves that they have another kernel.
bool refresh(Box& box, ValuesToRefresh which)
{
    const bool isAll = which == ValuesToRefresh::All;
    ControlBox* const control = AsControl(&box);
    bool isChanged = control && (isAll || control->kernelOfValues() != 0);
    if (isChanged && isAll)
        control->markStale(AllObjectValues);
    if (isChanged)
        box.invalidateFormat();
    for (BoxSlot const& child : box.children())
        if (child)
            isChanged |= refresh(*child, which);
    return isChanged;
}

class Triggers final : public OptionTriggers
{
    void registerContext(EvaluationContext& context, int* trigger) const override
    {
        if (!context.hasObject())
            return;
        if (NumberedObject const* const object = NumberedObjectAt(context.place()))
            updates().waitFor(trigger, {object->number, context.valueNumber});
    }
    void fire(int* trigger) const override { updates().fire(trigger); }
    void forget(int* trigger) const override { updates().take(trigger); }
    void redrawNotebooks() const override
    {
        for (DesktopWindow* const window :
             MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo))
            RefreshDynamicValues(*window->notebook());
    }
};

}

void AddAutoUpdateRequest(OutdatedValue const& value, int* trigger)
{
    updates().waitFor(trigger, value);
}

void AddTimedAutoUpdate(OutdatedValue const& value, double time, bool coalesces)
{
    updates().waitFor(time, coalesces, value);
}

void RemoveAutoUpdateRequestsFor(int object)
{
    updates().forget(object);
}

bool AddUpdatesFromKernel(ExprObject const& numbers)
{
    if (!numbers.isList())
        return false;
    for (int i = 1; i <= numbers.length(); ++i) {
        if (!numbers.part(i)->isMachineInteger())
            return false;
        const int number = numbers.partInteger(i);
        constexpr int valueNumbers = 7 << 1;
        AddTimedAutoUpdate({number & ~valueNumbers, (number & valueNumbers) >> 1}, 0);
    }
    return true;
}

void ShowValueAnew(OutdatedValue const& value)
{
    if (NumberedObject const* const object = FindNumberedObject(value.object))
        update(*object, value.valueNumber);
}

void RefreshDynamicValues(Notebook& notebook, ValuesToRefresh which)
{
    for (CellList* const cells : {&notebook.dockedCells, &notebook.cells})
        for (Cell& cell : *cells)
            if (cell.content)
                RefreshDynamicValues(cell, which);
}

void RefreshDynamicValues(Cell& cell, ValuesToRefresh which)
{
    bool isChanged = which == ValuesToRefresh::All;
    {
        const CellScope scope(cell);
        CellContent const* const content = scope.native();
        if (BoxDataBox* const root = content ? content->boxTree() : nullptr)
            isChanged |= refresh(*root, which);
        for (Cell* const inside : scope.shown().inlineCells())
            RefreshDynamicValues(*inside, which);
    }
    if (isChanged)
        CellChanged(cell, CellChange::Layout);
}

void ProcessAutoUpdates()
{
    if (DynamicUpdatingSuspended())
        return; // they stay due
    const Values due = updates().takeDue();
    const std::set<Cell const*> waiting = cellsThatWait(due);
    for (OutdatedValue const& value : due) {
        NumberedObject const* const object = FindNumberedObject(value.object);
        if (!object)
            updates().forget(value.object);
        else if (value.callback)
            value.callback(*object);
        else {
            PrintTraffic("Update " + std::to_string(value.object));
            ForgetAnswer(value);
            NoteKeptValueChanged(value.object);
            DynamicBox const* const shown = shownBy(object);
            if (shown && !shown->hasAskedKernel() && waiting.contains(&OutermostCell(*object->cell())))
                ShowWithAnswers(value.object);
            else
                update(*object, value.valueNumber);
        }
    }
}

void InitAutoUpdates()
{
    static Everlasting<Triggers> triggers;
    SetOptionTriggers(&*triggers);
}
