// Long operations tell that they run, so that the user sees a busy cursor after a moment, and learn when it
// is time to look at the user's input.
#pragma once

void BeginBusyCursor();
void EndBusyCursor();
// Called often by whoever works; costs a look at the clock.
void BusyCursorTick();
// Whether a sixth of a second has passed since the last answer that was true.
bool IsBusyTickDue();

class BusyScope
{
public:
    BusyScope() { BeginBusyCursor(); }
    ~BusyScope() { EndBusyCursor(); }
    BusyScope(BusyScope const&) = delete;
    BusyScope& operator=(BusyScope const&) = delete;
};
