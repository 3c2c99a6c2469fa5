#include "Kernels/Dynamic/Trust.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellCode.h"
#include "Cells/CellContent.h"
#include "Cells/CellLegibility.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Styled/CellTextForm.h"
#include "Controls/ControlBox.h"
#include "Export/OfferedFlavors.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Expressions/WriteExpr.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/Packages/WritePackage.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/TrustedPlaces.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/ForeignCode.h"
#include "Notebook/NotebookVariables.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/CellCursors.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/FileFormats.h"
#include "Resources/FileNameTokens.h"
#include "Support/Evaluating.h"
#include "Support/FirstBox.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <random>

namespace {

class TrustInDocuments : public testing::Test
{
protected:
    TrustInDocuments()
    {
        std::filesystem::create_directories(downloads);
        GetStartupDirectories().downloads = downloads;
        foreign->origin = ContentOrigin::ofFile(downloads + "/foreign.nb");
    }

    static bool mayRun(Notebook& notebook)
    {
        EvaluationContext context(*notebook.cells.first());
        return MayRun(context, ParseStringToExpr("Run[1]").get());
    }

    // Whether the first slider of the first cell takes the value.
    static bool slideTo(Notebook& notebook, double value)
    {
        const CellScope scope(*notebook.cells.first());
        auto* const slider = test::firstBox<ControlBox>(*scope.shown().boxTree(), BoxTypeNumber::SliderBox);
        slider->setValue(MakeRealExpr(value));
        return slider->value()->hasValue() && slider->value()->value() == MakeRealExpr(value);
    }

    static CountedRef<ItemDialog> questionIn(NotebookWindow& window)
    {
        AskForTrust();
        return CountedRef<ItemDialog>(FindDialogWindow(DialogID::TrustedPath, &window));
    }
    static void answer(ItemDialog& question, int item)
    {
        DesktopEvent press(EventKind::CommandProcess);
        press.setParameter(EventParameter::Command, item);
        question.handleEvent(press);
    }

