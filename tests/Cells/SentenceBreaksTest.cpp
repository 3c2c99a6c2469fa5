// Formulas within sentences that two lines share.
#include "Cells/Styled/SentenceBreaks.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxWalks.h"
#include "Cells/CellOperations.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/BackEnds/DumpGraphics.h"
#include "Notebook/View/CellDrawing.h"
#include "Support/NotebookScript.h"
#include "Text/StyledText.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

namespace {

constexpr std::string_view formulas[] = {
    R"--(RowBox[{RowBox[{"f", "(", RowBox[{"x", "+", "1"}], ")"}], "=", RowBox[{"3", "-", "x"}]}])--",
    R"--(RowBox[{SuperscriptBox["a", "2"], "+", SuperscriptBox["b", "2"], "=", SuperscriptBox["c", "2"]}])--",
    R"--(RowBox[{RowBox[{"|", RowBox[{"a", "+", "b"}], "|"}], "≤", RowBox[{RowBox[{"|", "a", "|"}], "+", RowBox[{"|", "b", "|"}]}]}])--",
    R"--(RowBox[{FractionBox[RowBox[{"x", "+", "y"}], "2"], "<", RowBox[{"-", "1"}], "<", "0"}])--",
    R"--(StyleBox[RowBox[{"p", "∈", "A"}], FontColor->Red])--", R"--("n")--",
    // Wider than some of the pages.
    R"--(RowBox[{RowBox[{"f", "(", "x", ")"}], "=", RowBox[{SuperscriptBox["x", "3"], "-", RowBox[{"6", SuperscriptBox["x", "2"]}], "+", RowBox[{"11", "x"}], "-", "6"}], "=", "0"}])--"};

std::string textOf(Cell& cell)
{
    WritingOptions options;
    options.copiesStored = false;
    return WriteCellText(cell, options);
}

std::string inlineCell(std::string_view boxes)
{
    return "Cell[BoxData[FormBox[" + std::string(boxes) + ", TraditionalForm]]]";
}

// The beginning of a cell, with room for its last options.
std::string randomParagraph(std::mt19937& random)
{
    static constexpr std::string_view words[] = {"of", "continuous", "a", "maximum", "since", "and", "is"};
    std::string text = "Cell[TextData[{\"";
    for (int i = 0; i < 60; ++i) {
        text += std::string(words[random() % std::size(words)]) + ' ';
        if (random() % 4 == 0)
            text += "\", " + inlineCell(formulas[random() % std::size(formulas)]) +
                    (random() % 2 ? ", \", " : ", \" ");
    }
    return text + "end\"}], \"Text\", TextJustification->1, Hyphenation->False, PageWidth->";
}

std::string widthOf(std::mt19937& random)
{
    return std::to_string(150 + random() % 300) + ']';
}

// The letters that a cell draws.
struct DrawnText
{
    explicit DrawnText(Cell& cell)
    {
        LayoutCell(cell);
        DumpGraphics graphics;
        DrawCellOnPaper(graphics, cell, {}, LargeRect);
        std::istringstream lines(graphics.takeText());
        for (std::string line; std::getline(lines, line);) {
            double x = 0, y = 0;
            if (std::sscanf(line.c_str(), "text %lf,%lf", &x, &y) != 2)
                continue;
            calls += line + '\n';
            rightmost = std::max(rightmost, x);
            const std::size_t start = line.find('"') + 1;
            for (const char c : line.substr(start, line.rfind('"') - start))
                if (c != ' ')
                    characters += c;
        }
    }
    std::string calls, characters;
    double rightmost = 0;
};

// For each place in each formula, where a click on its caret comes to.
std::string clickedPlaces(Notebook& notebook)
{
    std::string places;
    Cell& cell = *notebook.cells.first();
    LayoutCell(cell);
    const std::vector<Cell*> formulas = CellScope(cell).shown().inlineCells();
    for (Cell* const formula : formulas)
        for (int place = 0; place <= CellScope(*formula).shown().length(); ++place) {
            SelectContent(notebook, *formula, place, place);
            LayoutCell(cell);
            const Rect caret = RectInOutermostCell(
                *formula, CellScope(*formula).shown().selectionRect(*notebook.selection.content));
            PressInContent(notebook, cell, {caret.left + 1, (caret.top + caret.bottom) / 2}, 1, false);
            const auto clicked = std::ranges::find(formulas, notebook.selection.anchorCell);
            places += ToUTF8(TextOfCell(*formula)) + " at " + std::to_string(place) + ": " +
                      std::to_string(clicked - formulas.begin()) + " at " +
                      std::to_string(notebook.selection.content->range().start) + '\n';
        }
    return places;
}

}

