// Whether a notebook's code may run without the user having evaluated it: dynamic content runs as soon as it
// shows. Where its file lies decides; for other places the user is asked, once, after the notebook has come
// up, and sees what would run.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>
#include <string>
#include <vector>

class EvaluationContext;
class Notebook;
struct LivePlace;

enum class Trust
{
    Given,
    Refused,
    Open, // the user has to say
};

bool IsTrusted(Notebook const& notebook);
// Until the user has answered it is "not now". Whoever was refused is asked for its values again then.
bool MayRun(EvaluationContext& context, ExprObject const* expression);
bool MayRunAt(LivePlace const& place, ExprObject const* expression);
// For what the user has clicked on: acts at once, or when he has seen the code and agreed.
void WhenTrusted(EvaluationContext const& context, std::vector<ExprRef> code, std::function<void()> act);

// The user has evaluated what is live. Where he has refused a notebook's code, he is asked again.
void AskForTrustAgain(Notebook& notebook);
// The idle task that asks.
void AskForTrust();
