#include "Kernels/Debugger/Breakpoints.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"

#include <gtest/gtest.h>

namespace {

std::string told(Breakpoints const& breakpoints, bool atAllMessages = false)
{
    return ExprToString(
        breakpoints
            .commandForKernel(atAllMessages,
                              [](int object) { return object == 8 ? ParseStringToExpr("f[x]") : ExprRef(); })
            .get());
}

TEST(Breakpoints, TellTheKernelWhereToStop)
{
    Breakpoints points;
    const auto change = [&](char const* name, BreakpointChange const& wanted) {
        return points.change(*ParseStringToExpr(name), wanted);
    };
    change("NotebookInterfaceObject[7]", {.adds = true});
    change("NotebookInterfaceObject[8]", {.adds = true});
    change("NotebookInterfaceObject[9]", {.adds = true});
    change("NotebookInterfaceObject[9]", {.isEnabled = false});
    change("Message[\"f::tag\"]", {.adds = true});
    change("Expression[x]", {.adds = true, .atAssignment = true});
    // No code gets in by a name.
    change("Expression[\"y;Quit[]\"]", {.adds = true, .atAssignment = true});
    EXPECT_FALSE(change("Other[7]", {.adds = true}));

    const std::string text = told(points);
    for (char const* const part :
         {"SetBreakpoints[{7, 8}, {{8, f[x]}}]", "SetMessageBreaks[{MessageName[f, \"tag\"]}]",
          "SetWatchBreaks[{}, {x}, {}]"})
        EXPECT_NE(text.find(part), std::string::npos) << part << "\n" << text;
    EXPECT_NE(told(points, true).find("SetMessageBreaks[{Blank[]}]"), std::string::npos);

    const int stamp = points.stamp;
    change("NotebookInterfaceObject[7]", {.adds = true, .removes = true});
    EXPECT_FALSE(points.isAtBox(7));
    change("NotebookInterfaceObject[7]", {.adds = true, .removes = true});
    EXPECT_TRUE(points.isAtBox(7));
    EXPECT_GT(points.stamp, stamp);
}

}