TEST(SentenceBreaks, StandBehindRelationsAndSigns)
{
    const std::pair<std::string_view, char const*> cases[] = {
        {formulas[0], "f(x+1)=|3-:x"},
        {formulas[1], "a2+:b2=|c2"},
        {formulas[2], "|a+b|\u2264||a|+:|b|"},
        {formulas[3], "x+y2<|-1<|0"},
        {formulas[4], "p\u2208|A"},
        {formulas[5], "n"},
        {R"(RowBox[{"x", " ", "=", " ", "y"}])", "x = |y"},
        {R"(RowBox[{"g", ":", RowBox[{"A", "→", "B"}]}])", "g:A\u2192|B"},
    };
    for (auto const& [boxes, expected] : cases) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[TextData[{" + inlineCell(boxes) + "}], \"Text\"]");
        LayoutCell(*notebook->cells.first());
        const CellScope scope(*notebook->cells.first());
        Cell& formula = *scope.shown().inlineCells().front();
        BoxDataBox const& tree = *formula.content->boxTree();
        std::u16string characters = FlattenTree(&tree);
        std::vector<ObjectBreak> const breaks = FindSentenceBreaks(tree);
        for (auto each = breaks.rbegin(); each != breaks.rend(); ++each)
            characters.insert(std::size_t(each->place), each->isWelcome ? u"|" : u":");
        std::erase_if(characters, [](Unicode c) { return c >= 0xE000; });
        EXPECT_EQ(ToUTF8(characters), expected);
    }
}

TEST(SentenceBreaks, KeepAllOfTheTextOnThePage)
{
    int divided = 0;
    for (unsigned seed = 0; seed < 8; ++seed) {
        std::mt19937 random(seed);
        const std::string paragraph = randomParagraph(random);
        const LiveOwner<Notebook> notebook = test::makeNotebook(paragraph + widthOf(random)),
                                  wide = test::makeNotebook(paragraph + "Infinity]");
        Cell& cell = *notebook->cells.first();
        const std::string written = textOf(cell);
        const DrawnText drawn(cell);
        EXPECT_EQ(drawn.characters, DrawnText(*wide->cells.first()).characters) << paragraph;
        EXPECT_LE(drawn.rightmost, double(cell.frame.content.right) / FixCoordsPerPoint) << paragraph;
        for (TextLine const& line : CellScope(cell).shown().styledText()->lines()) {
            EXPECT_LE(line.width, line.available) << paragraph;
            divided += line.endsInObject();
        }
        EXPECT_EQ(clickedPlaces(*notebook), clickedPlaces(*wide)) << paragraph;
        EXPECT_EQ(textOf(cell), written);
    }
    EXPECT_GT(divided, 10);
}

TEST(SentenceBreaks, TakeClicksBesideTheirLines)
{
    std::mt19937 random(1);
    const LiveOwner<Notebook> notebook = test::makeNotebook(randomParagraph(random) + widthOf(random));
    Cell& cell = *notebook->cells.first();
    LayoutCell(cell);
    StyledText const& text = *CellScope(cell).shown().styledText();
    const Rect content = cell.frame.content;
    int divided = 0;
    for (std::size_t i = 0; i < text.lines().size(); ++i) {
        const TextLine line = text.lines()[i];
        if (!line.endsInObject())
            continue;
        ++divided;
        const FixCoord next = text.lines()[i + 1].baseline();
        for (const Point beside : {Point{content.right + FixCoordsPerPoint, content.top + line.baseline()},
                                   Point{content.left - FixCoordsPerPoint, content.top + next}}) {
            PressInContent(*notebook, cell, beside, 1, false);
            ASSERT_TRUE(notebook->selection.anchorCell->isInline()) << i;
            EXPECT_EQ(notebook->selection.content->range().start, line.objectBreak.place) << i;
        }
    }
    EXPECT_GT(divided, 0);
}

TEST(SentenceBreaks, AreThoseOfACellJustReadAfterEveryStep)
{
    constexpr char const* steps[] = {"Right",  "Right*5", "Left*3",    "Down",   "Up",         "\"a \"",
                                     "\"x\"",  "\"=y\"",  "Backspace", "Delete", "!Undo",      "\"word \"",
                                     "End",    "Home",    "!Redo",     "\" \"",  "Shift-Down", "Right*20",
                                     "Ctrl-E", "!Copy",   "!Paste"};
    for (unsigned seed = 0; seed < 12; ++seed) {
        std::mt19937 random(seed);
        const LiveOwner<Notebook> notebook = test::makeNotebook(randomParagraph(random) + widthOf(random));
        test::runNotebookSteps(*notebook, "Right");
        std::string done;
        for (int step = 0; step < 25; ++step) {
            char const* const next = steps[random() % std::size(steps)];
            done += std::string(" ") + next;
            LayoutCell(*notebook->cells.first());
            test::runNotebookSteps(*notebook, next);
            if (!notebook->cells.first())
                break;
            const LiveOwner<Notebook> again = LiveOwner<Notebook>::make();
            ReadNotebookText(*again, CountedRef<StoredText>::make(WriteNotebookText(*notebook)),
                             ContentOrigin::ofUser());
            ASSERT_EQ(DrawnText(*notebook->cells.first()).calls, DrawnText(*again->cells.first()).calls)
                << seed << done;
        }
    }
}
