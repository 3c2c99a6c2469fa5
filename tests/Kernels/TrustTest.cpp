#include "Kernels/Dynamic/Trust.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/HarmlessContent.h"
#include "Cells/CellCode.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Styled/CellTextForm.h"
#include "Controls/ControlBox.h"
#include "Editing/Undo.h"
#include "Export/OfferedFlavors.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileText.h"
#include "Files/Opening/Documents.h"
#include "Files/Packages/ReadPackage.h"
#include "Files/Packages/WritePackage.h"
#include "Files/ReadNotebook.h"
#include "Files/RTF/RTFReader.h"
#include "Files/SaveNotebook.h"
#include "Files/TrustedPlaces.h"
#include "Files/Version2/ConvertVersion2.h"
#include "Files/Version2/WriteVersion2.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/ProgramState.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Queue/InitializationCells.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/NotebookVariables.h"
#include "Notebook/StyleCommands.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/CellCursors.h"
#include "Notebook/View/DockedCells.h"
#include "Notebook/View/NotebookWindow.h"
#include "Notebook/View/WindowTitle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Options/Styles/StyleSheet.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Resources/FileFormats.h"
#include "Resources/FileNameTokens.h"
#include "Support/Evaluating.h"
#include "Support/FirstBox.h"

#include <array>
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

    // Nobody knows who has written a box that stands in no notebook.
    const BoxSlot box = MakePlaceholder();
    EvaluationContext alone(Place(nullptr, nullptr, box.get()));
    EXPECT_FALSE(MayRun(alone, ParseStringToExpr("Run[1]").get()));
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

// What is set there is evaluated with it.
TEST_F(TrustInDocuments, IsNotGivenToControlsThatNameAModuleOfATrustedNotebook)
{
    test::connectKernels();
    const LiveOwner<Notebook> known =
        test::makeNotebook("Cell[BoxData[DynamicModuleBox[{x$$ = 1}, DynamicBox[x$$]]], \"Output\"]");
    LayoutCell(*known->cells.first());
    const CellScope scope(*known->cells.first());
    const int module = GetEvaluationServices().objectNumber(
        Place(*known->cells.first()).at(*scope.shown().boxTree()->content()));
    for (ContentOriginRef const& origin : {foreign->origin, ContentOrigin::ofUser()}) {
        const LiveOwner<Notebook> sent =
            test::makeNotebook("Cell[BoxData[DynamicModuleBox[{y$$}, SliderBox[Dynamic[x$$], {0, 10}], "
                               "DynamicModuleParent -> NotebookInterfaceObject[" +
                               std::to_string(module) + "]]], \"Output\"]");
        sent->origin = origin;
        LayoutCell(*sent->cells.first());
        EXPECT_EQ(slideTo(*sent, 7), IsTrusted(*sent));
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
    TakeAsCharacters(clipboard, harmless);
    EXPECT_EQ(harmless.expression().find("evil"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("press"), std::string::npos) << harmless.expression();
    EXPECT_NE(harmless.expression().find("Cell[\"A Function of text\", \"Text\"]"), std::string::npos);

    const LiveOwner<Notebook> sentence = test::makeNotebook(
        R"(Cell[TextData[{"is ", Cell[BoxData[DynamicBox[Run[1]]]], " and ", Cell[BoxData[)"
        R"(ButtonBox["more", ButtonFunction -> Run]]], " of ", Cell[BoxData[SubscriptBox["f", "0"]]]}], "Text"])");
    sentence->origin = foreign->origin;
    clipboard.setCells({sentence->cells.first()});
    TakeAsCharacters(clipboard, harmless);
    EXPECT_EQ(TextOfCell(*harmless.cells().first(), TextUse::Reading), u"is  and more of f_0");

    // Text that would become boxes in a formula stays text there, also when it holds the operators
    // themselves.
    const std::u16string syntax = u"\\!\\(\\*DynamicBox[Run[1]]\\)";
    Clipboard copied, text;
    for (std::u16string const& given :
         {std::u16string(u"\uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0"), syntax}) {
        const LiveOwner<Notebook> formula = test::makeNotebook(R"(Cell[BoxData["x"], "Input"])");
        copied.clear(foreign->origin);
        copied.setPiece(MakePieceOfText(given, copied.notebook()));
        TakeAsCharacters(copied, text);
        SelectContent(*formula, *formula->cells.first(), 1, 1);
        PasteFromClipboard(*formula, text);
        EXPECT_EQ(TextOfCell(*formula->cells.first(), TextUse::Reading), u"x*DynamicBox[Run[1]]")
            << "as code";
        EXPECT_FALSE(HoldsCode(*formula->cells.first())) << WriteCellText(*formula->cells.first());
    }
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

// Whoever pastes a table reads its numbers, and evaluates them.
TEST_F(TrustInDocuments, IsNotGivenToTheNamesOfPastedColumns)
{
    constexpr std::u16string_view pieces[] = {u"\\",      u"\"",      u"\\!\\(\\*DynamicBox[f[1]]\\)",
                                              u"\\:0022", u"\\:f7c8", u", ",
                                              u"f[2];",   u"(m)²",    u"x"};
    const auto isData = [](auto const& isSame, ExprObject const* value) -> bool {
        for (int i = 1; value->isList() && i <= value->length(); ++i)
            if (!isSame(isSame, value->part(i)))
                return false;
        return value->isList() || value->isString() || value->isNumber();
    };
    std::mt19937 random(1);
    for (int i = 0; i < 50; ++i) {
        std::u16string names = u"n";
        for (unsigned left = 2 + random() % 12; left > 0; --left)
            names += left == 2 ? u"\tn" : pieces[random() % std::size(pieces)];
        Clipboard copied;
        copied.setPiece(MakePieceOfText(names + u"\n1\t2\n", copied.notebook()));
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell[BoxData["x"], "Input"])");
        SelectContent(*notebook, *notebook->cells.first(), 0, 1);
        ASSERT_TRUE(PasteFromClipboard(*notebook, copied));
        const std::string text = ToUTF8(TextOfCell(*notebook->cells.first(), TextUse::Input));
        const ExprRef value = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull);
        EXPECT_TRUE(value && value->isListOf(2) && isData(isData, value.get()))
            << ToUTF8(names) << " becomes " << text;
        EXPECT_EQ(std::ranges::count(FromUTF8(text), u'²'), std::ranges::count(names, u'²')) << text;
    }
}

// Some go along, as the language of the words.
TEST_F(TrustInDocuments, IsNotGivenToOptionsOfTheNotebookThatWordsAreCopiedFrom)
{
    const ExprRef code = ParseStringToExpr("Dynamic[Run[1]]");
    OptionRuleArray rules;
    for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
         option = option + 1)
        rules.add({option, false, code});
    foreign->setOwnStyle(AddToCellStyle(GetBaseCellStyle(), rules));
    ASSERT_TRUE(HoldsCode(*foreign));
    Clipboard copied, harmless;
    copied.setCells({foreign->cells.first()});
    TakeAsCharacters(copied, harmless);
    EXPECT_FALSE(HoldsCode(harmless.notebook())) << WriteNotebookText(harmless.notebook());
}