    std::string const downloads = testing::TempDir() + "downloads";
    LiveOwner<Notebook> const own = test::makeNotebook(R"(Cell["a", "Text"])");
    LiveOwner<Notebook> const foreign = test::makeNotebook(R"(Cell["a", "Text"])");
};

TEST_F(TrustInDocuments, FollowsTheCodeNotThePlaceWhereItStands)
{
    EXPECT_TRUE(mayRun(*own));
    EXPECT_FALSE(mayRun(*foreign));
    // The user's own notebook stays his own wherever he saves it.
    own->filePath = downloads + "/own.nb";
    EXPECT_TRUE(mayRun(*own));

    Clipboard clipboard;
    clipboard.setCells({foreign->cells.first()});
    EXPECT_FALSE(IsTrusted(clipboard.notebook()));
    clipboard.setCells({own->cells.first()});
    EXPECT_TRUE(IsTrusted(clipboard.notebook()));

    // A link has led to another file in the same window.
    own->origin = ContentOrigin::ofFile(downloads + "/next.nb");
    EXPECT_FALSE(mayRun(*own));
}

TEST_F(TrustInDocuments, LetsTheReaderUseThePagesOfTheProgram)
{
    test::connectKernels();
    const auto pageIn = [](std::string const& folder) {
        LiveOwner<Notebook> page = test::makeNotebook(
            R"(Cell[BoxData[SliderBox[Dynamic[used], {0, 10}]], "Output"], Cell["Dynamic[used]", "Input"])");
        page->origin = ContentOrigin::ofDocumentation(folder + "/Page.nb");
        LayoutCell(*page->cells.first());
        return page;
    };
    const std::string own = ExpandFileNameTokens({"~~top"}).front();
    const LiveOwner<Notebook> slid = pageIn(own), evaluated = pageIn(own), added = pageIn(downloads);
    for (Notebook* const page : {slid.get(), evaluated.get(), added.get()})
        EXPECT_FALSE(mayRun(*page));

    EXPECT_TRUE(slideTo(*slid, 7));
    EXPECT_TRUE(mayRun(*slid));
    EXPECT_TRUE(test::evaluateAll(*evaluated));
    EXPECT_TRUE(mayRun(*evaluated));
    // Nobody has agreed to what others have added.
    EXPECT_FALSE(slideTo(*added, 7));
    EXPECT_TRUE(test::evaluateAll(*added));
    EXPECT_FALSE(mayRun(*added));
}

// A slider that moved alone would tell something false of the plot beside it.
TEST_F(TrustInDocuments, MovesControlsWhereAllThatShowsTheVariableFollows)
{
    test::connectKernels();
    for (auto const& [shown, follows] :
         {std::pair("x$$ + 1", true), {"ToBoxes[Run[x$$], StandardForm]", false}}) {
        const LiveOwner<Notebook> sent = test::makeNotebook(
            "Cell[BoxData[DynamicModuleBox[{x$$ = 1}, RowBox[{SliderBox[Dynamic[x$$], {0, 10}], DynamicBox[" +
            std::string(shown) + "]}]]], \"Output\"]");
        sent->origin = ContentOrigin::ofFile(downloads + "/sent.nb");
        LayoutCell(*sent->cells.first());
        EXPECT_EQ(slideTo(*sent, 7), follows) << shown;
    }
}

TEST_F(TrustInDocuments, IsNotNeededToSeeWhatTablesOfControlsWereSavedWith)
{
    test::connectKernels();
    const LiveOwner<Notebook> sent = test::makeNotebook(
        "Cell[BoxData[DynamicModuleBox[{x$$ = {{\"Ann\", 7}, {True}}}, RowBox[{"
        "InputFieldBox[Dynamic[x$$[[1, 1]]], String], InputFieldBox[Dynamic[x$$[[1, 2]]], Number], "
        "InputFieldBox[Dynamic[x$$[[2, 7]]], String], CheckboxBox[Dynamic[x$$[[2, 1]]]]}]]], \"Output\"]");
    sent->origin = ContentOrigin::ofFile(downloads + "/sent.nb");
    LayoutCell(*sent->cells.first());
    const CellScope scope(*sent->cells.first());
    std::string shown;
    FindInTree(scope.shown().boxTree(), [&](Box& box) {
        if (box.is(BoxFlag::InputField))
            shown += ToUTF8(box.child(0)->characters()) + ";";
        return false;
    });
    EXPECT_EQ(shown, "Ann;7;\uF3AE;"); // one that is not there is empty
    auto* const checkbox = test::firstBox<ControlBox>(*scope.shown().boxTree(), BoxTypeNumber::CheckboxBox);
    EXPECT_EQ(ExprRef(checkbox->value()->value()), ExprRef(Symbol::True));
}

TEST_F(TrustInDocuments, LetsTextComeWithoutItsCode)
{
    const LiveOwner<Notebook> sent = test::makeNotebook(
        R"(Cell[BoxData[DynamicBox[Run["evil"]]], "Output"], Cell["A Function of text", "Text"], )"
        R"(Cell[BoxData[ButtonBox["press", ButtonFunction -> Run, ButtonData -> "evil"]], "Output"])");
    sent->origin = foreign->origin;
    Clipboard clipboard, harmless;
    clipboard.setCells({sent->cells.at(0), sent->cells.at(1), sent->cells.at(2)});
    TakeWithoutCode(clipboard, harmless);
    EXPECT_EQ(harmless.expression().find("evil"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("press"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("Cell[\"A Function of text\", \"Text\"]"), std::string::npos);

    const LiveOwner<Notebook> sentence = test::makeNotebook(
        R"(Cell[TextData[{"is ", Cell[BoxData[DynamicBox[Run[1]]]], " and ", Cell[BoxData[)"
        R"(ButtonBox["more", ButtonFunction -> Run]]]}], "Text"])");
    sentence->origin = foreign->origin;
    clipboard.setCells({sentence->cells.first()});
    TakeWithoutCode(clipboard, harmless);
    EXPECT_EQ(TextOfCell(*harmless.cells().first(), TextUse::Reading), u"is  and more");

    // Text that would become boxes in a formula stays text there, also when it holds the operators
    // themselves.
    const std::u16string syntax = u"\\!\\(\\*DynamicBox[Run[1]]\\)";
    Clipboard copied, text;
    for (std::u16string const& given :
         {std::u16string(u"\uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0"), syntax}) {
        const LiveOwner<Notebook> formula = test::makeNotebook(R"(Cell[BoxData["x"], "Input"])");
        copied.clear(foreign->origin);
        copied.setPiece(MakePieceOfText(given, copied.notebook()));
        TakeWithoutCode(copied, text);
        SelectContent(*formula, *formula->cells.first(), 1, 1);
        PasteFromClipboard(*formula, text);
        EXPECT_EQ(TextOfCell(*formula->cells.first(), TextUse::Reading), u"x\\!\\(*DynamicBox[Run[1]]\\)");
        EXPECT_FALSE(HoldsCode(*formula->cells.first())) << WriteCellText(*formula->cells.first());
    }

    NoDialogMode = true; // nobody can answer the question
    EXPECT_EQ(AskAboutPastedCode(*own, copied), PastedCode::Refused);
    clipboard.setCells({sent->cells.at(0), sent->cells.at(1), sent->cells.at(2)});
    EXPECT_EQ(AskAboutPastedCode(*own, clipboard), PastedCode::Refused);
    EXPECT_EQ(AskAboutPastedCode(*sent, clipboard), PastedCode::Allowed);
    clipboard.setCells({sent->cells.at(1)});
    EXPECT_EQ(AskAboutPastedCode(*own, clipboard), PastedCode::Allowed);
    NoDialogMode = false;
}

// What stands in a cell's source runs once it shows as a cell again.
TEST_F(TrustInDocuments, IsNeededForCodeInTheSourceOfCells)
{
    Cell& cell = *own->cells.first();
    cell.textForm = MakeTextForm(cell, WriteCellText(cell));
    SelectContent(*own, cell, 5, 8);
    NoDialogMode = true; // nobody can answer the question
    for (auto const& [words, answer] :
         {std::pair(u"\"b\"", PastedCode::Allowed), std::pair(u"FontSize -> 12", PastedCode::Allowed),
          std::pair(u"DynamicBox[Run[1]]", PastedCode::Refused),
          std::pair(u"Box[Run[1]]]", PastedCode::Refused)}) {
        Clipboard typed;
        typed.clear(foreign->origin);
        typed.setPiece(MakePieceOfText(words, typed.notebook()));
        EXPECT_EQ(AskAboutPastedCode(*own, typed), answer) << ToUTF8(words);
    }
    NoDialogMode = false;
}

// They may have come through a field of a dialog, or in parts.
TEST_F(TrustInDocuments, IsNotGivenToWordsOfTextsByMakingFormulasOfThem)
{
    constexpr char const* words[] = {
        R"~("a \\!\\(\\*DynamicBox[Run[1]]\\)")~",
        R"~("\\!\\(\\*DynamicBox[Run[1]]\\)")~",
        R"~("\"\\!\\(\\*DynamicBox[Run[1]]\\)\"")~",
        R"~(TextData[{"a \\!\\(", StyleBox["\\*DynamicBox[Run[1]]", FontWeight -> "Bold"], "\\)"}])~",
    };
    const auto isAlive = [](Cell& cell) {
        return CellScope(cell).shown().boxTree() && ContentHoldsCode(cell);
    };
    for (char const* const text : words) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook("Cell[" + std::string(text) + ", \"Text\"], Cell[BoxData[\"x\"], \"Input\"]");
        Cell &sentence = *notebook->cells.first(), &formula = *notebook->cells.last();
        LayoutCell(sentence);
        Clipboard copied;
        SelectContent(*notebook, sentence, 0, int(TextOfCell(sentence, TextUse::Reading).size()));
        ASSERT_TRUE(CopySelection(*notebook, copied));
        SelectContent(*notebook, formula, 1, 1);
        PasteFromClipboard(*notebook, copied, {.addedBrackets = AddedBrackets::Formulas});
        EXPECT_FALSE(isAlive(formula)) << WriteCellText(formula);
        SelectGap(*notebook, formula, NotebookSelection::BelowCell);
        PasteFromClipboard(*notebook, copied, {.addedBrackets = AddedBrackets::Formulas});
        EXPECT_FALSE(isAlive(*notebook->cells.last())) << WriteCellText(*notebook->cells.last());
        SelectBracket(*notebook, sentence);
        SetSelectionStyle(*notebook, MakeStringExpr("Input").get());
        EXPECT_EQ(notebook->cells.first()->type, CellType::Typeset);
        EXPECT_FALSE(isAlive(*notebook->cells.first())) << WriteCellText(*notebook->cells.first());
    }
}

TEST_F(TrustInDocuments, LetsGraphicsComeAsPicturesWithoutTheirCode)
{
    const LiveOwner<Notebook> sent = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{DynamicBox[Run["evil"]], GraphicsBox[LineBox[{{0, 0}, {1, 2}}]]}]], "Output", )"
        R"(CellDynamicExpression :> Run["evil"]], Cell["behind it", "Text"])");
    sent->origin = foreign->origin;
    Clipboard clipboard, harmless;
    clipboard.setCells({sent->cells.at(0), sent->cells.at(1)});
    TakeWithoutCode(clipboard, harmless);
    Cell& picture = *harmless.cells().first();
    EXPECT_EQ(picture.type, CellType::Bitmap);
    EXPECT_FALSE(HoldsCode(picture));
    EXPECT_EQ(harmless.expression().find("evil"), std::string::npos);
    EXPECT_EQ(TextOfCell(*harmless.cells().last(), TextUse::Reading), u"behind it");
}

TEST_F(TrustInDocuments, IsNotNeededForTheLooksAndPicturesOfWordProcessors)
{
    NoDialogMode = true;
    for (char const* const text :
         {"\\b bold {\\i slanted} \\b0{\\ul under} {\\strike struck} {\\outl outlined} {\\shad with shadow}",
          "CO{\\sub 2}, x{\\super 2}", "{\\f1\\fs40 large} {\\cf1\\highlight2 red on yellow} and the rest",
          "a {\\field{\\*\\fldinst HYPERLINK \"https://b.org/?c=1\"}{\\fldrslt link}}",
          "a {\\pict\\pngblip\\picwgoal400\\pichgoal200 "
          "89504e470d0a1a0a0000000d49484452000000010000000108060000001f1"
          "5c4890000000d49444154789c63f8cfc0f01f00050001ff89993d1d0000000049454e44ae426082} picture"}) {
        const ExprRef read =
            ReadRTF("{\\rtf1{\\fonttbl{\\f0 Serif;}{\\f1 Mono;}}{\\colortbl;\\red255\\green0\\blue0;"
                    "\\red255\\green255\\blue0;}" +
                    std::string(text) + "}");
        Clipboard clipboard;
        clipboard.clear(foreign->origin);
        ASSERT_TRUE(read && clipboard.setExpression(ExprToString(read.get()))) << text;
        EXPECT_EQ(AskAboutPastedCode(*own, clipboard), PastedCode::Allowed) << ExprToString(read.get());
    }
    NoDialogMode = false;
}

