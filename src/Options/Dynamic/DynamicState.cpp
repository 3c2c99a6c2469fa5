#include "Options/Dynamic/DynamicState.h"

#include "Foundation/Everlasting.h"
#include "Foundation/System/CallbackTimer.h"
#include "Options/CellStyle.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <memory>
#include <utility>

namespace {

struct DynamicState
{
    bool isUpdating = true;
    bool isSuspended = false;

    bool isDragging = false;
    std::unique_ptr<CallbackTimer> lastUse; // while it runs, a control counts as active
    int activeTrigger = 0;

    int firstValues = 0; // that somebody waits for
    int firstValuesTrigger = 0;

    bool isActive() const { return isDragging || lastUse; }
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

bool DynamicUpdatingOn(CellStyle const* style)
{
    const Decision setting =
        style ? GetCellStyleKeyword<Decision>(style, StyleOption::DynamicUpdating) : Decision::Automatic;
    return setting == Decision::True || (setting == Decision::Automatic && state().isUpdating);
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
    return state().isActive() || state().firstValues > 0;
}

int* ControlActiveTrigger()
{
    const bool isForFirstValue = !state().isActive() && state().firstValues > 0;
    return isForFirstValue ? &state().firstValuesTrigger : &state().activeTrigger;
}

void SetControlDraggingFlag(bool isDragging)
{
    changeActivity([isDragging](DynamicState& own) { own.isDragging = isDragging; });
}

void BeginTemporaryControlActive(CellStyle const* style)
{
    const double interval = GetCellStyleDouble(style, StyleOption::TemporaryControlActiveInterval);
    if (!(interval > 0))
        return;
    changeActivity([interval](DynamicState& own) {
        own.lastUse = std::make_unique<CallbackTimer>(interval, false, [](CallbackTimer&) {
            changeActivity([](DynamicState& own) { own.lastUse.reset(); });
        });
    });
}

FirstValueScope::FirstValueScope()
{
    ++state().firstValues;
}

FirstValueScope::~FirstValueScope()
{
    --state().firstValues;
}

void NoteFirstValueShown()
{
    GetOptionTriggers().fire(&state().firstValuesTrigger);
}
