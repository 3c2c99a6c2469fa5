#include "Options/Dynamic/DynamicState.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/NTimer.h"
#include "Foundation/Ticks.h"
#include "Options/CellStyle.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/StyleOptionNumbers.h"

#include <array>

namespace {

struct DynamicState
{
    bool isUpdating = true;
    bool isSuspended = false;

    bool isDragging = false;
    int synchronousEvaluations = 0;
    int runningAnimators = 0;
    std::unique_ptr<NCallbackTimer> lastUse; // while it runs, a control counts as active
    int activeTrigger = 0;

    MacEvent const* event = nullptr;
    int eventTrigger = 0;

    bool recordsSymbols = false;
    std::array<ExprRef, 20> symbols;
    std::size_t nextSymbol = 0;
    int symbolTrigger = 0;

    bool isActive() const
    {
        return isDragging || synchronousEvaluations > 0 || runningAnimators > 0 || lastUse;
    }
};

DynamicState& state()
{
    static Everlasting<DynamicState> only;
    return *only;
}

template <class Change>
void changeActivity(Change change)
{
    const bool wasActive = state().isActive();
    change(state());
    if (state().isActive() != wasActive)
        GetOptionTriggers().fire(&state().activeTrigger);
}

}

bool DynamicUpdatingOn(sCellStyle const* style)
{
    const int setting =
        style ? GetCellStyleInt(style, CellStyleCommand::DynamicUpdating) : OptionCode::AutomaticState;
    return setting == OptionCode::True || (setting == OptionCode::AutomaticState && state().isUpdating);
}

void SetGlobalDynamicUpdating(bool isOn)
{
    if (!std::exchange(state().isUpdating, isOn) && isOn)
        GetOptionTriggers().redrawNotebooks();
}

bool DynamicUpdatingSuspended()
{
    return state().isSuspended;
}

void SuspendDynamicUpdating(bool suspend)
{
    state().isSuspended = suspend;
}

bool ControlActiveState()
{
    return state().isActive();
}

int* ControlActiveTrigger()
{
    return &state().activeTrigger;
}

void SetControlDraggingFlag(bool isDragging)
{
    changeActivity([isDragging](DynamicState& own) { own.isDragging = isDragging; });
}

bool IsControlDraggingFlagSet()
{
    return state().isDragging;
}

void AdjustSynchronousDynamicCount(bool raise)
{
    changeActivity([raise](DynamicState& own) { own.synchronousEvaluations += raise ? 1 : -1; });
}

void AdjustRunningAnimatorCount(bool raise)
{
    changeActivity([raise](DynamicState& own) { own.runningAnimators += raise ? 1 : -1; });
}

void BeginTemporaryControlActive(sCellStyle const* style)
{
    const double interval = GetCellStyleDouble(style, CellStyleCommand::TemporaryControlActiveInterval);
    if (!(interval > 0))
        return;
    changeActivity([interval](DynamicState& own) {
        own.lastUse = std::make_unique<NCallbackTimer>(interval, false, [](NCallbackTimer&) {
            changeActivity([](DynamicState& own) { own.lastUse.reset(); });
        });
    });
}

void SetCurrentControlEvent(MacEvent const* event)
{
    if (state().event && state().event != event)
        GetOptionTriggers().fire(&state().eventTrigger);
    state().event = event;
}

MacEvent const* CurrentControlEvent()
{
    return state().event;
}

int* ControlEventTrigger()
{
    return &state().eventTrigger;
}

bool IsEventStale(std::uint32_t eventTime)
{
    constexpr std::int32_t longest = 3 * TicksPerSecond;
    return std::int32_t(TickCount() - eventTime) > longest;
}

void RecordChangedSymbols(bool record)
{
    state().recordsSymbols = record;
}

void NoteChangedSymbol(ExprObject const* symbol)
{
    DynamicState& own = state();
    if (!own.recordsSymbols)
        return;
    ExprRef& place = own.symbols[own.nextSymbol];
    own.nextSymbol = (own.nextSymbol + 1) % own.symbols.size();
    if (place.get() == symbol)
        return;
    place = symbol;
    GetOptionTriggers().fire(&own.symbolTrigger);
}

std::vector<ExprRef> ChangedSymbols()
{
    std::vector<ExprRef> symbols;
    for (ExprRef const& symbol : state().symbols)
        if (symbol)
            symbols.push_back(symbol);
    return symbols;
}

int* ChangedSymbolTrigger()
{
    return &state().symbolTrigger;
}