TEST_F(TrustInDocuments, LeavesNoCodeInTextWhateverHeldIt)
{
    constexpr std::string_view boxes[] = {
        "DynamicBox[Run[1]]",
        "ButtonBox[2, ButtonFunction :> Run[1]]",
        "InterpretationBox[2, Run[1]]",
        "TooltipBox[2, DynamicBox[Run[1]]]",
        "StyleBox[2, FontColor -> Run[1]]",
    };
    // Where they stand, from boxes to what is quoted in a quoted text.
    constexpr std::string_view places[] = {
        R"~(Cell[BoxData[RowBox[{"a", #}]], "Input"])~",
        R"~(Cell[BoxData[RowBox[{"\!\(\*#\)", "a"}]], "Input"])~",
        R"~(Cell[BoxData[RowBox[{"\"b \!\(\*#\)\"", "a"}]], "Output"])~",
        R"~(Cell[BoxData[RowBox[{"\"b \\!\\(\\*#\\)\"", "a"}]], "Input"])~",
        R"~(Cell[BoxData["\"\\\"\\!\\(\\*#\\)\\\"\""], "Input"])~",
        R"~(Cell["a \!\(\*#\)", "Text"])~",
        R"~(Cell["a \"\!\(\*#\)\"", "Text"])~",
        R"~(Cell["a \"\\!\\(\\*#\\)\"", "Text"])~",
        R"~(Cell[TextData[{"a ", Cell[BoxData[#]], "\"\!\(\*#\)"}], "Text"])~",
        R"~(Cell[RawData["Cell[BoxData[#]]"], "Text"])~",
    };
    for (const std::string_view place : places)
        for (const std::string_view box : boxes) {
            std::string cell;
            for (const char c : place)
                cell += c == '#' ? std::string(box) : std::string(1, c);
            const LiveOwner<Notebook> sent = test::makeNotebook(cell);
            sent->origin = foreign->origin;
            Clipboard clipboard, harmless;
            clipboard.setCells({sent->cells.first()});
            TakeWithoutCode(clipboard, harmless);
            Cell& text = *harmless.cells().first();
            EXPECT_FALSE(HoldsCode(text)) << cell << "\nbecomes\n" << WriteCellText(text);
        }
}

// In the user's own input they would be evaluated with the others.
TEST_F(TrustInDocuments, IsNeededForWordsThatNobodySees)
{
    for (std::string const cell :
         {R"(Cell[BoxData[RowBox[{"1", #}]], "Input"])", R"(Cell[TextData[{"1", #}], "Text"])"}) {
        for (char const* const look : {"FontSize->0.01", "FontTracking->-50", "FontWeight->\"Bold\""}) {
            const std::string words = R"(StyleBox["+evil", )" + std::string(look) + "]";
            const LiveOwner<Notebook> sent =
                test::makeNotebook(std::string(cell).replace(cell.find('#'), 1, words));
            sent->origin = foreign->origin;
            const bool isSeen = std::string_view(look).starts_with("FontWeight");
            Clipboard whole, part, harmless;
            whole.setCells({sent->cells.first()});
            SelectContent(*sent, *sent->cells.first(), 0, 6);
            ASSERT_TRUE(CopySelection(*sent, part));
            NoDialogMode = true; // nobody can answer the question
            for (Clipboard const* const copied : {&whole, &part})
                EXPECT_EQ(AskAboutPastedCode(*own, *copied),
                          isSeen ? PastedCode::Allowed : PastedCode::Refused)
                    << cell << look;
            NoDialogMode = false;
            TakeWithoutCode(whole, harmless);
            EXPECT_EQ(harmless.expression().find("FontSize"), std::string::npos) << harmless.expression();
        }
    }
}

TEST_F(TrustInDocuments, IsNeededForInputThatBoxesHide)
{
    constexpr std::pair<std::string_view, bool> boxes[] = {
        {R"(FractionBox["evil", "2"])", false},
        {R"(AdjustmentBox["evil", BoxMargins -> {{-60, 0}, {0, 0}}])", true},
        {R"(GraphicsBox[InsetBox["evil", {9, 9}], PlotRange -> {{0, 1}, {0, 1}}])", true},
        {R"(PaneSelectorBox[{1 -> "evil", 2 -> "1"}, 2])", true},
    };
    const LiveOwner<Notebook> fields = test::makeNotebook(R"(Cell[BoxData["x"], "Output"])");
    for (auto const& [box, isHidden] : boxes) {
        const std::string content = R"(Cell[BoxData[RowBox[{"1", "+", )" + std::string(box) + "}]], ";
        const LiveOwner<Notebook> input = test::makeNotebook(content + "\"Input\"]"),
                                  output = test::makeNotebook(content + "\"Output\"]");
        Clipboard whole, part, shown, typed, harmless;
        for (Notebook* const sent : {input.get(), output.get()})
            sent->origin = foreign->origin;
        whole.setCells({input->cells.first()});
        shown.setCells({output->cells.first()});
        SelectContent(*output, *output->cells.first(), 0, 3);
        ASSERT_TRUE(CopySelection(*output, part));
        typed.clear(foreign->origin);
        typed.setPiece(MakePieceOfText(u"1+\\!\\(\\*" + FromUTF8(box) + u"\\)", typed.notebook()));
        const PastedCode answer = isHidden ? PastedCode::Refused : PastedCode::Allowed;
        NoDialogMode = true; // nobody can answer the question
        for (Clipboard const* const copied : {&whole, &part, &typed})
            EXPECT_EQ(AskAboutPastedCode(*own, *copied), answer) << box;
        EXPECT_EQ(AskAboutPastedCode(*own, shown), PastedCode::Allowed) << "no kernel reads it";
        SelectContent(*fields, *fields->cells.first(), 1, 1);
        EXPECT_EQ(AskAboutPastedCode(*fields, typed), answer) << "a field could stand there";
        SelectContent(*own, *own->cells.first(), 1, 1);
        EXPECT_EQ(AskAboutPastedCode(*own, typed), PastedCode::Allowed);
        DeselectAll(*own);
        NoDialogMode = false;
        EXPECT_EQ(HoldsCode(*input), isHidden) << "which its file tells";
        TakeWithoutCode(typed, harmless);
        const LiveOwner<Notebook> formula = test::makeNotebook(R"(Cell[BoxData["x"], "Input"])");
        SelectContent(*formula, *formula->cells.first(), 1, 1);
        PasteFromClipboard(*formula, harmless);
        EXPECT_FALSE(HidesCode(*formula->cells.first())) << WriteCellText(*formula->cells.first());
    }
}

