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

// The value of $ControlActive: a control is being dragged, was used a moment ago, or plays, or somebody waits
// for the first value of something. What can be had sooner for less does then.
bool ControlActiveState();
int* ControlActiveTrigger();
void SetControlDraggingFlag(bool isDragging);
// For as long as the style's TemporaryControlActiveInterval says.
void BeginTemporaryControlActive(CellStyle const* style);
// Somebody waits for a first value. What has read $ControlActive meanwhile changes once that shows.
class FirstValueScope
{
public:
    FirstValueScope();
    ~FirstValueScope();
    FirstValueScope(FirstValueScope const&) = delete;
    FirstValueScope& operator=(FirstValueScope const&) = delete;
};
void NoteFirstValueShown();