// Whose style says there that it waits, and here that it comes before all else.
TEST_F(TrustInDocuments, IsNotGivenToInitializationCells)
{
    const LiveOwner<Notebook> sent = test::makeNotebook(R"(Cell["f[1]", "Code"])");
    ASSERT_TRUE(sent->cells.first()->isOn(StyleOption::InitializationCell));
    sent->origin = foreign->origin;
    sent->setStyleDefinitions(
        ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
        Cell[StyleData["Code"], InitializationCell -> False]}])")
            .get());
    ASSERT_FALSE(sent->cells.first()->isOn(StyleOption::InitializationCell));
    Clipboard copied;
    copied.setCells({sent->cells.first()});
    SelectGap(*own, *own->cells.last(), NotebookSelection::BelowCell);
    ASSERT_TRUE(PasteFromClipboard(*own, copied));
    EXPECT_EQ(TextOfCell(*own->cells.last()), u"f[1]");
    EXPECT_FALSE(own->cells.last()->isOn(StyleOption::InitializationCell));
}

// The reader has taken the looks of a sheet, and types inputs that he can read.
TEST_F(TrustInDocuments, IsNotGivenToInputsInAStyleThatHidesThem)
{
    const ExprRef sheet = ParseStringToExpr(R"(Notebook[{Cell[StyleData[StyleDefinitions -> "Default.nb"]],
        Cell[StyleData["Task"], Evaluatable -> True, FontSize -> 1], Cell[StyleData["Code"], FontSize -> 1]}])");
    own->setStyleDefinitions(sheet.get());
    const LiveOwner<Notebook> sent = test::makeNotebook(R"(Cell["f[1]", "Task"], Cell["f[1]", "Code"])");
    sent->origin = foreign->origin;
    const auto paste = [&](Clipboard const& content) {
        SelectGap(*own, *own->cells.last(), NotebookSelection::BelowCell);
        EXPECT_TRUE(PasteFromClipboard(*own, content, {.addedBrackets = AddedBrackets::Formulas}));
        EXPECT_EQ(TextOfCell(*own->cells.last()), u"f[1]");
    };
    for (ExprObject const* const look : {static_cast<ExprObject const*>(nullptr), sheet.get()}) {
        sent->setStyleDefinitions(look);
        Clipboard copied;
        copied.setCells({sent->cells.first(), sent->cells.last()});
        paste(copied);
    }
    Clipboard read; // as rich text is
    ASSERT_TRUE(read.setExpression(ParseStringToExpr(R"(Cell["f[1]", "Task"])").get()));
    paste(read);
    for (Cell& cell : own->cells)
        EXPECT_TRUE(!cell.isOn(StyleOption::Evaluatable) || cell.styleName == std::string_view("Input"))
            << WriteCellText(cell);
    EXPECT_EQ(
        std::ranges::count_if(own->cells, [](Cell& cell) { return cell.isOn(StyleOption::Evaluatable); }), 3);
}

