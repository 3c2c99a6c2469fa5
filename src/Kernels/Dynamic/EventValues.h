#pragma once

class DesktopEvent;

// The values by which dynamic content and event functions ask for the pointer and the keys: MousePosition,
// CurrentValue["ModifierKeys"] and their like.
void RegisterEventValues();
// Who shows one of them follows.
void PointerHasMoved();
void ModifiersHaveChanged();
