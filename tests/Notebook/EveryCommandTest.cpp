// Each command and option of the tables on each kind of cell, with arguments that make sense and others that
// do not: as palettes, kernels and menu items of kernels give them. Undo takes back whatever comes of it.
#include "Editing/Undo.h"
#include "Foundation/ProgramState.h"
#include "Notebook/RandomNotebook.h"
#include "Options/CommandNumbers.h"
#include "Support/FailedAssertions.h"

#include <gtest/gtest.h>

namespace {

constexpr std::string_view Cells[] = {
    R"(Cell["Some text of many words", "Text"])",
    R"(Cell["", "Text"])",
    R"(Cell[TextData[{"see ", StyleBox["this", FontWeight->"Bold"], " and ", Cell[BoxData[SuperscriptBox["x", "2"]]], " there"}], "Text", CellTags->"a"])",
    R"(Cell[TextData[{"a ", ButtonBox["link", BaseStyle->"Hyperlink", ButtonData->"there"], CounterBox["Section"]}], "Text"])",
    R"(Cell["printed", "Print"])",
    R"(Cell[BoxData[""], "Input"])",
    R"(Cell[BoxData[{RowBox[{"a", "+", FractionBox["b", "c"]}], "\n", RowBox[{"f", "[", "\"str\"", "]"}]}], "Input", CellLabel->"In[1]:="])",
    R"(Cell[BoxData[GridBox[{{"a", SqrtBox["b"]}, {Cell["in"], SubscriptBox["d", "1"]}}]], "Output", CellLabel->"Out[1]="])",
    R"cell(Cell[BoxData[FormBox[RowBox[{"f", "(", "x", ")"}], TraditionalForm]], "DisplayFormula"])cell",
    R"(Cell[BoxData[GraphicsBox[{Hue[0.5], DiskBox[{0, 0}], LineBox[{{0, 0}, {1, 1}}]}, Axes->True]], "Output"])",
    R"(Cell[BoxData[RowBox[{SliderBox[0.5], InputFieldBox["a", Expression], CheckboxBox[True]}]], "Input"])",
    R"(Cell[BoxData[DynamicModuleBox[{x$$ = 2}, RowBox[{"a", SliderBox[Dynamic[x$$]]}]]], "Output"])",
    R"(Cell[GraphicsData["PostScript", "%!\n%%BoundingBox: 0 0 10 10\n0 0 moveto 9 9 lineto stroke"], "Graphics", ImageSize->{10, 10}])",
    R"(Cell["code x+y", "Program"])",
    R"(foo[x])",
    R"(Cell[CellGroupData[{Cell["Head", "Section"], Cell["in", "Text"], Cell[BoxData["y"], "Input"]}, Closed]])",
};

constexpr std::string_view Arguments[] = {"",
                                          "True",
                                          "False",
                                          "0",
                                          "-1",
                                          "3.5",
                                          "10^9",
                                          "{}",
                                          "None",
                                          "\"\"",
                                          "\"x\"",
                                          "Toggle",
                                          "{1, {2}}",
                                          "{\"Underline\"->True}",
                                          "Automatic",
                                          "\"Section\"",
                                          "foo[x, y]",
                                          "\"Larger\"",
                                          "RGBColor[1,0,0]"};

// Some place in the cell, or the cell itself.
void selectIn(Notebook& notebook, Cell& cell, unsigned place)
{
    const int length = CellScope(cell).shown().length();
    switch (place) {
    case 0:
        return SelectContent(notebook, cell, 0, length);
    case 1:
        return SelectContent(notebook, cell, length / 2, length / 2);
    case 2:
        return SelectContent(notebook, cell, 0, std::min(length, 3));
    case 3:
        return SelectContent(notebook, cell, length, length);
    case 4:
        return SelectBracket(notebook, cell);
    default:
        return SelectGap(notebook, cell, NotebookSelection::BelowCell);
    }
}

bool isTried(CommandOrOption command)
{
    char const* const name = CommandName(command);
    const bool isOfFiles =
        command >= CommandOrOption::New && command <= CommandOrOption::OpenFromNotebooksMenuEmpty;
    const bool isLeftOut = isOfFiles || command == CommandOrOption::SelectionSaveSpecial ||
                           command == CommandOrOption::Undo || command == CommandOrOption::Redo;
    return name && *name && !IsInternalCommand(command) && !isLeftOut;
}

// All commands that write no files, and of the options another part for each kind of cell.
void tryCommands(unsigned kind, unsigned rounds, std::mt19937& random)
{
    LiveOwner<Notebook> notebook;
    std::string before;
    for (int number = 1; number < int(lastPublicStyleOption); ++number) {
        const auto command = CommandOrOption(number);
        const bool isOption = command >= firstPublicStyleOption;
        if (!isTried(command) || (isOption && (unsigned(number) + kind) % std::size(Cells) >= rounds))
            continue;
        if (!notebook) {
            notebook = test::makeNotebook(std::string(Cells[kind]) + R"(, Cell["next", "Text"])");
            before = test::cellsAlone(*notebook);
        }
        std::string_view const argument = Arguments[random() % std::size(Arguments)];
        const unsigned place = unsigned(random() % 6);
        const std::string trace = std::string(CommandName(command)) + ":" + std::string(argument) + " at " +
                                  std::to_string(place) + " in " + std::string(Cells[kind]);
        SCOPED_TRACE(trace);
        if (std::getenv("TRACE"))
            std::fprintf(stderr, "%s\n", trace.c_str());
        selectIn(*notebook, *notebook->cells.first(), place);
        CommandRecord record{command};
        if (!argument.empty())
            record.argument = ParseStringToExpr(argument);
        DoNotebookCommand(*notebook, record);
        while (notebook->changes().undo())
            ;
        const std::string after = test::cellsAlone(*notebook);
        EXPECT_EQ(test::takeFailedAssertions(), "");
        EXPECT_EQ(after, before);
        if (after != before)
            notebook = nullptr;
    }
}

}

TEST(EveryCommand, IsTakenBackOnEachKindOfCell)
{
    NoDialogMode = true;
    test::gatherFailedAssertions();
    std::mt19937 random(test::numberOr("SEED", 1));
    for (unsigned kind = 0; kind < std::size(Cells); ++kind)
        tryCommands(kind, test::numberOr("ROUNDS", 1), random);
}