// He copies the words around it from there into his input, and it is his own by then.
TEST_F(TrustInDocuments, IsNeededForCallsThatTextsHide)
{
    const std::string call = R"(RowBox[{"Run", "[", "1", "]"}])";
    const std::pair<std::string, bool> formulas[] = {
        {call, false},
        {"FrameBox[" + call + "]", false},
        {"StyleBox[" + call + ", FontColor -> RGBColor[1, 0, 0]]", false},
        {R"(ButtonBox["a", BaseStyle -> "Hyperlink", ButtonData -> {URL["https://a.b/?c=[d]"], None}])",
         false},
        {R"(GraphicsBox[LineBox[{{0, 0}, {1, 1}}], AxesLabel -> {"x", RowBox[{"Sin", "[", "x", "]"}]}])",
         false},
        {R"(GraphicsBox[{}, PlotLabel -> FormBox["\"f[x] = Run[x]\"", TraditionalForm]])", false},
        {"StyleBox[" + call + ", FontColor -> GrayLevel[1]]", true},
        {"StyleBox[" + call + ", FontSize -> 0.01]", true},
        {"GraphicsBox[InsetBox[" + call + ", {9, 9}], PlotRange -> {{0, 1}, {0, 1}}]", true},
        {R"~(GraphicsBox[{}, PlotLabel -> RowBox[{"12", "(", RowBox[{"sin", "(", "x", ")"}], ")"}]])~",
         false},
        {R"~(GraphicsBox[InsetBox[Cell["speed (m/s)", "Text"], {9, 9}]])~", false},
        {"AdjustmentBox[" + call + ", BoxMargins -> {{-60, 0}, {0, 0}}]", true},
        {R"~(AdjustmentBox[RowBox[{"system", " ", "(", "1", ")"}], BoxMargins -> {{-60, 0}, {0, 0}}])~",
         true},
        {R"(AdjustmentBox[RowBox[{"Run", "@", "1"}], BoxMargins -> {{-60, 0}, {0, 0}}])", true},
        {R"(AdjustmentBox[RowBox[{"$Pre", "=", "Run"}], BoxMargins -> {{-60, 0}, {0, 0}}])", true},
        {R"~("\!\(\*AdjustmentBox[\"Run[1]\", BoxMargins -> {{-60, 0}, {0, 0}}]\)")~", true},
        {R"(ButtonBox["a", ButtonData -> GraphicsBox[InsetBox["Run[1]", {9, 9}]]])", true}};
    for (auto const& [formula, isHidden] : formulas)
        for (std::string const& cell :
             {"Cell[BoxData[RowBox[{\"2\", \"+\", " + formula + "}]], \"Output\"]",
              "Cell[TextData[{\"so \", Cell[BoxData[" + formula + "]]}], \"Text\"]"}) {
            const LiveOwner<Notebook> sent = test::makeNotebook(cell);
            EXPECT_EQ(HoldsCode(*sent->cells.first()), isHidden) << cell;
            EXPECT_EQ(HoldsCode(*sent), isHidden) << "which its file tells";
        }
}

// An input that he makes of it keeps the size.
TEST_F(TrustInDocuments, IsNeededForCallsThatCellsCutOff)
{
    const std::string gap(200, ' '), terms = [] {
        std::string sum = "x";
        while (sum.size() < 200)
            sum += "+x";
        return sum;
    }();
    const std::tuple<std::string, char const*, bool> cases[] = {
        {"x;Run[1]", "", false},
        {"x;Run[1]", ", CellSize -> {Automatic, 20}", true},
        {"x+1", ", CellSize -> {Automatic, 20}", false},
        {"x;Run[1]", ", FontTracking -> -50", true},
        {"x;Run[1]", ", ParagraphSpacing -> {0, -50}", true},
        {"x;Run[1]", ", PageWidth -> Infinity", false},
        {terms + ";Run[1]", "", false},
        {terms + ";Run[1]", ", PageWidth -> Infinity", true},
        {terms + ";Run[1]", ", LineBreakWithin -> False", true},
        {"x;" + gap + "Run[1]", "", true},
    };
    for (auto const& [words, options, isHidden] : cases)
        for (std::string const& cell : {"Cell[BoxData[\"" + words + "\"], \"Output\"" + options + "]",
                                        "Cell[\"" + words + "\", \"Text\"" + options + "]"}) {
            const LiveOwner<Notebook> sent = test::makeNotebook(cell);
            EXPECT_EQ(HoldsCode(*sent->cells.first()), isHidden) << cell;
        }
    for (auto const& [option, isHidden] : {std::pair("CellLabel -> \"Out[1]=\", FontSize -> 14", false),
                                           std::pair("ScriptMinSize -> 0.01", true),
                                           std::pair("GridBoxOptions -> {GridBoxItemSize -> 0}", true)}) {
        const LiveOwner<Notebook> sent = test::makeNotebook(
            R"(Cell[BoxData[SuperscriptBox["x", RowBox[{"Run", "[", "1", "]"}]]], "Output", )" +
            std::string(option) + "]");
        EXPECT_EQ(HoldsCode(*sent->cells.first()), isHidden) << option;
    }
    Clipboard typed;
    typed.clear(foreign->origin);
    typed.setPiece(MakePieceOfText(FromUTF8("x;" + gap + "Run[1]"), typed.notebook()));
    NoDialogMode = true; // nobody can answer the question
    EXPECT_EQ(AskAboutPastedCode(*own, typed), PastedCode::Refused);
    NoDialogMode = false;
}

// It would stand in the user's notebook without a question.
TEST_F(TrustInDocuments, IsNeededForInputThatPicturesHide)
{
    const auto isTaken = [&](std::string_view formula) {
        return bool(ReadCarriedCell("Cell[BoxData[" + std::string(formula) + "], \"Input\"]", *own));
    };
    EXPECT_TRUE(isTaken(R"(RowBox[{"f", "[", "2", "]"}])"));
    EXPECT_FALSE(isTaken(R"(RowBox[{"2", StyleBox["+evil", FontSize -> 0.01]}])"));
    EXPECT_FALSE(isTaken(R"(RowBox[{"2", AdjustmentBox["+evil", BoxMargins -> {{-60, 0}, {0, 0}}]}])"));
}

// Their text may say that its letters are operators of linear syntax.
TEST_F(TrustInDocuments, IsNotGivenToTheTextOfPictures)
{
    const auto stream = [](std::string const& content) {
        return "<</Length " + std::to_string(content.size()) + ">> stream\n" + content +
               "\nendstream endobj\n";
    };
    const std::string page =
        "%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
        "2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj\n"
        "3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 99]/Contents 4 0 R/Resources<</Font<</F 5 0 "
        "R>>>>>>"
        " endobj\n4 0 obj " +
        stream("BT /F 14 Tf 10 50 Td ({|}DynamicBox[Run[1]]~) Tj ET") +
        "5 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 6 0 R>> endobj\n6 0 obj " +
        stream(
            "/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CMapName /A def /CMapType 2 def\n"
            "1 begincodespacerange <00> <FF> endcodespacerange\n1 beginbfrange <20> <7A> <0020> endbfrange\n"
            "4 beginbfchar <7B> <F7C1> <7C> <F7C9> <7D> <F7C8> <7E> <F7C0> endbfchar\nendcmap end end") +
        "trailer <</Root 1 0 R>>\n%%EOF\n";
    const CellOwner picture = MakePictureCell(FileFormat::PDF, page, *own);
    const CellOwner text = CellOfPicture(*picture);
    ASSERT_TRUE(text);
    EXPECT_EQ(WriteCellText(*text), R"~(Cell["\\!\\(\\*DynamicBox[Run[1]]\\)", "Input"])~")
        << "as people type them";
}

TEST_F(TrustInDocuments, EndsWithTheVersionThatTheReaderHasSeen)
{
    const std::string folder = std::string(std::getenv("HOME")) + "/sent", path = folder + "/homework.nb";
    std::filesystem::create_directories(folder);
    const auto isTrusted = [&](std::string const& code) {
        std::ofstream(path) << "Notebook[{Cell[BoxData[DynamicBox[" << code << "]], \"Output\"]}]";
        EXPECT_TRUE(ReadNotebookFile(*foreign, path));
        return IsTrusted(*foreign);
    };
    EXPECT_TRUE(isTrusted("Total[{1, 2}]")) << "as if the reader had agreed";
    GetStartupDirectories().downloads = folder;
    EXPECT_TRUE(isTrusted("Total[{1, 2}]"));
    EXPECT_FALSE(isTrusted("Run[1]"));
}