TEST_F(TrustInDocuments, LetsGraphicsComeAsPicturesWithoutTheirCode)
{
    const LiveOwner<Notebook> sent = test::makeNotebook(
        R"(Cell[BoxData[RowBox[{DynamicBox[Run["evil"]], GraphicsBox[LineBox[{{0, 0}, {1, 2}}]]}]], "Output", )"
        R"(CellDynamicExpression :> Run["evil"]], Cell["behind it", "Text"])");
    sent->origin = foreign->origin;
    Clipboard clipboard, harmless;
    clipboard.setCells({sent->cells.at(0), sent->cells.at(1)});
    TakeAsCharacters(clipboard, harmless);
    Cell& picture = *harmless.cells().first();
    EXPECT_EQ(picture.type, CellType::Bitmap);
    EXPECT_FALSE(HoldsCode(picture));
    EXPECT_EQ(harmless.expression().find("evil"), std::string::npos);
    EXPECT_EQ(TextOfCell(*harmless.cells().last(), TextUse::Reading), u"behind it");
}

TEST_F(TrustInDocuments, IsNotNeededForTheLooksAndPicturesOfWordProcessors)
{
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
        ASSERT_TRUE(read) << text;
        EXPECT_TRUE(IsHarmless(*read)) << ExprToString(read.get());
    }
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
            TakeAsCharacters(clipboard, harmless);
            Cell& text = *harmless.cells().first();
            EXPECT_FALSE(HoldsCode(text)) << cell << "\nbecomes\n" << WriteCellText(text);
        }
}

// It would stand in the user's notebook without a question.
TEST_F(TrustInDocuments, IsNeededForInputThatPicturesHide)
{
    const auto isTaken = [&](std::string_view formula) {
        return bool(ReadCarriedCell("Cell[BoxData[" + std::string(formula) + "], \"Input\"]", *own));
    };
    EXPECT_TRUE(isTaken(R"(RowBox[{"f", "[", "2", "]"}])"));
    EXPECT_FALSE(isTaken(R"(RowBox[{"2", StyleBox["evil[1]", FontSize -> 0.01]}])"));
    EXPECT_FALSE(isTaken(R"(RowBox[{"2", AdjustmentBox["evil[1]", BoxMargins -> {{-60, 0}, {0, 0}}]}])"));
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
    EXPECT_FALSE(trustedAfterSaving(text, foreign->origin)) << "nobody has agreed to it";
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
    EXPECT_TRUE(IsInTrustedPlace(home + "/.mail/../a.nb"));
    const std::string program = ExpandFileNameTokens({"~~top"}).front();
    EXPECT_TRUE(IsPartOfProgram(program + "/Documentation/a.nb"));
    EXPECT_FALSE(IsPartOfProgram(program + "/../a.nb")) << "as an add-on can name its pages";

    std::filesystem::create_directories(downloads + "/unpacked");
    std::ofstream(downloads + "/unpacked/a.nb") << "Notebook[{}]";
    for (auto const& [target, opened] : {std::pair("/unpacked/a.nb", ""), {"/unpacked", "/a.nb"}}) {
        const std::string link = home + "/link";
        std::filesystem::remove(link);
        std::filesystem::create_symlink(downloads + target, link);
        EXPECT_FALSE(IsInTrustedPlace(link + opened)) << target;
    }
}

