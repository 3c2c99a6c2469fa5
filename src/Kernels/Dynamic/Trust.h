// Whether a notebook's code may run. Where its file lies decides; for other places the user is asked, once,
// and sees what would run: before anything in it is evaluated, or when it shows something that runs by
// itself.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/LiveRef.h"

#include <functional>
#include <string>
#include <vector>

class EvaluationContext;
class Notebook;
struct Cell;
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
// The same for cells that he wants to evaluate.
void WhenTrusted(Notebook& notebook, std::vector<LiveRef<Cell>> const& cells, std::function<void()> act);

// The idle task that asks.
void AskForTrust();
