// The state of dynamic content as a whole: whether it updates, and whether a control is in use.
#pragma once

struct CellStyle;

// Whether dynamic content of this style updates. Automatic, and no style, follow the global switch, which the
// front end's own option sets.
bool DynamicUpdatingOn(CellStyle const* style);
void SetGlobalDynamicUpdating(bool isOn);
// The user's command: while it is on, nothing updates by itself.
bool DynamicUpdatingSuspended();
void SuspendDynamicUpdating(bool suspend);

// The value of $ControlActive: a control is being dragged, was used a moment ago, or plays.
bool ControlActiveState();
int* ControlActiveTrigger();
void SetControlDraggingFlag(bool isDragging);
// For as long as the style's TemporaryControlActiveInterval says.
void BeginTemporaryControlActive(CellStyle const* style);
