// Groups whose cells a kernel makes when they open.
#include "Boxes/NoKernels.h"
#include "Cells/CellOperations.h"
#include "Expressions/MakeExpr.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellListEdit.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

class FillingKernel final : public NoKernels
{
public:
    explicit FillingKernel(std::function<void(Cell& head)> fill) : fill(std::move(fill))
    {
        SetEvaluationServices(this);
    }
    ~FillingKernel() override { SetEvaluationServices(nullptr); }

    Kernel* kernelForCell(Cell const&) const override
    {
        return reinterpret_cast<Kernel*>(8); // never looked into
    }
    ExprRef evaluateAndWait(EvaluationContext const& context, ExprObject const* data,
                            CodeAuthor) const override
    {
        asked = data->text() ? data->text() : "";
        fill(*context.cell());
        return MakeSymbolExpr("Null");
    }

    mutable std::string asked;

private:
    std::function<void(Cell& head)> const fill;
};

LiveOwner<Notebook> closedGroup()
{
    return test::makeNotebook(R"(Cell[CellGroupData[{
        Cell["One", "Section", VirtualGroupData->"more"], Cell["a", "Text"]}, Closed]])");
}

}

TEST(VirtualGroups, AreFilledWhenTheyOpen)
{
    const FillingKernel kernel([](Cell& head) {
        CellListEdit(head.notebook(), CellListEdit::Undo::None)
            .insert(NewCellInNotebook(head.notebook(), "Text"), nullptr);
    });
    const LiveOwner<Notebook> notebook = closedGroup();
    EXPECT_TRUE(SetGroupOpen(*notebook, *notebook->cells.first(), true));
    EXPECT_EQ(kernel.asked, "more");
    EXPECT_EQ(notebook->cells.totals().shown, 3);
}

TEST(VirtualGroups, MayGoWhenTheyOpen)
{
    const FillingKernel kernel(
        [](Cell& head) { CellListEdit(head.notebook(), CellListEdit::Undo::None).remove(head); });
    const LiveOwner<Notebook> notebook = closedGroup();
    EXPECT_FALSE(SetGroupOpen(*notebook, *notebook->cells.first(), true));
    EXPECT_EQ(notebook->cells.size(), 1);
}
