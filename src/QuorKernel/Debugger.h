// The debugger of the stand-in kernel. The front end numbers the boxes of an input; what was read of them
// keeps their numbers, and evaluation stops there when the user has asked for it.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/SymbolValues.h"

#include <set>
#include <string>
#include <string_view>
#include <vector>

struct EvaluationData;

class Debugger final : public SymbolWatcher
{
public:
    // Marks what a numbered box has brought, while debugging is on.
    ExprRef mark(ExprRef expression, int object) const;
    // Without the marks, for everybody else.
    ExprRef unmarked(ExprRef const& expression) const;
    // Takes the marks off what functions want as it was written, such as the target of an assignment.
    ExprRef settled(ExprRef const& expression) const;

    ExprRef evaluate(int object, ExprObject const* content, EvaluationData& data);
    void messageSent(std::string const& name);

    // "Continue", "Step", "StepIn", "StepInBody", "StepOut", "Finish" or "Abort", while it is halted.
    void goOn(std::string_view how);

    // Halts before the next place, whatever that is.
    void breakNow();

    void turn(bool on);

    std::set<int> breakpoints;
    std::set<int> oneShots; // end with the first halt there
    std::set<std::string> messages;
    bool stopsAtAllMessages = false;
    std::set<std::string> read, assigned; // the symbols at which it stops

private:
    void symbolRead(ExprObject const* symbol) override;
    void symbolChanged(ExprObject const* symbol) override;

    bool isToHaltBefore(int object);
    void halt(int object);
    void showPlace(int object) const;
    void showStack() const;

    struct Frame
    {
        int object;
        ExprObject const* content;
    };
    std::vector<Frame> stack;
    bool isOn = false;
    int stepDepth = 0;       // it stops before the next place that lies no deeper
    bool isHaltDue = false;  // something has happened at which it stops
    bool isHalted = false;   // what the user evaluates meanwhile runs through
    bool ignoresAll = false; // for the rest of the evaluation
    bool isAborted = false;
};

void RegisterDebuggerFunctions();