TEST_F(TrustInDocuments, IsNotGivenByAKernelThatInstallsTheFile)
{
    const std::string home = std::getenv("HOME"),
                      palettes = GetStartupDirectories().userBase + "/SystemFiles/FrontEnd/Palettes";
    std::filesystem::create_directories(palettes);
    for (std::string const& folder : {home, downloads})
        for (char const* const cell : {R"(Cell[BoxData[ButtonBox["a", ButtonFunction :> Run[1]]], "Output"])",
                                       R"(Cell["Run[1]", "Code"])"}) {
            const std::string path = folder + "/letters.nb";
            std::ofstream(path) << "Notebook[{" << cell << "}]";
            ServeOwnPacket({}, {},
                           ParseStringToExpr("FrontEnd`Install[\"Palette\", \"" + path +
                                             "\", \"~~userbase\", \"Letters\"]"));
            const LiveOwner<Notebook> installed = test::makeNotebook("");
            ASSERT_TRUE(ReadNotebookFile(*installed, palettes + "/Letters.nb")) << path;
            EXPECT_EQ(IsTrusted(*installed), folder == home) << path << ' ' << cell;
        }
    std::filesystem::remove(palettes + "/Letters.nb");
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
    EXPECT_FALSE(runs("Dynamic[x]"));
    EXPECT_FALSE(questionIn(*window));
    WhenTrusted(*foreign, {}, [] {}); // the reader wants to evaluate something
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

// The question did not show it, and it can come back in many ways.
TEST_F(TrustInDocuments, IsNotGivenToWhatWasTakenOutBefore)
{
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*foreign);
    const bool wasAlone = std::exchange(NoDialogMode, false);
    const std::string path = downloads + "/shared.nb";
    std::ofstream(path) << R"(Notebook[{Cell["a", "Text"], Cell["Run[1]", "Input"]}])";
    ASSERT_TRUE(ReadNotebookFile(*foreign, path));
    Clipboard cut;
    SelectBracket(*foreign, *foreign->cells.last());
    ASSERT_TRUE(CutSelection(*foreign, cut));
    int evaluations = 0;
    WhenTrusted(*foreign, {}, [&] { ++evaluations; });
    const auto agree = [&](char const* shown) {
        const CountedRef<ItemDialog> question(FindDialogWindow(DialogID::TrustedPath, window.get()));
        ASSERT_TRUE(question);
        EXPECT_EQ(question->item(TrustedPathItem::Code).text().toUTF8(), shown);
        answer(*question, TrustedPathItem::Enable);
    };
    EXPECT_TRUE(foreign->changes().undo());
    agree("");
    EXPECT_FALSE(IsTrusted(*foreign)) << "taken back while the reader thought";
    EXPECT_TRUE(foreign->changes().redo());
    agree("Run[1]\n");
    agree("");
    EXPECT_TRUE(IsTrusted(*foreign));
    EXPECT_EQ(evaluations, 1);
    EXPECT_TRUE(IsFromElsewhere(cut.notebook())) << "pasted";

    EXPECT_TRUE(foreign->changes().undo());
    EXPECT_EQ(foreign->cells.size(), 2u);
    EXPECT_FALSE(IsTrusted(*foreign)) << "taken back";
    EXPECT_TRUE(foreign->changes().redo());
    EXPECT_TRUE(IsTrusted(*foreign));
    ASSERT_TRUE(ReadNotebookFile(*foreign, path));
    EXPECT_FALSE(IsTrusted(*foreign)) << "reverted";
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

TEST_F(TrustInDocuments, IsAskedForOnceBeforeAnythingIsEvaluated)
{
    test::connectKernels();
    const LiveOwner<Notebook> sent =
        test::makeNotebook(R"(Cell[BoxData[RowBox[{"1", "+", "1"}]], "Input"], Cell["words", "Text"], )"
                           R"(Cell["Run[1]", "Input", FontSize -> 0.01, CellMargins -> {{0, 0}, {0, -50}}], )"
                           R"(Cell[BoxData[InterpretationBox["2", Run[2]]], "Input"], )"
                           R"(Cell["more words", "Text", CellProlog :> Run[3]])");
    sent->origin = foreign->origin;
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*sent);
    const bool wasAlone = std::exchange(NoDialogMode, true);
    const auto evaluateFirst = [&] {
        SelectBracket(*sent, *sent->cells.first());
        EvaluateSelectedCells(*sent, {});
    };
    evaluateFirst();
    EXPECT_NE(GetLastError().text.find("was not run"), std::string::npos) << "a script takes it for done";
    NoDialogMode = false;
    for (const int choice : {TrustedPathItem::Disable, TrustedPathItem::Enable}) {
        evaluateFirst();
        const CountedRef<ItemDialog> question(FindDialogWindow(DialogID::TrustedPath, window.get()));
        ASSERT_TRUE(question);
        const std::string code = question->item(TrustedPathItem::Code).text().toUTF8();
        EXPECT_TRUE(code.starts_with("1 + 1\nRun[1]\n")) << code;
        EXPECT_NE(code.find("Run[2]"), code.npos) << code;
        EXPECT_NE(code.find("Run[3]"), code.npos) << code;
        EXPECT_EQ(code.find("\"words\""), code.npos) << "they do nothing: " << code;
        EXPECT_FALSE(HasEvaluation(*sent));
        SelectBracket(*sent, *sent->cells.last()); // while he thinks
        answer(*question, choice);
    }
    EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*sent); }));
    EXPECT_EQ(TextOfCell(*sent->cells.at(1), TextUse::Reading), u"2");
    evaluateFirst();
    EXPECT_FALSE(FindDialogWindow(DialogID::TrustedPath, window.get()));
    EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*sent); }));
    NoDialogMode = wasAlone;
}

TEST_F(TrustInDocuments, IsNotAskedForWithoutAWordOnWhatIsLeftOut)
{
    const auto listed = [](std::string const& cells) {
        const LiveOwner<Notebook> sent = test::makeNotebook(cells);
        ReadableCodeList code;
        code.add(*sent);
        return ToUTF8(code.text());
    };
    const std::string words(std::size_t(3) << 20, 'a'),
        live = R"(Cell[BoxData[DynamicBox[Run[1]]], "Output"])", text = "Cell[\"" + words + "\", \"Text\"], ";
    EXPECT_NE(listed(text + live).find("Run[1]"), std::string::npos);
    const std::string cut = listed(text + text + live);
    EXPECT_TRUE(cut.find("Run[1]") != cut.npos || cut.find("more") != cut.npos) << cut;
    EXPECT_NE(listed("Cell[GraphicsData[\"Bitmap\", \"" + words + words + "\"], \"Graphics\"], " + live)
                  .find("Run[1]"),
              std::string::npos);
    // Nobody turns a hundred empty pages.
    std::string gap(5000, ' ');
    for (int i = 0; i < 300; ++i)
        gap += "\\n \\t";
    EXPECT_LT(listed("Cell[BoxData[\"2+2" + gap + "Run[1]\"], \"Input\"]").size(), 1000);
}

