// Whether a notebook's code may run without the user having evaluated it: dynamic content runs as soon as it
// shows. Where its file lies decides; for other places the user is asked, once, after the notebook has come
// up, and sees what would run.
#pragma once

#include "Expressions/ExprObject.h"

#include <string>

class EvaluationContext;

enum class Trust
{
    Given,
    Refused,
    Open, // the user has to say
};

// Until the user has answered it is "not now". Whoever was refused is asked for its values again then.
bool MayRun(EvaluationContext& context, ExprObject const* expression);

// The idle task that asks.
void AskForTrust();
