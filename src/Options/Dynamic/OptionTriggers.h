// Who is told when something changes that a shown value depends on.
#pragma once

class EvaluationContext;

// A trigger word stands for a thing that can change: a style, a symbol, an event. Whoever reads the thing for
// an object registers the object on it, and whoever changes it fires it. Set at start-up by the floor that
// updates the objects.
class OptionTriggers
{
public:
    virtual ~OptionTriggers() = default;

    virtual void registerContext(EvaluationContext&, int* /*trigger*/) const {}
    virtual void fire(int* /*trigger*/) const {}
    // The word goes away.
    virtual void forget(int* /*trigger*/) const {}
    // Dynamic content updates again after it did not for a while.
    virtual void redrawNotebooks() const {}
};

// Null restores the triggers that do nothing.
void SetOptionTriggers(OptionTriggers const* triggers);
OptionTriggers const& GetOptionTriggers();