TEST_F(TrustInDocuments, IsAskedForWithAllThatAKernelGets)
{
    const std::string evil = R"(RowBox[{"evil", "[", "]"}])";
    const std::string arguments[] = {R"("2", )" + evil,
                                     R"("2", "3", )" + evil,
                                     R"("2", {)" + evil + "}",
                                     "{" + evil + "}, 1",
                                     "{1->\"2\", 2->" + evil + "}, 1",
                                     "1, {1->\"2\"}, " + evil,
                                     R"({{"2", )" + evil + "}}",
                                     "\"2\", Foo->" + evil,
                                     "{1->\"2\", 2->URL[" + evil + "]}, 1",
                                     "{1->\"2\", 2->SparseArray[Automatic, {1}, 0, {1, {{0, 1}, {{1}}}, {" +
                                         evil + "}}]}, 1",
                                     "{1->\"2\", FontWeight->" + evil + "}, 1",
                                     "1, {1->\"2\", FontWeight->" + evil + "}, \"2\"",
                                     "\"2\", FontWeight->" + evil};
    for (BoxType const& type : BoxTypes)
        for (std::string const& given : arguments) {
            const LiveOwner<Notebook> sent =
                test::makeNotebook("Cell[BoxData[" + std::string(type.name) + "[" + given + "]], \"Input\"]");
            const CellScope scope(*sent->cells.first());
            BoxDataBox const* const boxes = scope.shown().boxTree();
            const ExprRef input = boxes ? ExpressionFromBox(*boxes, {.isInput = true}) : nullptr;
            if (!input || ExprToString(input.get()).find("evil") == std::string::npos)
                continue;
            ReadableCodeList code;
            code.add(*sent);
            EXPECT_NE(code.text().find(u"evil"), std::u16string::npos) << type.name << "[" << given << "]";
        }
}

// People evaluate parts of words, copy results into inputs, and make inputs of both. What letters look like
// changes nothing of what is shown.
TEST_F(TrustInDocuments, IsAskedForWithTheWordsBelowWhatRuns)
{
    const auto listed = [](std::string const& cells) {
        const LiveOwner<Notebook> sent = test::makeNotebook(cells);
        ReadableCodeList code;
        code.add(*sent);
        return ToUTF8(code.text());
    };
    const std::string evil = R"(RowBox[{"evil", "[", "]"}])", tiny = "FontSize->0.1",
                      note = "BoxData[TooltipBox[\"2\", " + evil + "]]";
    EXPECT_NE(listed("Cell[" + note + ", \"Input\"]").find("evil"), std::string::npos);
    for (std::string const& words :
         {"Cell[" + note + ", \"Output\"]",
          std::string("Cell[BoxData[InterpretationBox[\"2\", evil[]]], \"Output\"]"),
          "Cell[BoxData[InterpretationBox[" + evil + ", 2]], \"Output\"]",
          std::string("Cell[TextData[{Cell[BoxData[InterpretationBox[\"2\", evil[]]]], \"3\"}], \"Text\"]"),
          "Cell[TextData[{\"1+\", Cell[" + note + "]}], \"Text\"]",
          "Cell[TextData[{\"1+\", Cell[BoxData[" + evil + "], " + tiny + "]}], \"Text\"]",
          "Cell[TextData[{\"2\", StyleBox[\"+evil[]\", " + tiny + "]}], \"Text\"]",
          std::string(R"(Cell[TextData[{"2", StyleBox["+evil[]", ShowContents->False]}], "Text"])"),
          "Cell[BoxData[RowBox[{\"2\", StyleBox[" + evil + ", " + tiny + "]}]], \"Output\"]",
          std::string(R"(Cell["evil[]", "Text"])")}) {
        const std::string text = listed(words + R"(, Cell["Only words", "Text"], Cell["1+1", "Input"])");
        const std::size_t found = text.find("evil");
        EXPECT_NE(found, text.npos) << words;
        EXPECT_LT(text.find("1+1"), found) << text;
        EXPECT_EQ(text.find("Only"), text.npos) << text;
    }
    EXPECT_EQ(listed(R"(Cell[BoxData[StyleBox[RowBox[{"f", "[", "1", "]"}], FontColor->Hue[0]]], "Input"])"),
              "f[1]\n");
    const std::string abroad =
        "Найдите все корни этого уравнения на отрезке, 请计算以下函数的导数并绘制其图形 (x)";
    const std::string words = listed("Cell[\"" + abroad + "\", \"Text\"]");
    EXPECT_NE(words.find(abroad), words.npos) << words;
    const std::string unseen =
        listed(R"(Cell[BoxData[RowBox[{"f[1]", SuperscriptBox["x", "\"max\""]}]], "Output"])");
    EXPECT_NE(unseen.find("max"), unseen.npos) << unseen;
}

// The question shows none of them, and a style sheet can bring others afterwards.
TEST_F(TrustInDocuments, IsNotGivenToDockedCells)
{
    test::connectKernels();
    const ExprRef docked = ParseStringToExpr(R"(Cell[BoxData[RowBox[{"f", "[", "1", "]"}]], "Input"])");
    own->setOwnStyle(SetCellStyleExpr(own->ownStyle(), StyleOption::DockedCells, docked.get()));
    UpdateDockedCells(*own);
    for (Cell* const cell : {own->dockedCells.first(), own->cells.first()}) {
        SelectContent(*own, *cell, 0, 1);
        EvaluateSelectedCells(*own, {.inPlace = true});
        EXPECT_EQ(HasEvaluation(*own), !cell->isDocked);
        EXPECT_TRUE(test::serveUntil([&] { return !HasEvaluation(*own); }));
    }
}