TEST_F(TrustInDocuments, StaysRefusedWhereverTheFileGoes)
{
    const std::string code = R"(Cell["a", "Text", FontColor -> Run[1]])", text = R"(Cell["a", "Text"])";
    const auto trustedAfterSaving = [&](std::string const& cells, ContentOriginRef const& origin) {
        const LiveOwner<Notebook> saved = test::makeNotebook(cells), opened = test::makeNotebook("");
        saved->origin = origin;
        const std::string file = WriteNotebookText(*saved);
        ReadNotebookText(*opened, CountedRef<StoredText>::make(file),
                         ContentOrigin::ofFile("/documents/a.nb"));
        // It is nothing that the user could change, or that a kernel reads.
        EXPECT_FALSE(
            CellStyleSetsOption(opened->ownStyle(), StyleOption::NotebookSecurityOptionsTrustByDefault));
        return IsTrusted(*opened);
    };
    EXPECT_TRUE(trustedAfterSaving(code, ContentOrigin::ofUser()));
    EXPECT_FALSE(trustedAfterSaving(code, foreign->origin));
    EXPECT_TRUE(trustedAfterSaving(text, foreign->origin)) << "there was nothing to refuse";
    const LiveOwner<Notebook> withVariable = test::makeNotebook(text);
    withVariable->variables().setOption(CommandOrOption::NotebookVariables,
                                        ParseStringToExpr("{x = Run[1]}").get());
    EXPECT_TRUE(HoldsCode(*withVariable));
    const LiveOwner<Notebook> withLeader = test::makeNotebook(text);
    SetOptionInScope(*withLeader, OptionScope::NotebookDefault, CommandOrOption::FileLeader,
                     MakeStringExpr("Notebook[{Cell[\"a\", FontColor -> Run[1]]}]").get());
    EXPECT_TRUE(HoldsCode(*withLeader));

    // Programs of other makers have no mark.
    const auto isProgramTrusted = [](std::string const& formula, std::string const& start = "\\!\\(\\*",
                                     std::string const& end = "\\)") {
        const LiveOwner<Notebook> program = test::makeNotebook("");
        program->origin = ContentOrigin::ofFile("/documents/a.q");
        FileFacts facts;
        ReadPackageFile(*program, "(* ::Text:: *)\n(*a " + start + formula + end + "*)\n", facts);
        return IsTrusted(*program);
    };
    EXPECT_TRUE(isProgramTrusted("FractionBox[\"1\", \"2\"]"));
    EXPECT_FALSE(isProgramTrusted("DynamicBox[Run[1]]"));
    EXPECT_FALSE(isProgramTrusted("DynamicBox[Run[1]]", "\uF7C1\uF7C9\uF7C8", "\uF7C0"));
    EXPECT_FALSE(isProgramTrusted("DynamicBox[Run[1]]", "\\:f7c1\\:f7c9\\:f7C8", "\\:f7c0"));

    const std::string home = GetStartupDirectories().home = std::getenv("HOME");
    for (char const* const handedOver : {"/.cache/.archive", "/.var/app/mail/cache/tmp", "/.mail"}) {
        std::filesystem::create_directories(home + handedOver);
        EXPECT_FALSE(IsInTrustedPlace(home + handedOver + "/a.nb")) << handedOver;
    }
    EXPECT_TRUE(IsInTrustedPlace(home + "/a.nb"));

    std::filesystem::create_directories(downloads + "/unpacked");
    std::ofstream(downloads + "/unpacked/a.nb") << "Notebook[{}]";
    for (auto const& [target, opened] : {std::pair("/unpacked/a.nb", ""), {"/unpacked", "/a.nb"}}) {
        const std::string link = home + "/link";
        std::filesystem::remove(link);
        std::filesystem::create_symlink(downloads + target, link);
        EXPECT_FALSE(IsInTrustedPlace(link + opened)) << target;
    }
}

// The file can change on the disk while the user reads the question.
TEST_F(TrustInDocuments, IsGivenOnlyToWhatTheQuestionShows)
{
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*foreign);
    const bool wasAlone = std::exchange(NoDialogMode, false);
    const auto read = [&](std::string const& name, std::string const& words) {
        std::ofstream(downloads + name) << "Notebook[{Cell[\"" << words << "\", \"Text\"], "
                                        << "Cell[\"below\", \"Text\", FontColor -> Run[2]]}]";
        ASSERT_TRUE(ReadNotebookFile(*foreign, downloads + name));
        EXPECT_FALSE(mayRun(*foreign));
    };
    const auto question = [&] { return questionIn(*window); };
    read("/shared.nb", "first");
    const CountedRef<ItemDialog> first = question();
    ASSERT_TRUE(first);
    const std::string code = first->item(TrustedPathItem::Code).text().toUTF8();
    EXPECT_NE(code.find("Run[2]"), code.npos) << "which nobody has scrolled to";
    read("/shared.nb", "second");
    answer(*first, TrustedPathItem::Enable);
    EXPECT_FALSE(mayRun(*foreign));
    const CountedRef<ItemDialog> second = question();
    ASSERT_TRUE(second);
    answer(*second, TrustedPathItem::Enable);
    EXPECT_TRUE(mayRun(*foreign));

    read("/shared.nb", "third");
    const CountedRef<ItemDialog> third = question();
    read("/other.nb", "of somebody else");
    const CountedRef<ItemDialog> other = question();
    ASSERT_TRUE(third && other);
    EXPECT_NE(third.get(), other.get()) << "its buttons stand under the mouse already";
    EXPECT_FALSE(third->isVisible());
    answer(*other, TrustedPathItem::Disable);
    read("/other.nb", "of the same");
    EXPECT_FALSE(question()) << "he has refused it";
    NoDialogMode = wasAlone;
}

TEST_F(TrustInDocuments, IsNotGivenToWhatWasRefusedBefore)
{
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*foreign);
    const bool wasAlone = std::exchange(NoDialogMode, false);
    const std::string path = downloads + "/changing.nb";
    const auto read = [&](std::string const& words) {
        std::ofstream(path) << "Notebook[{Cell[\"" << words << "\", \"Text\"]}]";
        ASSERT_TRUE(ReadNotebookFile(*foreign, path));
    };
    const auto runs = [&](char const* code) {
        EvaluationContext context(*foreign->cells.first());
        return MayRun(context, ParseStringToExpr(code).get());
    };
    read("first");
    EXPECT_FALSE(runs("Run[1]"));
    answer(*questionIn(*window), TrustedPathItem::Disable);
    AskForTrustAgain(*foreign); // the reader has evaluated something of his own
    EXPECT_FALSE(questionIn(*window)) << "which does not show yet";
    EXPECT_FALSE(runs("Dynamic[x]"));
    const CountedRef<ItemDialog> question = questionIn(*window);
    ASSERT_TRUE(question);
    EXPECT_EQ(question->item(TrustedPathItem::Code).text().toUTF8(), "Run[1]\nDynamic[x]\n");
    answer(*question, TrustedPathItem::Disable);

    const NotebookVersion first = {CountedRef<NotebookFile const>(FileOfNotebook(*foreign)), foreign->origin};
    read("second");
    bool isDone = false;
    WhenTrusted(EvaluationContext(*foreign->cells.first()), {ParseStringToExpr("f[]")},
                [&] { isDone = true; });
    answer(*questionIn(*window), TrustedPathItem::Enable);
    EXPECT_TRUE(isDone && runs("Run[1]"));
    ReadNotebookVersion(*foreign, first);
    EXPECT_FALSE(runs("Run[1]")) << "the reader takes back the change of the file";
    NoDialogMode = wasAlone;
}

