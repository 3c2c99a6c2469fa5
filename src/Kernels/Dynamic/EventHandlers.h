// What users attach to events: the options FrontEndEventActions, NotebookEventActions and CellEventActions,
// and boxes with functions of their own, hold rules from the names of events to what is to be done.
//
// The outermost level comes first and may keep an event from those inside; any of them may take it, so that
// the program does not do what it otherwise does. Rules with EvaluationOrder -> After run when that is done.
#pragma once

#include "Expressions/ExprObject.h"
#include "Kernels/KernelTask.h"

class DesktopEvent;
struct CommandRecord;

// Whether a function has taken it.
bool OfferEvent(Notebook& notebook, Cell* cell, DesktopEvent const& event);
bool OfferCommand(Notebook& notebook, CommandRecord const& record);
bool OfferClosing(Notebook& notebook);
// One that a kernel or a document sends, by its name.
bool OfferNamedEvent(LivePlace const& place, ExprRef const& name);

// Documents and kernels can send events too.
void InitEventHandlers();
