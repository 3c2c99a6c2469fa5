// Where the user wants a kernel to stop: at boxes of cells, at messages, and when something happens to a
// symbol. The kernel hears of them before the next evaluation.
#pragma once

#include "Expressions/ExprObject.h"

#include <functional>
#include <map>
#include <optional>
#include <string>

struct Breakpoint
{
    bool isEnabled = true;
    bool continuesByItself = false; // after the halt
    // Of a watched symbol.
    bool atAssignment = false, atEvaluation = false, atFunction = false;
};

// Parts that are not given stay as they are.
struct BreakpointChange
{
    bool adds = false, removes = false; // both turn it over
    std::optional<bool> isEnabled{}, continuesByItself{}, atAssignment{}, atEvaluation{}, atFunction{};
};

class Breakpoints
{
public:
    // A box is NotebookInterfaceObject[17], a message Message["f::tag"], a watched symbol Expression[x].
    // False for anything else.
    bool change(ExprObject const& name, BreakpointChange const& change);
    // Null when there is none.
    Breakpoint const* find(ExprObject const& name) const;
    void forgetBox(int object);

    enum Kind
    {
        Boxes,
        Messages,
        Watched
    };
    ExprRef names(Kind kind) const;

    // Raised with every change.
    int stamp = 0;
    // Fired with it.
    int trigger = 0;

    // What tells the kernel of them all; only plain names go into it. A box that is no structure of its own
    // is told with the content of its cell, which the function gives; null for other boxes.
    ExprRef commandForKernel(bool atAllMessages,
                             std::function<ExprRef(int object)> const& contentAround) const;

    bool isAtBox(int object) const { return boxes.contains(object); }

private:
    void noteChange();

    std::map<int, Breakpoint> boxes; // by their numbers
    std::map<std::string, Breakpoint> messages, watched;
};