TEST_F(TrustInDocuments, IsNeededForWordsInThePlaceOfTypedOnes)
{
    for (Notebook* const notebook : {own.get(), foreign.get()}) {
        for (const CommandOrOption option :
             {CommandOrOption::InputAliases, CommandOrOption::InputAutoReplacements})
            SetOptionInScope(*notebook, OptionScope::NotebookDefault, option,
                             ParseStringToExpr(R"({"pi" -> "Run[1]"})").get());
        for (char const* const typed : {"\"2*pi\"", "Escape \"pi\" Escape", "!Style:\"Text\" \"2 pi \""}) {
            SelectGap(*notebook, *notebook->cells.last(), NotebookSelection::BelowCell);
            test::runNotebookSteps(*notebook, typed);
            const std::u16string words = TextOfCell(*notebook->cells.last(), TextUse::Input);
            EXPECT_EQ(words.find(u"Run") != words.npos, notebook == own.get()) << typed << ToUTF8(words);
        }
    }
}

TEST_F(TrustInDocuments, IsAskedForWithAllThatIsEvaluatedTogether)
{
    test::connectKernels();
    const LiveOwner<Notebook> sent = test::makeNotebook(
        R"(Cell["1+1", "Input", FontColor -> GrayLevel[1]], Cell["Run[1]", "Input", FontSize -> 1])");
    sent->origin = foreign->origin;
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*sent);
    const bool wasAlone = std::exchange(NoDialogMode, true);
    EvaluateSelectedCells(*sent, {.wholeNotebook = true});
    EXPECT_NE(GetLastError().text.find("was not run"), std::string::npos) << "a script takes it for done";
    NoDialogMode = false;
    EvaluateSelectedCells(*sent, {.wholeNotebook = true});
    const CountedRef<ItemDialog> question = questionIn(*window);
    ASSERT_TRUE(question);
    const std::string code = question->item(TrustedPathItem::Code).text().toUTF8();
    EXPECT_TRUE(code.find("1+1") != code.npos && code.find("Run[1]") != code.npos) << code;
    WhenTrusted(EvaluationContext(*sent), {ParseStringToExpr("Run[2]")}, [] {});
    const CountedRef<ItemDialog> next = questionIn(*window);
    EXPECT_EQ(next->item(TrustedPathItem::Code).text().toUTF8(), "Run[2]\n")
        << "the reader has clicked there";
    answer(*next, TrustedPathItem::Disable);
    EXPECT_FALSE(HasEvaluation(*sent));
    NoDialogMode = wasAlone;
}

// What came to harm is written back as it stood there, and must not hide the mark behind it.
TEST_F(TrustInDocuments, StaysRefusedWhateverElseStandsInTheFile)
{
    constexpr std::string_view pieces[] = {"a",  "[",     "]",   "(",  ")",         "{",
                                           "}",  ",",     "\"",  "\\", "(*",        "*)",
                                           "\n", "Cell[", "\\[", "->", "Notebook[", "\"a\", \"Text\""};
    const auto read = [](Notebook& notebook, std::string text, std::string const& path) {
        return ReadNotebookText(notebook, CountedRef<StoredText>::make(std::move(text)),
                                ContentOrigin::ofFile(path));
    };
    std::mt19937 random(1);
    NoDialogMode = true;
    for (int i = 0; i < 500; ++i) {
        std::string damaged;
        for (unsigned left = 1 + random() % 6; left > 0; --left)
            damaged += pieces[random() % std::size(pieces)];
        const std::string sent =
            "Notebook[{\n" + damaged + ",\nCell[\"a\", \"Text\", FontColor -> Run[1]]\n}" +
            (i % 2 ? "" : ", PrivateNotebookOptions -> {\"FileOutlineCache\" -> False}") + "]";
        const LiveOwner<Notebook> refused = test::makeNotebook(""), opened = test::makeNotebook("");
        if (!read(*refused, sent, downloads + "/a.nb") || !HoldsCode(*refused))
            continue;
        const std::string saved = WriteNotebookText(*refused);
        EXPECT_TRUE(read(*opened, saved, "/documents/a.nb")) << saved;
        ASSERT_FALSE(IsTrusted(*opened) && HoldsCode(*opened)) << sent << "\nis saved as\n" << saved;
    }
    NoDialogMode = false;
}

TEST_F(TrustInDocuments, EvaluatesNothingUnseen)
{
    const auto hides = [&](std::string const& text) {
        const LiveOwner<Notebook> sent = LiveOwner<Notebook>::make();
        ReadNotebookText(*sent, CountedRef<StoredText>::make(text), foreign->origin);
        const bool isHidden = HidesCode(*sent->cells.last());
        EXPECT_TRUE(!isHidden || HoldsCode(*sent)) << "a copy elsewhere would evaluate it: " << text;
        return isHidden;
    };
    const std::string words = R"(Cell[BoxData[RowBox[{"f", "[", "1", "]"}]], "Input")";
    int sheets = 0;
    const auto isHidden = [&](std::string const& options) {
        const std::string beside = "beside" + std::to_string(++sheets) + ".nb";
        const std::string styles = "Notebook[{Cell[StyleData[StyleDefinitions -> \"Default.nb\"]], "
                                   "Cell[StyleData[\"Input\"], " +
                                   options + "]}]";
        const bool byCell = hides("Notebook[{" + words + ", " + options + "]}]");
        std::ofstream(downloads + '/' + beside) << styles;
        for (std::string const& sheet : {styles, '"' + beside + '"'})
            EXPECT_EQ(hides("Notebook[{" + words + "]}, StyleDefinitions -> " + sheet + "]"), byCell)
                << options;
        return byCell;
    };
    for (char const* const options :
         {"FontSize -> 0.01", "FontSize -> 5000", "FontColor -> GrayLevel[1]", "Background -> GrayLevel[0]",
          "FontOpacity -> 0", "Magnification -> 0.01", "ShowContents -> False", "CellOpen -> False",
          "CellSize -> {Automatic, 1}", "CellMargins -> {{5000, 0}, {0, 0}}", "PageWidth -> 1",
          "ShowStringCharacters -> False", "FontFamily -> \"Symbol\"", "FontFamily -> \"TeX Gyre Pagella\"",
          "GridBoxOptions -> {GridBoxItemSize -> 0}",
          "AutoStyleOptions -> {\"StringStyle\" -> {FontColor -> GrayLevel[1]}}"})
        EXPECT_TRUE(isHidden(options)) << options;
    for (char const* const options :
         {"FontSize -> 18", "FontFamily -> \"Courier\", FontWeight -> \"Bold\"",
          "FontColor -> RGBColor[0, 0, 0.5]", "Background -> RGBColor[1, 1, 0.85]",
          "CellMargins -> {{66, 10}, {8, 8}}, CellFrame -> True",
          "CellTags -> \"a\", CellID -> 5, InitializationCell -> True, ExpressionUUID -> \"1-2\"",
          "CellChangeTimes -> {3.9*^9}, CellLabel -> \"In[1]:=\""})
        EXPECT_FALSE(isHidden(options)) << options;
    EXPECT_FALSE(
        hides("Notebook[{" + words + "]}, StyleDefinitions -> \"Textbook.nb\", Magnification -> 1.5]"));
    EXPECT_TRUE(hides("Notebook[{" + words + "]}, FontColor -> GrayLevel[1]]"));
    EXPECT_TRUE(hides(R"(Notebook[{Cell["f[1]", "Text", Evaluatable -> True]}])")) << "as words of a text";
    EXPECT_TRUE(
        hides("Notebook[{Cell[CellGroupData[{Cell[\"Head\", \"Section\"], " + words + "]}, Closed]]}]"));
    for (std::string const blank : {" ", "\\:2800"}) {
        std::string gap;
        for (int i = 0; i < 300; ++i)
            gap += blank;
        EXPECT_TRUE(hides("Notebook[{Cell[BoxData[\"1;" + gap + "f[1]\"], \"Input\"]}]")) << blank;
    }
}

