// The state of dynamic content as a whole: whether it updates, whether a control is in use, and the event and
// the symbols that it follows.
#pragma once

#include "Expressions/ExprObject.h"

#include <cstdint>
#include <vector>

class MacEvent;
struct sCellStyle;

// Whether dynamic content of this style updates. Automatic, and no style, follow the global switch, which the
// front end's own option sets.
bool DynamicUpdatingOn(sCellStyle const* style);
void SetGlobalDynamicUpdating(bool isOn);
// The user's command: while it is on, nothing updates by itself.
bool DynamicUpdatingSuspended();
void SuspendDynamicUpdating(bool suspend);

// The value of $ControlActive: a control is being dragged, an animator runs, a first synchronous evaluation
// runs, or a control was used a moment ago.
bool ControlActiveState();
int* ControlActiveTrigger();
void SetControlDraggingFlag(bool isDragging);
bool IsControlDraggingFlagSet();
void AdjustSynchronousDynamicCount(bool raise);
void AdjustRunningAnimatorCount(bool raise);
// For as long as the style's TemporaryControlActiveInterval says.
void BeginTemporaryControlActive(sCellStyle const* style);

// The event that mouse and key values read; null is none. Whoever reads it registers on the trigger, which
// fires when another event takes its place.
void SetCurrentControlEvent(MacEvent const* event);
MacEvent const* CurrentControlEvent();
int* ControlEventTrigger();
// Whether an event of that time, in ticks, is too old to act upon.
bool IsEventStale(std::uint32_t eventTime);

// The last symbols of dynamic modules that got another value, for whoever watches them.
void RecordChangedSymbols(bool record);
void NoteChangedSymbol(ExprObject const* symbol);
std::vector<ExprRef> ChangedSymbols();
int* ChangedSymbolTrigger();
