// Functions that users attach to events.
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Kernels/Dynamic/EventHandlers.h"
#include "Options/FrontEndValues.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopEvent.h"
#include "Platform/KeyEventTranslation.h"
#include "Support/Evaluating.h"

#include <gtest/gtest.h>

namespace {

std::string recorded;

// Record["a"] in a rule leaves its text here.
void registerRecorder()
{
    RegisterEvaluatorFunction("Record", [](ExprObject const* call, EvaluationData&) {
        recorded += call->text(1);
        return ExprRef(call->part(1));
    });
}

TEST(EventHandlers, ALevelMayKeepAnEventFromThoseInside)
{
    registerRecorder();
    struct
    {
        char const *notebookRules, *cellRules, *expected;
        bool isTaken;
    } const cases[] = {
        {"{}", "{}", "", false},
        {"{\"KeyDown\" :> Record[\"n\"]}", "{\"KeyDown\" :> Record[\"c\"]}", "", true},
        {"{\"KeyDown\" :> Record[\"n\"], PassEventsDown -> False}", "{\"KeyDown\" :> Record[\"c\"]}", "n",
         true},
        {"{{\"KeyDown\", \"a\"} :> Record[\"a\"], PassEventsDown -> True}", "{}", "a", false},
        {"{{\"KeyDown\", \"b\"} :> Record[\"b\"]}", "{}", "", false},
        {"{\"KeyDown\" :> None}", "{\"KeyDown\" :> Record[\"c\"]}", "c", true},
    };
    for (auto const& [notebookRules, cellRules, expected, isTaken] : cases) {
        const auto notebook =
            test::makeNotebook(std::string("Cell[\"x\", \"Text\", CellEventActions -> ") + cellRules + "]");
        notebook->setOwnStyle(SetCellStyleExpr(notebook->ownStyle(), StyleOption::NotebookEventActions,
                                               ParseStringToExpr(notebookRules).get()));
        recorded.clear();
        EXPECT_EQ(OfferEvent(*notebook, notebook->cells.first(), KeyPress("a")), isTaken)
            << notebookRules << cellRules;
        EXPECT_EQ(recorded, expected) << notebookRules << cellRules;
    }
}

TEST(EventHandlers, KeysReachTheBoxesAroundTheCaret)
{
    registerRecorder();
    const auto notebook = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{"a", TagBox["xyz", EventHandlerTag[{"KeyDown" :> Record["k"]}]]}]], "Input"])");
    Cell& cell = *notebook->cells.first();
    recorded.clear();
    SelectContent(*notebook, cell, 0, 0);
    EXPECT_FALSE(OfferEvent(*notebook, &cell, KeyPress("a")));
    const int end = CellScope(cell).shown().length();
    SelectContent(*notebook, cell, end - 3, end - 3);
    EXPECT_TRUE(OfferEvent(*notebook, &cell, KeyPress("a")));
    EXPECT_EQ(recorded, "k");
}

}