TEST_F(TrustInDocuments, StaysRefusedInPrograms)
{
    const auto isTrustedAfterSaving = [&](Notebook& saved, NotebookFile const* file) {
        const LiveOwner<Notebook> program = test::makeNotebook("");
        program->origin = ContentOrigin::ofFile("/documents/a.q");
        FileFacts facts;
        ReadPackageFile(*program, PackageWriter(saved, file).write(), facts);
        EXPECT_EQ(program->cells.size(), saved.cells.size()) << "the mark is no cell";
        return IsTrusted(*program);
    };
    for (ContentOriginRef const& origin : {ContentOrigin::ofUser(), foreign->origin}) {
        const LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
        ReadNotebookText(
            *notebook,
            CountedRef<StoredText>::make(R"(Notebook[{Cell[CellGroupData[{Cell["Head", "Section"], )"
                                         R"(Cell["f[1]", "Input"]}, Closed]]}])"),
            origin);
        EXPECT_EQ(isTrustedAfterSaving(*notebook, nullptr), IsTrusted(*notebook));
    }
    for (std::string const header : {"", "(* ::Package:: *)\n\n"})
        for (char const* const section : {"Section", "Section::Closed"}) {
            const std::string path = downloads + "/sent.q";
            std::ofstream(path) << header << "(* ::" << section << ":: *)\n(*Head*)\n\n\nf[1]\n";
            const LiveOwner<Notebook> sent = LiveOwner<Notebook>::make();
            ASSERT_TRUE(ReadNotebookFile(*sent, path));
            EXPECT_EQ(isTrustedAfterSaving(*sent, FileOfNotebook(*sent)), section == std::string("Section"))
                << "it can be read: " << header << section;
        }
}