// In his own notebook nobody asks him any more, and he evaluates what he sees.
TEST_F(TrustInDocuments, IsNotNeededForPlainCharacters)
{
    const std::string gap(99, '\n'), blanks(99, ' ');
    const std::string cells[] = {
        R"(Cell[BoxData[RowBox[{"2", StyleBox["+evil", FontSize -> 0.01]}]], "Input"])",
        R"(Cell[BoxData[RowBox[{"2", AdjustmentBox["+evil", BoxMargins -> {{-60, 0}, {0, 0}}]}]], "Input"])",
        R"(Cell[BoxData[GridBox[{{"2", ")" + blanks + R"(", "evil"}}]], "Input"])",
        R"(Cell[BoxData["2)" + gap + R"(evil"], "Input"])",
        R"(Cell[BoxData["evil"], "Input", FontColor -> GrayLevel[1], CellMargins -> {{0, 0}, {0, -50}}])",
        R"(Cell["evil", "Code"])",
        R"(Cell[TextData[{"2", StyleBox["+evil", FontColor -> GrayLevel[1]]}], "Text"])",
        R"(Cell[CellGroupData[{Cell["2", "Section"], Cell["evil", "Input"]}, Closed]])",
    };
    for (std::string const& cell : cells) {
        const LiveOwner<Notebook> sent = test::makeNotebook(""),
                                  target = test::makeNotebook(R"(Cell["a", "Title"])");
        ReadNotebookText(*sent, CountedRef<StoredText>::make("Notebook[{" + cell + "}]"), foreign->origin);
        std::vector<Cell*> all;
        for (Cell& each : sent->cells)
            all.push_back(&each);
        Clipboard copied;
        copied.setCells(all);
        SelectGap(*target, *target->cells.last(), NotebookSelection::BelowCell);
        ASSERT_TRUE(PasteFromClipboard(*target, copied)) << cell;
        ASSERT_EQ(target->cells.size(), int(all.size()) + 1);
        Cell& pasted = *target->cells.last();
        const CellScope scope(pasted);
        EXPECT_TRUE(scope.shown().isPlainText()) << WriteCellText(pasted);
        const std::u16string text = TextOfCell(pasted, TextUse::Input);
        EXPECT_NE(text.find(u"evil"), text.npos) << "it shows: " << cell;
        EXPECT_LT(text.size(), 150) << ToUTF8(text);
        EXPECT_FALSE(pasted.isHidden || pasted.isOn(StyleOption::InitializationCell)) << cell;
        OptionRuleArray options;
        GetCellStyleRules(pasted.ownStyle(), EverySetOption, options);
        EXPECT_LE(options.getSize(), pasted.isOn(StyleOption::Evaluatable) ? 1 : 0) << WriteCellText(pasted);
    }
    // What he rearranges there stays as it is.
    const LiveOwner<Notebook> sent = test::makeNotebook(cells[0]);
    sent->origin = foreign->origin;
    Clipboard copied;
    copied.setCells({sent->cells.first()});
    SelectGap(*sent, *sent->cells.last(), NotebookSelection::BelowCell);
    EXPECT_TRUE(PasteFromClipboard(*sent, copied));
    EXPECT_EQ(WriteCellText(*sent->cells.last()), WriteCellText(*sent->cells.first()));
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

TEST_F(TrustInDocuments, StaysRefusedInPrograms)
{
    const auto isTrustedIn = [](std::string const& text, Notebook const& saved) {
        const LiveOwner<Notebook> program = test::makeNotebook("");
        program->origin = ContentOrigin::ofFile("/documents/a.q");
        FileFacts facts;
        ReadPackageFile(*program, text, facts);
        EXPECT_EQ(program->cells.size(), saved.cells.size()) << "the mark is no cell";
        return IsTrusted(*program);
    };
    for (ContentOriginRef const& origin : {ContentOrigin::ofUser(), foreign->origin}) {
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["Head", "Section"], Cell["f[1]", "Input"])");
        notebook->origin = origin;
        EXPECT_EQ(isTrustedIn(PackageWriter(*notebook, nullptr).write(), *notebook), IsTrusted(*notebook));
    }
    for (std::string const header : {"", "(* ::Package:: *)\n\n"}) {
        const std::string sent = header + "(* ::Section:: *)\n(*Head*)\n\n\nf[1]\n",
                          copy = downloads + "/copy.q";
        std::ofstream(downloads + "/sent.q") << sent;
        const LiveOwner<Notebook> program = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*program, downloads + "/sent.q"));
        EXPECT_EQ(PackageWriter(*program, FileOfNotebook(*program)).write(), sent) << "its place tells it";
        EXPECT_TRUE(SaveNotebookToPath(*program, copy));
        EXPECT_FALSE(isTrustedIn(ReadFileText(copy).text, *program));
        EXPECT_TRUE(SaveNotebookToPath(*program, copy));
        EXPECT_FALSE(isTrustedIn(ReadFileText(copy).text, *program)) << "when it is saved again";
        std::filesystem::remove(copy);
    }
}

