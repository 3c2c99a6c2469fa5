// Steps by keys of a value that a function of the Dynamic may hold back, as one that rounds it does: each
// goes on from where the last one has led, until the value follows.
#pragma once

#include "Controls/ControlBox.h"
#include "Options/Dynamic/DynamicTargets.h"

template <class Value>
class KeySteps
{
public:
    // `next` takes a single step from a value.
    template <class Next>
    Value step(ControlBox const& control, KeyAction newKey, Value const& newPresent, Next const& next)
    {
        const bool isHeldBack =
            HasUpdateFunctions(control.value()->written()) && newKey == key && newPresent == present;
        reached = next(isHeldBack ? reached : newPresent);
        key = newKey;
        present = newPresent;
        return reached;
    }

private:
    KeyAction key = KeyAction::Press;
    Value present{}, reached{};
};
