#include "Expressions/ParseExpr.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

TEST(NotebookValues, AreThoseOfTheNotebookThatAsks)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["a", "Section"], Cell["b", "Section"], Cell["c", "Text"])");
    EvaluationContext context(*notebook->cells.last());
    const auto valueOf = [&](char const* expression) {
        return EvaluateForOption(context, ParseStringToExpr(expression).get())->debugPrint();
    };
    EXPECT_EQ(valueOf("CurrentValue[{\"CounterValue\", \"Section\"}]"), "2");
    EXPECT_EQ(valueOf("CurrentValue[\"CounterValue\"]"), "$Failed");
    EXPECT_EQ(valueOf("CurrentValue[{\"FEPrivate`HistoryList\", \"Back\"}]"), "List[]");
    EXPECT_EQ(valueOf("CurrentValue[\"FEPrivate`CurrentZorbinURI\"]"), "\"\"");
}