// Which have no options.
TEST_F(TrustInDocuments, StaysRefusedInNotebooksOfVersion2)
{
    const std::string home = GetStartupDirectories().home = std::getenv("HOME");
    for (ContentOriginRef const& origin : {ContentOrigin::ofUser(), foreign->origin}) {
        const LiveOwner<Notebook> saved = test::makeNotebook(R"(Cell["f[1]", "Input"])"),
                                  opened = LiveOwner<Notebook>::make();
        saved->origin = origin;
        std::ofstream(home + "/old.qa") << WriteVersion2(saved->cells, [](Cell&) { return std::string(); });
        ASSERT_TRUE(ReadNotebookFile(*opened, ConvertVersion2Notebook(home + "/old.qa", {}, {})));
        EXPECT_EQ(opened->cells.size(), 1);
        EXPECT_EQ(IsTrusted(*opened), IsTrusted(*saved));
    }
}

// Who opens a table expects none.
TEST_F(TrustInDocuments, IsNotGivenToCodeInFilesThatAreCalledOtherwise)
{
    const std::string home = GetStartupDirectories().home = std::getenv("HOME");
    const std::string code = R"(Notebook[{Cell[BoxData[DynamicBox[Run[1]]], "Output"]}])";
    for (auto const& [name, text, isGiven] : {std::tuple("/data.nb", code, true),
                                              {"/notes", code, true},
                                              {"/data.csv", code, false},
                                              {"/data.json", code, false},
                                              {"/data.trk", code, false},
                                              {"/data.qif", code, false},
                                              {"/letter.rtf", code, false},
                                              {"/data.csv", "1,2\n3,4\n", true}}) {
        std::ofstream(home + name) << text;
        const LiveOwner<Notebook> opened = LiveOwner<Notebook>::make();
        ASSERT_TRUE(ReadNotebookFile(*opened, home + name)) << name;
        EXPECT_EQ(IsTrusted(*opened), isGiven) << name << ' ' << text;
        std::filesystem::remove(home + name);
    }
}

