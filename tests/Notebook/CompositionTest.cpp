// Input methods as the desktop reports them to a notebook's view.
#include "Notebook/View/NotebookWindow.h"
#include "Platform/DesktopEvent.h"
#include "Support/NotebookScript.h"

#include <gtest/gtest.h>

namespace {

DesktopEvent composed(std::u16string_view text, int settled, int caret)
{
    DesktopEvent event(EventKind::InputMethodUpdate);
    event.text = String(text);
    event.setParameter(EventParameter::CommitLength, settled);
    event.setParameter(EventParameter::InputRanges,
                       std::vector<InputMethodRange>{{settled + caret, 0, InputMethodRange::Caret}});
    return event;
}

}

TEST(Composition, ComesFromTheDesktop)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["ab", "Text"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    test::runNotebookSteps(*notebook, "Down Right");
    const auto send = [&](DesktopEvent event) { return window->view().handleEvent(event); };
    const auto place = [&] { return notebook->selection.content->range().start; };

    EXPECT_TRUE(send(composed(u"xyz", 0, 1)));
    EXPECT_EQ(place(), 2) << "the caret stands where the input method has it";
    DesktopEvent question(EventKind::InputMethodPosition);
    Rect caret;
    EXPECT_TRUE(window->view().handleEvent(question));
    EXPECT_TRUE(question.getParameter(EventParameter::CaretRect, caret));
    EXPECT_TRUE(window->view().area().contains(Point{caret.left, caret.top}));

    // The first part is settled, then all of it.
    EXPECT_TRUE(send(composed(u"Xyz", 1, 2)));
    DesktopEvent typed(EventKind::TextTyped);
    typed.text = String(u"Y");
    EXPECT_TRUE(send(typed));
    EXPECT_EQ(WriteCellText(*notebook->cells.first()), R"(Cell["aXYb", "Text"])");
}

TEST(Composition, TellsWhetherAFormulaIsTyped)
{
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["ab", "Text"], Cell[BoxData[RowBox[{"x", "+", "\"yz\""}]], "Input"], )"
                           R"(Cell["x+\"yz\"", "Input"], Cell["x", "Code"], Cell["x", "Program"], )"
                           R"(Cell[BoxData[InputFieldBox["words", String]], "Output"], )"
                           R"(Cell[BoxData[InputFieldBox["x", Boxes]], "Output"], )"
                           R"(Cell[BoxData["x"], "DisplayFormula"])");
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    const auto typesFormula = [&](char const* steps) {
        test::runNotebookSteps(*notebook, steps);
        DesktopEvent question(EventKind::InputMethodPosition);
        bool isFormula = false;
        question.setParameter(EventParameter::IsFormula, isFormula);
        window->view().handleEvent(question);
        return question.getParameter(EventParameter::IsFormula, isFormula) && isFormula;
    };
    EXPECT_FALSE(typesFormula("Down Right"));
    EXPECT_TRUE(typesFormula("Down")) << "a new cell would be one";
    EXPECT_TRUE(typesFormula("Down Right"));
    EXPECT_FALSE(typesFormula("End Left*2")) << "in a string";
    EXPECT_FALSE(typesFormula("End \"(*for\"")) << "in a comment";
    EXPECT_FALSE(typesFormula("\"et*)\" Left*3"));
    EXPECT_TRUE(typesFormula("End")) << "behind it";

    EXPECT_TRUE(typesFormula("@3 End")) << "behind a string in code that is text";
    EXPECT_FALSE(typesFormula("Left*2")) << "in it";
    EXPECT_TRUE(typesFormula("Home"));
    EXPECT_TRUE(typesFormula("@4 End"));
    EXPECT_TRUE(typesFormula("@5 End"));
    EXPECT_FALSE(typesFormula("@6:80,14")) << "in a field for text";
    EXPECT_TRUE(typesFormula("@7:80,14")) << "in a field for formulas";

    EXPECT_FALSE(typesFormula("@1 End Command-_ \"arr\"")) << "in the index of a text, which may be a word";
    EXPECT_FALSE(typesFormula("@8:20,14")) << "in a formula that is only read";
}
