// Every kind of box stands in every other, controls and graphics too, and is shown, edited and written.
#include "Boxes/BoxDataBox.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Boxes/LayoutMoment.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Layout/LongLayout.h"
#include "Export/ExportForms.h"
#include "Files/SaveNotebook.h"
#include "Foundation/ProgramState.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/RandomNotebook.h"
#include "Support/FailedAssertions.h"
#include "Support/Patience.h"

#include <gtest/gtest.h>
#include <QGuiApplication>
#include <QTimer>
#include <QWindow>

namespace {

// @ is another box.
constexpr char const* Holders[] = {
    R"(RowBox[{@, "+", @}])",
    R"(RowBox[{"f", "[", RowBox[{@, ",", @}], "]"}])",
    R"(RowBox[{@, "\n", @}])",
    R"(RowBox[{"\[Integral]", @}])",
    R"({@, @})",
    R"(FractionBox[@, @])",
    R"(SqrtBox[@])",
    R"(RadicalBox[@, @])",
    R"(SuperscriptBox[@, @])",
    R"(SubscriptBox[@, @])",
    R"(SubsuperscriptBox[@, @, @])",
    R"(OverscriptBox[@, @])",
    R"(UnderscriptBox[@, @])",
    R"(UnderoverscriptBox[@, @, @])",
    R"(MultiscriptBox[@, {{@, @}}])",
    R"(GridBox[{{@, @}, {@, @}}])",
    R"(GridBox[{{@, "\[SpanFromLeft]"}, {@, @}}])",
    R"(FrameBox[@])",
    R"(StyleBox[@, FontSize->20])",
    R"(StyleBox[@, "Section"])",
    R"(AdjustmentBox[@, BoxMargins->{{1, 1}, {1, 1}}])",
    R"(RotationBox[@, BoxRotation->0.5])",
    R"(ItemBox[@])",
    R"(TagBox[@, f])",
    R"(TagBox[@, f, Editable->False])",
    R"(InterpretationBox[@, 1])",
    R"(FormBox[@, TraditionalForm])",
    R"(FormBox[@, None])",
    R"(TemplateBox[{@, @}, "f", DisplayFunction->(RowBox[{#1, "~", #2}]&)])",
    R"(ErrorBox[@])",
    R"(ButtonBox[@])",
    R"(PaneBox[@, ImageSize->{100, 50}, Scrollbars->True])",
    R"(PanelBox[@])",
    R"(TooltipBox[@, @])",
    R"(TabViewBox[{1->@, 2->@}, 1])",
    R"(PaneSelectorBox[{1->@, 2->@}, 1])",
    R"(TogglerBox[1, {1->@, 2->@}])",
    R"(SetterBox[1, {1}, @])",
    R"(PopupMenuBox[1, {1->@, 2->@}])",
    R"(LocatorPaneBox[{0, 0}, @])",
    R"(DynamicModuleBox[{x$$=1}, @])",
    R"(DynamicModuleBox[{{}}, @])",
    R"(Cell[BoxData[@]])",
    R"(Cell[TextData[{"a ", Cell[BoxData[@]], " b"}], "Text"])",
    R"(GraphicsBox[InsetBox[@, {0, 0}], ImageSize->100])",
    R"(GraphicsBox[{PointBox[{0, 0}]}, PlotLabel->@, ImageSize->100])",
    R"(Graphics3DBox[{PointBox[{0, 0, 0}], Text3DBox[@, {0, 0, 0}]}, ImageSize->100])",
};
constexpr char const* Leaves[] = {
    R"("x")",
    R"("123")",
    R"("+")",
    R"("")",
    R"(" ")",
    R"("(")",
    R"("a b c")",
    R"("\"a string\"")",
    R"("\[Placeholder]")",
    R"("\[LongDash]")",
    R"("\[Sum]")",
    R"("\:0302")",
    R"("longer+than*others[1]")",
    R"("1.234567890123456789`20")",
    R"(f[1])",
    R"(Cell["words"])",
    R"(HorizontalLineBox[])",
    R"(SliderBox[0.5])",
    R"(Slider2DBox[{0.5, 0.5}])",
    R"(CheckboxBox[True])",
    R"(RadioButtonBox[1, {1}])",
    R"(OpenerBox[True])",
    R"(ProgressIndicatorBox[0.5])",
    R"(ColorSetterBox[RGBColor[1, 0, 0]])",
    R"(AnimatorBox[1, {0, 1}, AnimationRunning->False])",
    R"(InputFieldBox["ab", String])",
    R"(CounterBox["Section"])",
    R"(ValueBox["Date"])",
    R"(OptionValueBox[FontSize])",
    R"(DynamicBox["x"])",
    R"(GraphicsBox[{LineBox[{{0, 0}, {1, 1}}]}, ImageSize->40])",
    R"(Graphics3DBox[SphereBox[{0, 0, 0}], ImageSize->40])",
};
constexpr char const* Steps[] = {"Down",
                                 "Up",
                                 "Left",
                                 "Right*4",
                                 "Shift-Left*3",
                                 "Shift-Down",
                                 "End",
                                 "Return",
                                 "Tab",
                                 "Delete",
                                 "Backspace*5",
                                 "\"ab\"",
                                 "\"+1 \"",
                                 "\"x^2/\"",
                                 "\"(\"",
                                 "\"]\"",
                                 "\"\\\"\"",
                                 "!SelectAll",
                                 "!ExpandSelection",
                                 "!Clear",
                                 "!Cut",
                                 "!Copy",
                                 "!Paste",
                                 "!Paste",
                                 "!Undo",
                                 "!Redo",
                                 "!Fraction",
                                 "!Superscript",
                                 "!Above",
                                 "!Below",
                                 "!Radical",
                                 "!NewRow",
                                 "!NewColumn",
                                 "!Make2D",
                                 "!NudgeUp",
                                 "!RemoveAdjustments",
                                 "!MoveNextPlaceHolder",
                                 "!ReplaceParent",
                                 "!CellParenthesize",
                                 "!CellUnbracket",
                                 "!FirstChildOfSelection",
                                 "!ToggleCellFormat",
                                 "!CellSplit",
                                 "!CellMerge",
                                 "!FontWeight:\"Bold\"",
                                 "!DeletePreviousExpression",
                                 "!CopySpecial:InputText",
                                 "!SelectionConvert:StandardForm",
                                 "!SelectionDuplicateCell"};

template <class Fill>
std::string filled(char const* holder, Fill const& fill)
{
    std::string text;
    for (; *holder; ++holder)
        text += *holder == '@' ? fill() : std::string(1, *holder);
    return text;
}

class RandomBoxes
{
public:
    explicit RandomBoxes(unsigned seed) : random(seed) {}

    std::string boxes(int depth = 0)
    {
        if (depth > 3 || below(5) < 2)
            return one(Leaves);
        return filled(one(Holders), [&] { return boxes(depth + 1); });
    }
    std::string step()
    {
        const auto place = [this] {
            return std::to_string(60 + below(400)) + "," + std::to_string(5 + below(60));
        };
        if (below(4) > 0)
            return one(Steps);
        return "@" + std::to_string(1 + below(2)) + ":" + place() + (below(2) ? "-" + place() : "");
    }
    std::size_t below(std::size_t limit) { return random() % limit; }

private:
    template <std::size_t count>
    char const* one(char const* const (&list)[count])
    {
        return list[below(count)];
    }

    std::mt19937 random;
};

class Boxes : public testing::Test
{
protected:
    Boxes()
    {
        NoDialogMode = true;
        test::gatherFailedAssertions();
        // Menus that a click has opened.
        QObject::connect(&closer, &QTimer::timeout, [] {
            for (QWindow* const window : QGuiApplication::topLevelWindows())
                if (window->type() == Qt::Popup)
                    window->close();
        });
        closer.start(20);
    }
    ~Boxes() override
    {
        SetAssertionReporter(nullptr);
        NoDialogMode = false;
    }

    QTimer closer;
};

}

TEST_F(Boxes, StandInEveryOther)
{
    for (char const* const outer : Holders) {
        std::string cells;
        const auto add = [&](char const* inner) {
            const std::string content = filled(inner, [] { return std::string("\"x\""); });
            cells += "Cell[BoxData[" + filled(outer, [&] { return content; }) + "], \"Output\"],\n";
        };
        std::ranges::for_each(Holders, add);
        std::ranges::for_each(Leaves, add);
        const LiveOwner<Notebook> notebook = test::makeNotebook(cells + "Cell[\"end\"]");
        for (Cell& cell : notebook->cells)
            LayoutCell(cell);
        EXPECT_EQ(notebook->cells.size(), int(std::size(Holders) + std::size(Leaves)) + 1);
        EXPECT_EQ(test::takeFailedAssertions(), "") << outer;
    }
}

// Whoever writes a part twice takes twice as long for each level.
TEST_F(Boxes, AreWrittenAtOnceHoweverDeep)
{
    constexpr int levels = 20;
    constexpr double longestTime = 5;
    for (char const* const holder : Holders)
        for (int place = 0; place < std::ranges::count(std::string_view(holder), '@'); ++place) {
            std::string deep = "\"x\"";
            for (int level = 0; level < levels; ++level) {
                int at = 0;
                deep = filled(holder, [&] { return at++ == place ? deep : std::string("\"y\""); });
            }
            const LiveOwner<Notebook> notebook =
                test::makeNotebook("Cell[BoxData[" + deep + "], \"Output\"]");
            Clipboard copied;
            SelectAllCells(*notebook);
            ASSERT_TRUE(CopySelection(*notebook, copied));
            for (const ClipboardFormat format : CopiedForms())
                ASSERT_LT(test::secondsOfWork([&] { (void)RenderForm(copied, format); }), longestTime)
                    << holder << ", " << int(format);
        }
}

TEST_F(Boxes, BecomeTheSameInManyMoments)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 6);
    int moments = 0;
    for (unsigned seed = start; seed < end; ++seed) {
        RandomBoxes random(seed);
        std::string row = random.boxes();
        for (int i = 0; i < 150; ++i)
            row += (random.below(3) ? "," : ",\"\\n\",") + random.boxes();
        const std::string text = "Cell[BoxData[RowBox[{\"{\",RowBox[{" + row + "}],\"}\"}]],\"" +
                                 (seed % 2 ? "Input" : "Output") + "\"]";
        const auto laidOut = [&](bool isInMoments) {
            const LiveOwner<Notebook> notebook = test::makeNotebook(text);
            Cell& cell = *notebook->cells.first();
            for (bool isValid = !isInMoments; !isValid; ++moments) {
                LayoutMoment moment{LayoutMoment::Clock::duration()};
                isValid = LayoutCellWithin(moment, cell);
            }
            LayoutCell(cell);
            return std::to_string(cell.measures.height) + '\n' +
                   DumpBoxTree(*CellScope(cell).shown().boxTree());
        };
        ASSERT_EQ(laidOut(true), laidOut(false)) << "SEED=" << seed << '\n' << text;
        ASSERT_EQ(test::takeFailedAssertions(), "") << text;
    }
    EXPECT_GT(moments, int(5 * (end - start)));
}

TEST_F(Boxes, AreEditedWhateverTheyHold)
{
    const unsigned start = test::numberOr("SEED", 1), end = start + test::numberOr("ROUNDS", 60);
    for (unsigned seed = start; seed < end; ++seed) {
        RandomBoxes random(seed);
        std::string trace = "SEED=" + std::to_string(seed) + "\nCell[BoxData[" + random.boxes() +
                            "], \"Input\"],\nCell[BoxData[" + random.boxes() + "], \"Output\"]";
        const LiveOwner<Notebook> notebook = test::makeNotebook(trace.substr(trace.find('\n')));
        const auto window = CountedRef<NotebookWindow>::make(*notebook);
        window->setVisible(true);
        for (std::size_t left = 3 + random.below(12); left > 0; --left) {
            window->view().update();
            const std::string step = random.step();
            trace += "\n" + step;
            if (std::getenv("TRACE"))
                std::fprintf(stderr, "%s\n", trace.c_str());
            test::runNotebookSteps(*notebook, step);
            ASSERT_EQ(test::takeFailedAssertions(), "") << trace;
        }
        window->view().update();
        test::makeNotebook(WriteNotebookText(*notebook));
        ASSERT_EQ(test::takeFailedAssertions(), "") << trace;
    }
}