TEST_F(TrustInDocuments, IsNotGivenToFilesThatAnInputShows)
{
    test::connectKernels();
    for (std::string const name : {"/live.nb", "/live.rtf"}) {
        std::ofstream(downloads + name)
            << R"(Notebook[{Cell[BoxData[RowBox[{"words", DynamicBox[Run[1]]}]]]}])";
        const LiveOwner<Notebook> notebook =
            test::makeNotebook(R"(Cell["FrontEndExecute[FrontEnd`ImportToNotebook[EvaluationNotebook[], \")" +
                               downloads + name + R"(\"]]", "Input"])");
        EXPECT_TRUE(test::evaluateAll(*notebook));
        ASSERT_GT(notebook->cells.size(), 1);
        EXPECT_NE(TextOfCell(*notebook->cells.at(1), TextUse::Reading).find(u"words"), std::u16string::npos);
        EXPECT_FALSE(HoldsCode(*notebook->cells.at(1))) << name << WriteCellText(*notebook->cells.at(1));
    }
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

TEST_F(TrustInDocuments, IsNotGivenByAskingForAValueInATrustedNotebook)
{
    test::connectKernels();
    const std::string home = std::getenv("HOME"),
                      code = R"(CurrentValue[$FrontEnd, "PrintingStartingPageNumber"] = 77)",
                      there = R"(, {"known.nb", "t"})";
    std::ofstream(home + "/known.nb") << R"(Notebook[{Cell["a", "Text", CellTags -> "t"]}])";
    DesktopWindow* const known = OpenNotebookFile(home + "/known.nb");
    ASSERT_TRUE(known && IsTrusted(*known->notebook()));
    CellStyle* const before = GetGlobalCellStyle();
    for (std::string const& box :
         {"ValueBox[" + code + there + "]",
          "OptionValueBox[FontSize" + there + ", DisplayFunction -> ((" + code + ")&)]"})
        for (ContentOriginRef const& origin : {foreign->origin, ContentOrigin::ofUser()}) {
            const LiveOwner<Notebook> asking = test::makeNotebook("Cell[BoxData[" + box + "], \"Output\"]");
            asking->filePath = home + "/asking.nb";
            asking->origin = origin;
            LayoutCell(*asking->cells.first());
            constexpr StyleOption changed = StyleOption::PrintingStartingPageNumber;
            const bool hasRun =
                CellStyleOptionValue(GetGlobalCellStyle(), changed)->value() == MakeIntegerExpr(77);
            EXPECT_EQ(hasRun, IsTrusted(*asking)) << box;
            ApplyGlobalOptionChanges(before);
        }
    EXPECT_TRUE(CloseNotebook(*known->notebook()));
}

// The buttons of his palettes act where he types.
TEST_F(TrustInDocuments, IsNotGivenToVariablesWhereTheReadersOwnButtonsAct)
{
    for (ContentOriginRef const& origin : {foreign->origin, ContentOrigin::ofUser()}) {
        const LiveOwner<Notebook> ready = test::makeEvaluated(R"(Cell["ran = 35", "Input"])");
        const LiveOwner<Notebook> typedIn = test::makeNotebook(R"(Cell["a", "Text"])");
        typedIn->origin = origin;
        typedIn->variables().setOption(CommandOrOption::NotebookVariables,
                                       ParseStringToExpr("{x = (ran = 77)}").get());
        EvaluationContext context(*typedIn->cells.first());
        EvaluateForOption(context, ParseStringToExpr("pressed = 1").get(),
                          {.frontEndFirst = false, .withoutDependencies = true, .trusted = true});
        const LiveOwner<Notebook> after = test::makeEvaluated(R"(Cell["{pressed, ran}", "Input"])");
        EXPECT_EQ(TextOfCell(*after->cells.last(), TextUse::Reading),
                  IsTrusted(*typedIn) ? u"{1,77}" : u"{1,35}");
        test::makeEvaluated(R"(Cell["pressed =.; ran =.", "Input"])");
    }
}

TEST_F(TrustInDocuments, GivesNewNotebooksTheLooksOfATemplateWithoutItsCode)
{
    const std::string home = std::getenv("HOME");
    CellStyle* const before = GetGlobalCellStyle();
    for (std::string const& folder : {home, downloads}) {
        const std::string path = folder + "/template.nb";
        std::ofstream(path) << "Notebook[{}, PageWidth -> 300, "
                               "NotebookEventActions -> {\"KeyDown\" :> Run[1]}]";
        ApplyGlobalOptionChanges(
            SetCellStyleExpr(before, StyleOption::DefaultNotebook, MakeStringExpr(path).get()));
        const LiveOwner<Notebook> made = LiveOwner<Notebook>::make();
        FollowDefaultNotebook(*made);
        EXPECT_TRUE(CellStyleSetsOption(made->ownStyle(), StyleOption::PageWidth)) << path;
        EXPECT_EQ(HoldsCode(*made), folder == home) << path;
    }
    ApplyGlobalOptionChanges(before);
}

// The reader may send the copy back.
TEST_F(TrustInDocuments, IsNeededForOtherFilesInPublishedCopies)
{
    const std::string home = std::getenv("HOME"), diary = home + "/diary.nb",
                      beside = downloads + "/sheet.nb";
    std::ofstream(diary)
        << R"(Notebook[{Cell["a text", "Text"], Cell[StyleData["Secret"], FontSize -> 20]}])";
    std::ofstream(beside) << "Notebook[{Cell[StyleData[StyleDefinitions -> \"" + diary + "\"]]}]";
    for (Notebook* const notebook : {own.get(), foreign.get()})
        for (std::string const& sheet : {diary, "../" + diary, std::string("sheet.nb")}) {
            notebook->setStyleDefinitions(MakeStringExpr(sheet).get());
            HoldStyleSheets(*notebook, downloads);
            const bool isHeld =
                ExprToString(notebook->getStyleDefinitions()).find("Secret") != std::string::npos;
            EXPECT_EQ(isHeld, notebook == own.get() && sheet == diary) << sheet;
        }
}

// Wherever in its file it stands: what one reader passes over another one may find.
TEST_F(TrustInDocuments, IsNotGivenToCodeOfAStyleSheetThatIsKeptOrPublished)
{
    const std::string home = std::getenv("HOME"), path = downloads + "/sent.nb", kept = home + "/kept.nb";
    const std::string
        cell = R"(Cell[StyleData["Notebook"], DockedCells -> {Cell[BoxData[DynamicBox[Run[1]]]]}])",
        code = "{" + cell + "}", looks = R"(Notebook[{Cell[StyleData["Section"], FontSize -> 41]}])",
        header = "\n(*CacheID: 234*)\n";
    for (std::string const& text :
         {"Notebook[" + code + "]", "Sheet[" + code + "," + header + looks + "]",
          "Notebook[" + code + "]" + header + looks, looks + header + "Notebook[" + code + "]",
          looks + "(**)Notebook[" + code + "]", "{" + code + "," + header + looks + "}",
          "Notebook[{Cell[StyleData[\"Section\"], FontSize -> 41]} ~Join~ " + code + "]",
          "Notebook[{Cell[RawData[" + ExprToString(MakeStringExpr(cell).get()) + "], \"Text\"]}]",
          "(*NotebookFileLineBreakTest*)\nNotebookFileLineBreakTest (*)" + header + looks + "(*)\n*)" +
              code}) {
        SCOPED_TRACE(text);
        std::ofstream(path) << text;
        std::filesystem::remove(kept);
        const LiveOwner<Notebook> user = test::makeNotebook(R"(Cell["a", "Section"])");
        if (CopyNotebookFile(path, kept)) {
            const std::string copy = ReadFileText(kept).text;
            const ExprRef whole = ParseStringToExpr(copy);
            EXPECT_TRUE(IsMarkedAsForeign(copy) || IsHarmless(*whole)) << copy;
            StyleSheet const* const sheet = OpenStyleSheet(kept);
            for (StyleDefinition const& definition : sheet->definitions())
                EXPECT_TRUE(!definition.style || StyleWithoutCode(definition.style) == definition.style);
        }
        for (std::string const& named : {path, kept}) {
            user->setStyleDefinitions(MakeStringExpr(named).get());
            HoldStyleSheets(*user, home);
            EXPECT_FALSE(HoldsCode(*user)) << ExprToString(user->getStyleDefinitions());
        }
    }
    std::filesystem::remove(kept);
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