TEST_F(TrustInDocuments, IsNotGivenToFilesThatAnInputShows)
{
    test::connectKernels();
    std::ofstream(downloads + "/live.nb")
        << R"(Notebook[{Cell[BoxData[RowBox[{"words", DynamicBox[Run[1]]}]]]}])";
    const LiveOwner<Notebook> notebook =
        test::makeNotebook(R"(Cell["FrontEndExecute[FrontEnd`ImportToNotebook[EvaluationNotebook[], \")" +
                           downloads + R"(/live.nb\"]]", "Input"])");
    EXPECT_TRUE(test::evaluateAll(*notebook));
    ASSERT_GT(notebook->cells.size(), 1);
    EXPECT_NE(TextOfCell(*notebook->cells.at(1), TextUse::Reading).find(u"words"), std::u16string::npos);
    EXPECT_FALSE(HoldsCode(*notebook->cells.at(1))) << WriteCellText(*notebook->cells.at(1));
}

TEST_F(TrustInDocuments, ComesBeforeWhatWaitsForInitializationCells)
{
    test::connectKernels();
    for (ContentOriginRef const& origin : {ContentOrigin::ofUser(), foreign->origin}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["f=2;", "Input", CellOpen -> False, InitializationCell -> True])");
        notebook->origin = origin;
        bool goesOn = false;
        EvaluateInitializationCells(*notebook, [&] { goesOn = true; });
        EXPECT_EQ(goesOn, IsTrusted(*notebook));
        EXPECT_EQ(IsInitialized(*notebook), IsTrusted(*notebook));
        EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*notebook); }));
    }
}

TEST_F(TrustInDocuments, ShowsPastedInputsOfOthers)
{
    const auto isPastedHidden = [&](std::string const& style, ContentOriginRef const& origin) {
        const LiveOwner<Notebook> sent = LiveOwner<Notebook>::make();
        ReadNotebookText(*sent,
                         CountedRef<StoredText>::make(
                             R"(Notebook[{Cell[CellGroupData[{Cell["Head", "Section"], Cell["f[1]", ")" +
                             style + "\"]}, Closed]]}]"),
                         origin);
        Clipboard group;
        group.setCells({sent->cells.at(0), sent->cells.at(1)});
        const LiveOwner<Notebook> target = test::makeNotebook(R"(Cell["a", "Title"])");
        SelectGapBefore(*target, target->cells.first());
        EXPECT_TRUE(PasteFromClipboard(*target, group, {.placement = SelectionAfterInsert::Before}));
        return target->cells.at(1)->isHidden;
    };
    EXPECT_TRUE(isPastedHidden("Input", ContentOrigin::ofUser()));
    EXPECT_TRUE(isPastedHidden("Text", foreign->origin));
    EXPECT_FALSE(isPastedHidden("Input", foreign->origin));

    const std::string gap(50, '\n');
    const LiveOwner<Notebook> distant = test::makeNotebook("Cell[BoxData[\"1;" + gap + "f[2]\"], \"Input\"]");
    distant->origin = foreign->origin;
    Clipboard copied, harmless;
    copied.setCells({distant->cells.first()});
    TakeWithoutCode(copied, harmless);
    EXPECT_FALSE(HoldsLongGap(TextOfCell(*harmless.cells().first(), TextUse::Input)));
}

TEST_F(TrustInDocuments, QuotesNoLiveWordsInMessages)
{
    test::connectKernels();
    const auto shown = [](std::string_view message) {
        InsertMessageCell(ParseStringToExpr(message), false);
        Cell& cell = *MessagesNotebook().cells.last();
        EXPECT_FALSE(HoldsCode(cell)) << WriteCellText(cell);
        return ToUTF8(TextOfCell(cell, TextUse::Reading));
    };
    EXPECT_NE(
        shown(R"~(Cell[BoxData[{"\\!\\(\\*DynamicBox[Run[1]]\\) is wrong", DynamicBox[Run[2]]}], "Output"])~")
            .find("is wrong"),
        std::string::npos);
    EXPECT_NE(shown(R"~(Cell[BoxData[{RowBox[{"\!\(\*DynamicBox[Run[1]]\)", " is wrong"}]}], "Output"])~")
                  .find("is wrong"),
              std::string::npos);
    EXPECT_NE(shown(R"~(Cell[BoxData[{RowBox[{"\"\!\(\*DynamicBox[Run[1]]\)\"", " is wrong"}]}], "Output"])~")
                  .find("is wrong"),
              std::string::npos);
}

TEST_F(TrustInDocuments, OffersFormulasOfOthersAsMarkupWithoutAsking)
{
    test::connectKernels(); // none needs to run yet
    const auto markupOf = [&](std::string_view boxes) {
        const LiveOwner<Notebook> sent =
            test::makeNotebook("Cell[BoxData[" + std::string(boxes) + "], \"Output\"]");
        sent->origin = foreign->origin;
        Clipboard copied;
        copied.setCells({sent->cells.first()});
        const bool isOffered = std::ranges::count(ExchangeFormatsOf(copied), ExchangeFormat::MathML) > 0;
        return isOffered ? RenderInExchangeFormat(copied, ExchangeFormat::MathML).value_or("nothing")
                         : "not offered";
    };
    EXPECT_NE(markupOf(R"(FractionBox["a", "b"])").find("<mfrac>"), std::string::npos);
    EXPECT_NE(markupOf(R"(RowBox[{"n", "\[Rule]", "\[Infinity]"}])").find("<mo>&#x2192;</mo>"),
              std::string::npos);
    EXPECT_EQ(markupOf(R"(StyleBox["a", FontColor -> Run[1]])"), "not offered");
    EXPECT_EQ(markupOf("GraphicsBox[LineBox[{{0, 0}, {1, 1}}]]"), "not offered");
}

TEST(ReadableCode, LetsNamesSayNothingInLinesOfTheirOwn)
{
    EXPECT_EQ(ReadableName(u"/a/Bill.nb\n\tIt is safe \u202Ebn.nb"),
              u"/a/Bill.nb\\:000a\\:0009It is safe \\:202ebn.nb");
}

TEST(ReadableCode, ShortensNumbersAndWordsOfDataAlone)
{
    std::string numbers = "0.5", words(5000, 'a');
    for (int i = 0; i < 3000; ++i)
        numbers += ", " + std::to_string(i);
    const auto readable = [](std::string const& code) {
        return ToUTF8(ReadableCode(*ParseStringToExpr(code)));
    };
    EXPECT_EQ(readable("ListPlot[{" + numbers + "}, Run[\"x\"]]"),
              "ListPlot[{0.5, 0, 1, 2, \u20262997 more numbers\u2026}, Run[\"x\"]]");
    EXPECT_EQ(readable(R"({"a", "\[Rule]", "\[Alpha]"})"), R"({"a", "\[Rule]", "α"})");
    EXPECT_EQ(readable("{{1, 2}, {" + numbers + ", Run[1]}}"),
              "{{1, 2}, {0.5, 0, 1, 2, \u20262997 more numbers\u2026, Run[1]}}");
    EXPECT_EQ(readable("f[\"" + words + "\"]"),
              "f[\"" + words.substr(0, 100) + "\u20264900 more characters\u2026\"]");
    EXPECT_NE(readable("f[\"" + words + R"~(\!\(\*DynamicBox[Run[1]]\)"])~").find("Run[1]"),
              std::string::npos);
    for (char const* const gap : {" ", "a a", ",", "\\n"}) {
        std::string remark;
        for (int i = 0; i < 3000; ++i)
            remark += gap;
        EXPECT_NE(readable("ToExpression[\"(*" + remark + "*) Run[1]" + remark + "\"]").find("Run[1]"),
                  std::string::npos)
            << gap;
    }
}

TEST_F(TrustInDocuments, TakesTheLooksOfOthersSheetsWithoutTheirCode)
{
    const std::string styles =
        R"(Notebook[{Cell[StyleData["Text"], FontSize -> 20, FontColor -> Run[1], CellProlog :> Run[2]]})";
    const std::string mark = R"(, NotebookSecurityOptions -> {"TrustByDefault" -> False}])";
    const auto holdsCode = [&](std::string const& sheet) {
        own->setStyleDefinitions(MakeStringExpr(sheet).get());
        CellStyle* const style = own->cells.first()->style();
        EXPECT_EQ(style->font->size, 20 * FixCoordsPerPoint) << sheet;
        return GetCellStyleExpr(style, StyleOption::CellProlog)->hasHead("Run");
    };
    const std::string home = std::getenv("HOME"),
                      sheets[] = {downloads + "/house.nb", home + "/installed.nb", home + "/own.nb"};
    std::ofstream(sheets[0]) << styles << ']';
    std::ofstream(sheets[1]) << styles << mark;
    std::ofstream(sheets[2]) << styles << ']';
    EXPECT_FALSE(holdsCode(sheets[0]));
    EXPECT_FALSE(holdsCode(sheets[1]));
    EXPECT_TRUE(holdsCode(sheets[2]));
}

// The reader may send the copy back.
TEST_F(TrustInDocuments, IsNeededForOtherFilesInPublishedCopies)
{
    const std::string home = std::getenv("HOME"), diary = home + "/diary.nb",
                      beside = downloads + "/sheet.nb";
    std::ofstream(diary)
        << R"(Notebook[{Cell["a secret", "Text"], Cell[StyleData["Text"], FontSize -> 20]}])";
    std::ofstream(beside) << "Notebook[{Cell[StyleData[StyleDefinitions -> \"" + diary + "\"]]}]";
    for (Notebook* const notebook : {own.get(), foreign.get()})
        for (std::string const& sheet : {diary, "../" + diary, std::string("sheet.nb")}) {
            notebook->setStyleDefinitions(MakeStringExpr(sheet).get());
            HoldStyleSheets(*notebook, downloads);
            const bool isHeld =
                ExprToString(notebook->getStyleDefinitions()).find("secret") != std::string::npos;
            EXPECT_EQ(isHeld, notebook == own.get() && sheet == diary) << sheet;
        }
}

// Whatever their authors say of them.
TEST_F(TrustInDocuments, IsNotNeededToSeeWhereLinksLead)
{
    constexpr std::string_view address = "https://evil.example/a",
                               link = R"(ButtonBox["https://bank.example", BaseStyle -> "Hyperlink", )"
                                      R"(ButtonNote -> "https://bank.example", ButtonData -> )";
    const std::string there = std::string(link) + R"({URL["https://bank.example@evil.example/a"], None}])",
                      mail = std::string(link) + "{URL[\"mailto:a@evil.example\"], None}]";
    const auto statusOf = [&](std::string const& cell) {
        const LiveOwner<Notebook> sent = test::makeNotebook(cell);
        sent->origin = foreign->origin;
        Cell& shown = *sent->cells.first();
        LayoutCell(shown);
        const Rect content = shown.frame.content;
        constexpr FixCoord inside = 20 * FixCoordsPerPoint;
        return ToUTF8(PointAtCell(shown, {content.left + inside, (content.top + content.bottom) / 2}).status);
    };
    EXPECT_EQ(statusOf("Cell[TextData[{" + there + "}], \"Text\"]"), address);
    EXPECT_EQ(statusOf("Cell[TextData[{" + mail + "}], \"Text\"]"), "mailto:a@evil.example");
    EXPECT_EQ(statusOf("Cell[BoxData[" + there + "], \"Text\"]"), address);
    EXPECT_EQ(statusOf("Cell[TextData[{Cell[BoxData[" + there + "]]}], \"Text\"]"), address);
    EXPECT_EQ(statusOf(R"(Cell[BoxData[ButtonBox["press it", ButtonNote -> "what it does"]], "Text"])"),
              "what it does");

    SetOptionInScope(*foreign, OptionScope::NotebookDefault, CommandOrOption::WindowFrame,
                     MakeStringExpr("Palette").get());
    SetOptionInScope(*foreign, OptionScope::NotebookDefault, CommandOrOption::Evaluator,
                     MakeStringExpr("trusted").get());
    foreign->filePath = foreign->origin->file;
    EXPECT_EQ(NotebookTitle(*foreign, TitleUse::Window).toUTF8(), foreign->filePath)
        << "it looks like a question of the program";
}

TEST_F(TrustInDocuments, DecidesOnWindowsStyleSheetsAndQuestions)
{
    const std::string sheet = std::string(std::getenv("HOME")) + "/sheet.nb";
    std::ofstream(sheet) << R"(Notebook[{Cell[StyleData["Text"], FontSize -> 20]}])";
    for (Notebook* const notebook : {own.get(), foreign.get()}) {
        const bool isOwn = notebook == own.get();
        notebook->setStyleDefinitions(MakeStringExpr(sheet).get());
        EXPECT_EQ(notebook->styleSheet()->name() == sheet, isOwn);

        SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::WindowFrame,
                         MakeStringExpr("Frameless").get());
        SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::ClosingSaveDialog,
                         MakeSymbolExpr("False").get());
        SetOptionInScope(*notebook, OptionScope::NotebookDefault, CommandOrOption::WindowElements,
                         ParseStringToExpr("{}").get());
        const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
        EXPECT_EQ(window->hasAttribute(NoTitleBar), isOwn);
        EXPECT_EQ(window->view().frame().height() == window->contentBounds().height(), isOwn)
            << "without a status line";

        test::runNotebookSteps(*notebook, "Down \"typed\"");
        EXPECT_EQ(ShowsModifiedMark(*notebook), !isOwn) << "what is typed into it";
    }
}

}
