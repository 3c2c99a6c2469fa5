// A kernel that sends anything, in any order, and goes away in the middle: its own work is lost, nothing
// else.
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/ErrorScopes.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/System/CallbackTimer.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Dynamic/KernelValues.h"
#include "Kernels/InterruptProtocol.h"
#include "Kernels/KernelService.h"
#include "Kernels/Launch/LaunchKernel.h"
#include "Kernels/Output/InputDialog.h"
#include "Kernels/Output/MessagesWindow.h"
#include "Kernels/Output/PrintedText.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ServedPackets.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Platform/EventLoop.h"
#include "Support/Evaluating.h"
#include "Support/PlainMainLoop.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>
#include <random>

namespace {

constexpr char const* WidePicture =
    "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 400 100\n0 0 moveto 400 100 lineto stroke\n";

// The test is the kernel: what it puts on its end of the link, the program serves.
class PretendedKernel
{
public:
    explicit PretendedKernel(char const* name = "Pretended")
    {
        char const* const listen[] = {"-linkmode", "listen"};
        int error = 0;
        end.reset(SYOpenInEnv(ExprLinkEnvironment(), 2, listen, &error));
        Kernel& made = AddKernel(InternText(name));
        made.links.main.link =
            OpenKernelLink({"-linkmode", "connect", "-linkname", SYLinkName(end.get())}, error);
        kernel = made;
        test::eventually([&] { return SYReady(end.get()) && SYReady(made.links.main.get()); });
        SYConnect(end.get());
        made.links.isConnected = SYConnect(made.links.main.get());

        made.promptPlace = PromptPlace::Unknown; // its first prompt has come
    }
    PretendedKernel(Notebook& notebook) : PretendedKernel()
    {
        auto task = std::make_unique<KernelTask>();
        task->kind = KernelTask::WholeCell{};
        task->place = {notebook, notebook.cells.first()};
        task->isStarted = true;
        AddTask(kernel->root, std::move(task));
    }
    ~PretendedKernel()
    {
        if (kernel)
            RemoveKernel(*kernel);
    }

    void send(ExprRef const& packet)
    {
        packet->putToLink(end.get());
        SYEndPacket(end.get());
        SYFlush(end.get());
    }
    // What comes back for a packet inside of a CallPacket.
    std::string ask(std::string const& packet)
    {
        send(MakeFunctionExpr("CallPacket", ParseStringToExpr(packet)));
        for (int turn = 0; turn < 1000 && kernel && !SYReady(end.get()); ++turn)
            ServiceKernels();
        if (!SYReady(end.get()))
            return "nothing";
        const ExprRef answer = ReadExprFromLink(end.get());
        return answer && answer->hasHead("ReturnPacket") ? answer->part(1)->debugPrint() : "no ReturnPacket";
    }
    int countAnswers()
    {
        serve();
        int answers = 0;
        while (SYReady(end.get())) {
            const ExprRef sent = ReadExprFromLink(end.get());
            if (!sent)
                break;
            answers += sent->hasHead("ReturnPacket");
        }
        return answers;
    }
    // Says for each input and for each request what the signs stand for, and a text for any other: >, the
    // next prompt; =, the input itself as its answer; r, a ReturnPacket; p, a picture four times as wide as
    // high.
    void evaluate(Notebook& notebook, std::string const& toInput, std::string const& toRequest)
    {
        EvaluateSelectedCells(notebook, {.wholeNotebook = true});
        const auto isDone = [&] {
            while (SYReady(end.get()))
                if (const ExprRef asked = ReadExprFromLink(end.get()))
                    answer(*asked, asked->hasHead("EvaluatePacket") ? toRequest : toInput);
            return !HasEvaluation(notebook);
        };
        EXPECT_TRUE(test::serveUntil(isDone)) << toInput << ", " << toRequest;
    }
    void answer(ExprObject const& asked, std::string const& signs)
    {
        for (const char sign : signs)
            send(sign == '>'   ? MakeFunctionExpr("InputNamePacket", MakeStringExpr("Next: "))
                 : sign == '=' ? MakeFunctionExpr("ReturnInputFormPacket", ExprRef(asked.part(1)))
                 : sign == 'r' ? MakeFunctionExpr("ReturnPacket", MakeSymbolExpr("Null"))
                 : sign == 'p' ? MakeFunctionExpr("DisplayEndPacket", MakeStringExpr(WidePicture))
                               : MakeFunctionExpr("TextPacket", MakeStringExpr(std::string(1000, sign))));
    }
    void serve()
    {
        for (int turn = 0; turn < 3; ++turn)
            ServiceKernels();
    }

    SYLinkHandle end;
    KernelRef kernel;
};

std::string textOf(Cell& cell)
{
    return ToUTF8(CellScope(cell).shown().asText(TextUse::Input));
}

void closeDialogs()
{
    for (ItemDialog* const dialog : OpenDialogs())
        dialog->close();
}

class RandomArguments
{
public:
    explicit RandomArguments(unsigned seed) : numbers(seed) {}

    ExprRef next(int depth = 0)
    {
        static char const* const words[] = {"\"text\"",
                                            "\"\"",
                                            "x",
                                            "Null",
                                            "$Failed",
                                            "True",
                                            "3",
                                            "-7",
                                            "10^30",
                                            "2.5",
                                            "{}",
                                            "All",
                                            "After",
                                            "InputNotebook[]",
                                            "EvaluationNotebook[]",
                                            "NotebookObject[$FrontEnd, 99999]",
                                            "NotebookObject[$FrontEnd]",
                                            "EvaluationCell[]",
                                            "CellObject[x, 1]",
                                            "NotebookInterfaceObject[49]",
                                            "NotebookSelection[]",
                                            "BoxData[\"1\"]",
                                            "BoxData[]",
                                            "Cell[]",
                                            "Cell[\"a\", \"Text\"]",
                                            "Cell[BoxData[FractionBox[\"1\"]], \"Output\"]",
                                            "GeneratedCell -> True",
                                            "Background -> 3",
                                            "Rule[1]",
                                            "AutoScroll -> False",
                                            "Notebook[{}]",
                                            "FrontEndResource[]",
                                            "Next",
                                            "Cell",
                                            "\"Editable\"",
                                            "\"StyleSheetPath\""};
        if (depth < 3 && numbers() % 5 == 0)
            return MakeListExpr(next(depth + 1), next(depth + 1));
        return ParseStringToExpr(words[numbers() % std::size(words)]);
    }
    int below(int bound) { return int(numbers() % unsigned(bound)); }

private:
    std::minstd_rand numbers;
};

// Each once, but those that start and end kernels or wait for somebody.
std::vector<PacketCommand> shuffledPackets(RandomArguments& random)
{
    constexpr PacketCommand left[] = {PacketCommand::EvaluatorQuit, PacketCommand::EvaluatorStart,
                                      PacketCommand::ExperimentalInputMouseCoordinatesPacket,
                                      PacketCommand::ForwardEvaluate, PacketCommand::OpenParallelLinksPacket};
    std::vector<PacketCommand> packets;
    for (int number = 1; number < PacketCommandCount; ++number)
        if (std::ranges::find(left, PacketCommand(number)) == std::end(left))
            packets.insert(packets.begin() + random.below(int(packets.size()) + 1), PacketCommand(number));
    return packets;
}

}

TEST(HostileKernel, AnyArgumentsInAnyOrder)
{
    const std::filesystem::path folder = std::filesystem::current_path();
    std::filesystem::current_path(std::getenv("HOME")); // files are written too
    char const* const given = std::getenv("SEED");
    const unsigned seed = given ? unsigned(std::atoi(given)) : 1;
    NoDialogMode = true;
    const auto others = test::makeNotebook(R"(Cell["Untouched", "Text"])");
    for (unsigned run = seed; run < seed + 12; ++run) {
        SCOPED_TRACE(run);
        const auto notebook = test::makeNotebook(R"(
            Cell[BoxData["1+1"], "Input"], Cell["After", "Text"],
            Cell[BoxData[RowBox[{CheckboxBox[True], OpenerBox[True], SliderBox[0.5]}]], "Output"])");
        PretendedKernel pretended(*notebook);
        RandomArguments arguments(run);
        for (const PacketCommand packet : shuffledPackets(arguments)) {
            std::vector<ExprRef> parts;
            for (int count = (int(packet) + int(run)) % 7; count > 0; --count)
                parts.push_back(arguments.next());
            ExprRef sent = MakeFunctionExpr(MakeSymbolExpr(PacketName(packet)), std::span(parts));
            const bool isCall = arguments.below(2) == 0;
            pretended.send(isCall ? MakeFunctionExpr("CallPacket", sent) : sent);
            const bool isAnswered = isCall || packet == PacketCommand::CallPacket ||
                                    (packet == PacketCommand::EvaluatePacket && !parts.empty());
            EXPECT_EQ(pretended.countAnswers(), isAnswered) << sent->debugPrint();
            if (!pretended.kernel)
                break;
        }
        EXPECT_TRUE(pretended.kernel) << "it was closed for what it has sent";
        if (run % 2)
            pretended.end.reset(); // in the middle of whatever it was
        pretended.serve();
        closeDialogs();
    }
    AbandonAllNotebooks(); // that the packets have opened
    NoDialogMode = false;
    std::filesystem::current_path(folder);
    EXPECT_EQ(test::cellsText(*others), "    ----\n    Cell[\"Untouched\", \"Text\"]\n");
}

// Whoever calls gets exactly one answer, whatever is wrong with the packet.
TEST(HostileKernel, EveryCallIsAnsweredOnce)
{
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input"])");
    PretendedKernel pretended(*notebook);
    constexpr std::pair<char const*, char const*> cases[] = {
        {"VersionNumber[]", "6."},
        {"NotebookGet[]", "$Failed"},
        {"NotebookGet[NotebookObject[$FrontEnd, 99999]]", "$Failed"},
        {"NotebookClose[]", "Null"},
        {"NoSuchPacket[1, 2]", "Null"},
        {"NotebookSaveAs[x]", "Null"},
        {"NotebookSave[EvaluationNotebook[], \"/no such folder/a.nb\"]", "$Failed"},
        {"NotebookPrint[EvaluationNotebook[], \"/no such folder/a.pdf\"]", "$Failed"},
        {"NotebookSave[NotebookObject[$FrontEnd, 99999]]", "$Failed"},
        {"NotebookPrint[NotebookObject[$FrontEnd, 99999], \"/tmp/a.pdf\"]", "$Failed"},
        {"EvaluatePacket[1 + 2]", "3"},
        {"CompoundExpression[VersionNumber[], Null, Version[], VersionNumber[]]", "6."},
        {"CompoundExpression[VersionNumber[], Null]", "Null"},
        {"FrontEnd`Options[5]", "$Failed"},
        {"FrontEnd`FindFileOnPath[\"a\", \"Editable\"]", "$Failed"},
        {"CallPacket[VersionNumber[]]", "ReturnPacket[6.]"},
    };
    for (auto const& [packet, answer] : cases)
        EXPECT_EQ(pretended.ask(packet), answer) << packet;
    EXPECT_FALSE(SYReady(pretended.end.get()));
}

// Wherever a kernel says its prompts.
TEST(HostileKernel, EachInputHasItsOwnAnswer)
{
    constexpr char const* manners[][2] = {
        {"=>", "r"}, {">=", "r"}, {"=>>", "r"}, {"=>", "r>"}, {">=>", ">r>"}};
    for (auto const& [toInput, toRequest] : manners) {
        SCOPED_TRACE(std::string(toInput) + ", " + toRequest);
        PretendedKernel pretended;
        const auto notebook = test::makeNotebook(R"(
            Cell["one", "Input", Evaluator -> "Pretended"], Cell["two", "Input", Evaluator -> "Pretended"],
            Cell["three", "Input", Evaluator -> "Pretended"])");
        pretended.evaluate(*notebook, toInput, toRequest);
        std::string shown;
        for (Cell& cell : notebook->cells)
            shown += textOf(cell) + ' ';
        EXPECT_EQ(shown, "one one two two three three ");
    }
}

// The second came in the place of the first, for whose answer the kernel waited.
TEST(HostileKernel, EachQuestionIsAnswered)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    const bool isSilent = std::exchange(NoDialogMode, false);
    for (char const* const question : {"first", "second", "third"})
        pretended.send(MakeFunctionExpr("InputStringPacket", MakeStringExpr(question)));
    pretended.serve();
    ItemDialog* const dialog = QuestionOf(*pretended.kernel, DialogID::KernelInput);
    ASSERT_TRUE(dialog);
    UpdateDialogTitles(dialog->owner()); // as when the notebook is saved
    EXPECT_EQ(dialog->getTitle().toUTF8(), "Pretended Input Requested") << "short enough to be read";
    for (char const* const question : {"first", "second", "third"}) {
        EXPECT_TRUE(dialog->isVisible());
        EXPECT_EQ(dialog->item(KernelInputItem::Question).text().toUTF8(), question);
        dialog->cancel();
        ASSERT_TRUE(test::eventually([&] { return SYReady(pretended.end.get()); }));
        EXPECT_EQ(ReadExprFromLink(pretended.end.get())->debugPrint(), R"(TextPacket[""])");
    }
    EXPECT_FALSE(dialog->isVisible());
    CloseInputDialog(*pretended.kernel);
    NoDialogMode = isSilent;
}

// It got "" and went on, perhaps to delete what has that name.
TEST(HostileKernel, AQuestionThatIsClosedWithItsNotebookEndsTheEvaluation)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    static int heard;
    heard = 0;
    SYSetMessageHandler(pretended.end.get(), [](SYLink*, int message, int) { heard = message; });
    const bool isSilent = std::exchange(NoDialogMode, false);
    pretended.send(MakeFunctionExpr("InputStringPacket", MakeStringExpr("Which one?")));
    pretended.serve();
    closeDialogs();
    NoDialogMode = isSilent;
    ASSERT_TRUE(test::eventually([&] { return SYReady(pretended.end.get()); }));
    EXPECT_EQ(heard, SYMessageAbort) << "before the answer";
}

// A value that a slider sets may make the kernel ask, while the program waits for the kernel.
TEST(HostileKernel, AQuestionCanBeAnsweredWhileTheProgramWaits)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended;
    pretended.kernel->isReadyForDynamics = true;
    const bool isSilent = std::exchange(NoDialogMode, false);
    pretended.send(MakeFunctionExpr("InputStringPacket", MakeStringExpr("Really?")));
    bool isAnswered = false;
    const CallbackTimer answering(0, false, [&](CallbackTimer&) {
        ItemDialog* const dialog = QuestionOf(*pretended.kernel, DialogID::KernelInput);
        isAnswered = dialog && dialog->modality() == WindowModality::Application;
        if (dialog)
            dialog->cancel();
        pretended.send(ParseStringToExpr("ReturnPacket[7]"));
    });
    const ExprRef answer = EvaluateAtOnce(pretended.kernel, {*notebook, nullptr}, ParseStringToExpr("f[]"));
    NoDialogMode = isSilent;
    EXPECT_TRUE(isAnswered);
    EXPECT_EQ(answer ? answer->debugPrint() : "", "7");
}

// Help, completions and pasted formulas ask it.
TEST(HostileKernel, OneThatNeverStartsHoldsNobodyUp)
{
    const auto notebook = test::makeNotebook(
        R"(Cell["one", "Input", Evaluator -> "Pretended", DynamicEvaluationTimeout -> 0.05])");
    PretendedKernel pretended(*notebook);
    pretended.kernel->currentTask()->isUsersAct = false;
    ASSERT_FALSE(IsStarted(pretended.kernel));
    const EvaluationContext context(*notebook->cells.first());
    const ExprRef question = ParseStringToExpr("f[]");
    EXPECT_FALSE(GetEvaluationServices().evaluateAndWait(context, question.get(), CodeAuthor::Program));
    EXPECT_FALSE(SYReady(pretended.end.get()));
}

TEST(HostileKernel, TheUserHearsOfAResultThatIsNone)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    pretended.send(ParseStringToExpr("ReturnInputFormPacket[3]"));
    pretended.serve();
    EXPECT_EQ(GetLastError().number, MessageNumber(TextResource::packetFailed));
    EXPECT_EQ(GetLastError().kind, MessageKind::Warning);
}

TEST(HostileKernel, WhatNoInputHasAskedForHasNoNameOfOne)
{
    PretendedKernel pretended;
    for (char const* const packet : {R"(InputNamePacket["In[6]:= "])", R"(TextPacket["printed"])",
                                     R"(MessagePacket[a, "b"])", R"(TextPacket["warned"])"})
        pretended.send(ParseStringToExpr(packet));
    pretended.serve();
    std::string labels;
    for (Cell& cell : MessagesNotebook().cells)
        labels += textOf(cell) + ToUTF8(cell.label) + ' ';
    EXPECT_TRUE(labels.ends_with("printed warned ")) << labels;
}

// A report that is made at night goes on, and says what it was asked.
TEST(HostileKernel, AQuestionThatNobodySeesIsAnsweredAndTold)
{
    const bool wasSilent = std::exchange(NoDialogMode, true);
    const struct
    {
        char const *packet, *answer, *told;
    } questions[] = {
        {R"(InputPacket["How many?"])", R"(EnterTextPacket["Abort[]"])", "How many? [Cancel]"},
        {R"(InputStringPacket["Your name?"])", R"(TextPacket[""])", "Your name? [Cancel]"},
        {R"(MenuPacket[1, "Interrupt> "])", R"("c")", "Your name? [Cancel]"},
    };
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    for (auto const& [packet, answer, told] : questions) {
        pretended.send(ParseStringToExpr(packet));
        pretended.serve();
        ASSERT_TRUE(test::eventually([&] {
            ServiceKernels();
            return SYReady(pretended.end.get());
        })) << packet;
        EXPECT_EQ(ReadExprFromLink(pretended.end.get())->debugPrint(), answer);
        EXPECT_EQ(GetLastError().text, told);
    }
    NoDialogMode = wasSilent;
}

TEST(HostileKernel, AWindowWithoutTitleTellsThatItsNotebookIsEvaluated)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    notebook->setOwnStyle(SetCellStyleString(notebook->ownStyle(), StyleOption::WindowTitle, "None"));
    const CountedRef<NotebookWindow> window = CountedRef<NotebookWindow>::make(*notebook);
    PretendedKernel pretended;
    EvaluateSelectedCells(*notebook, {.wholeNotebook = true});
    const std::string object = "NotebookObject[$FrontEnd, " + std::to_string(notebook->number) + "]";
    const std::string told = pretended.ask("NotebookInformation[" + object + "]");
    EXPECT_NE(told.find("(Running"), told.npos) << told;
}

// Timers may fire early, as those of this loop do. A kernel that was just not listening was never told again.
TEST(HostileKernel, IsToldToStopUntilItDoes)
{
    test::PlainMainLoop loop;
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    static int passes;
    static constexpr IdleTask serve[] = {{[] {
        ++passes;
        ServiceKernels();
    }}};
    SetIdleTasks(serve);
    DoIdleTasks();
    passes = 0;
    AbortEvaluation(*pretended.kernel);
    pretended.kernel->interrupt.unheardMessages = InterruptProtocol::PatientMessages - 1;
    loop.runFor(1);
    EXPECT_GE(passes, 5);
    EXPECT_EQ(GetLastError().number, MessageNumber(TextResource::kernelDoesNotStop));
    SetIdleTasks({});
}

// What waited behind the request woke the program again and again, and kept a core busy.
TEST(HostileKernel, RestsWhileADialogOfItsRequestStands)
{
    test::connectKernels();
    test::PlainMainLoop loop;
    static test::PlainMainLoop* running;
    static int passes, dialogs;
    running = &loop;
    passes = dialogs = 0;
    static constexpr auto standForAWhile = [](CommandCall&) {
        const int before = passes;
        int turns = 0;
        running->runUntil([&] { return ++turns > 100; });
        EXPECT_LT(passes - before, 5);
        return ++dialogs > 0;
    };
    static constexpr CommandHandler dialog[] = {{CommandOrOption::OpenURL, standForAWhile}};
    [[maybe_unused]] static const bool isAdded = (AddCommandHandlers(dialog), true);
    static constexpr IdleTask tasks[] = {{[] { ++passes; }}, {ServiceKernels}};
    SetIdleTasks(tasks);
    DoIdleTasks(); // what others have asked for
    PretendedKernel pretended;
    ASSERT_TRUE(WatchKernelLink(pretended.kernel->links.main));
    for (int request = 0; request < 3; ++request)
        pretended.send(ParseStringToExpr(R"(CallPacket[FrontEnd`FrontEndToken["OpenURL"]])"));
    EXPECT_TRUE(loop.runUntil([] { return dialogs == 3; })) << "what waited is served then";
    SetIdleTasks({});
}

// Who has started the program and prints a notebook wants it with the values that are on their way.
TEST(HostileKernel, LeadsTheProgramOnlyBetweenQuestions)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input"])");
    PretendedKernel leading(ParentKernelName), asked;
    leading.send(MakeFunctionExpr("CallPacket", ParseStringToExpr("VersionNumber[]")));
    ASSERT_TRUE(test::eventually([&] { return SYReady(leading.kernel->links.main.get()); }));
    const auto waitFor = [](PretendedKernel const& kernel) {
        int turns = 0;
        WaitForKernel(kernel.kernel, {}, [&] { return ++turns > 5; });
    };
    waitFor(asked);
    EXPECT_FALSE(SYReady(leading.end.get()));
    waitFor(leading);
    EXPECT_TRUE(test::eventually([&] { return SYReady(leading.end.get()); }));
}

// Scripts ask for the notebook in front.
TEST(HostileKernel, BringsMessagesToTheFrontOnlyForPeople)
{
    test::connectKernels();
    DesktopWindow& window = *MessagesNotebook().window();
    for (bool const isSilent : {true, false}) {
        window.setVisible(false);
        const bool wasSilent = std::exchange(NoDialogMode, isSilent);
        EXPECT_TRUE(InsertMessageCell(MakeStringExpr("odd"), false));
        NoDialogMode = wasSilent;
        EXPECT_EQ(window.isVisible(), !isSilent);
    }
    window.setVisible(false);
}

// Also where a line joins the one before.
TEST(HostileKernel, WritesMessagesThatNobodyHasToSave)
{
    PretendedKernel pretended;
    Notebook& messages = MessagesNotebook();
    for (std::string const word : {"first", "second"}) {
        pretended.send(MakeFunctionExpr("TextPacket", MakeStringExpr(word + "\n")));
        EXPECT_TRUE(test::serveUntil([&] {
            FlushPendingOutput(*pretended.kernel);
            return !messages.cells.isEmpty() &&
                   textOf(*messages.cells.last()).find(word) != std::string::npos;
        }));
        EXPECT_FALSE(messages.isModified()) << word;
    }
    EXPECT_EQ(textOf(*messages.cells.last()), "first\nsecond");
}

// What a program prints it may have read on some page.
TEST(HostileKernel, PrintsNoWordsThatComeAliveWhenTheNotebookIsOpenedAgain)
{
    for (char const* const packet : {"TextPacket", "ReturnInputFormPacket", "ReturnTextPacket"}) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["read", "Input"])");
        PretendedKernel pretended(*notebook);
        pretended.send(MakeFunctionExpr(
            packet, MakeStringExprFromUnicode(u"a \uF7C1\uF7C9\uF7C8DynamicBox[Run[1]]\uF7C0 b")));
        EXPECT_TRUE(test::serveUntil([&] {
            FlushPendingOutput(*pretended.kernel);
            return notebook->cells.size() == 2;
        }));
        const LiveOwner<Notebook> opened = test::makeNotebook(WriteCellText(*notebook->cells.last()));
        EXPECT_EQ(ToUTF8(TextOfCell(*opened->cells.first(), TextUse::Reading)),
                  "a \\!\\(\\*DynamicBox[Run[1]]\\) b")
            << packet;
    }
}

TEST(HostileKernel, LabelsNoCellAsAnInputThatLooksLikeAnAnswer)
{
    constexpr char const* labels[][2] = {{R"(ExpressionPacket[Cell["a", "Output"]])", ""},
                                         {R"(ExpressionPacket[Cell["a", "Print"]])", "In[3]:="},
                                         {R"(ReturnExpressionPacket[Cell["a", "Output"]])", "Out[3]="}};
    for (auto const& [packet, label] : labels) {
        const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["read", "Input"])");
        PretendedKernel pretended(*notebook);
        pretended.kernel->output.inputName = "In[3]:= ";
        pretended.kernel->output.outputName = "Out[3]= ";
        pretended.send(ParseStringToExpr(packet));
        EXPECT_TRUE(test::serveUntil([&] { return notebook->cells.size() == 2; }));
        EXPECT_EQ(ToUTF8(notebook->cells.last()->label), label) << packet;
    }
}

TEST(HostileKernel, ProgressThatGoesLeavesThePlaceForTheNextInput)
{
    const LiveOwner<Notebook> notebook = test::makeNotebook(R"(Cell["wait", "Input"])");
    SelectGapBefore(*notebook, nullptr);
    PretendedKernel pretended(*notebook);
    for (std::string const packet : {"PrintTemporaryPacket[]", "TextPacket[\"half\"]"})
        pretended.send(ParseStringToExpr(packet));
    EXPECT_TRUE(test::serveUntil([&] { return notebook->cells.size() == 2; }));
    pretended.send(ParseStringToExpr("InputNamePacket[\"Next: \"]"));
    EXPECT_TRUE(test::serveUntil([&] { return notebook->cells.size() == 1; }));
    EXPECT_TRUE(notebook->selection.isGap());
}

TEST(HostileKernel, PalettesAreSmallWindows)
{
    PretendedKernel pretended;
    for (const bool isNotebook : {false, true}) {
        pretended.send(ParseStringToExpr(
            isNotebook ? R"(CreatePalettePacket[Notebook[{Cell["a", "Text"]}, Editable -> True]])"
                       : R"(CreatePalettePacket[Cell["a", "Text"]])"));
        pretended.serve();
        const std::vector<DesktopWindow*> made = MatchingWindows(PaletteWindows);
        ASSERT_EQ(made.size(), 1U);
        Notebook& palette = *made.front()->notebook();
        EXPECT_FALSE(GetCellStyleBool(palette.style(), StyleOption::WindowToolbars));
        EXPECT_EQ(palette.isOn(StyleOption::Editable), isNotebook) << "its own options";
        EXPECT_STREQ(EvaluatorAt(LivePlace(palette, nullptr)), "Pretended")
            << "which gets the clicks on its buttons";
        EXPECT_TRUE(CloseNotebook(palette));
    }
}

TEST(HostileKernel, NotebooksBelongToTheKernelThatMakesThem)
{
    PretendedKernel pretended;
    const std::pair<std::string, char const*> cases[] = {
        {"FrontEnd`NotebookCreate[]", "Pretended"},
        {R"(FrontEnd`NotebookPut[Notebook[{Cell["a", "Text"]}]])", "Pretended"},
        {R"(FrontEnd`NotebookPut[Notebook[{Cell["a", "Text"]}, Evaluator -> "Local"]])", "Local"}};
    for (auto const& [packet, kernel] : cases) {
        pretended.send(ParseStringToExpr(packet));
        pretended.serve();
        Notebook* const made = WindowNotebook(GetFrontDocumentWindow());
        ASSERT_TRUE(made) << packet;
        EXPECT_STREQ(EvaluatorAt(LivePlace(*made, nullptr)), kernel) << packet;
        EXPECT_TRUE(CloseNotebook(*made));
    }
}

// An evaluation that never stops writing takes no more than its share of the memory, and its result still
// comes.
TEST(HostileKernel, OutputHasAnEnd)
{
    const std::size_t most = std::exchange(TaskOutputLimit, 20'000);
    PretendedKernel pretended;
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    pretended.evaluate(*notebook, std::string(1000, 'x') + "=>", "r");
    std::size_t size = 0;
    for (Cell& cell : notebook->cells)
        size += textOf(cell).size();
    EXPECT_GT(size, 20'000U);
    EXPECT_LT(size, 25'000U);
    EXPECT_EQ(textOf(*notebook->cells.last()), "one");
    TaskOutputLimit = most;
}

// All that was on its way was shown first, for minutes.
TEST(HostileKernel, WritesLittleMoreOnceItWasStopped)
{
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"])");
    PretendedKernel pretended(*notebook);
    AbortEvaluation(*pretended.kernel);
    pretended.answer(*MakeFunctionExpr("EnterTextPacket", MakeStringExpr("1")),
                     "a" + std::string(100, 'x') + "=>");
    ASSERT_TRUE(test::serveUntil([&] { return !pretended.kernel->currentTask(); }));
    std::string all;
    for (Cell& cell : notebook->cells)
        all += textOf(cell) + '|';
    EXPECT_TRUE(all.starts_with("one|aaa")) << "its last words";
    EXPECT_LT(all.size(), 2 * StoppedOutputLimit);
    EXPECT_TRUE(all.ends_with("left out.|1|"))
        << all.substr(all.size() - std::min<std::size_t>(all.size(), 100));
}

TEST(HostileKernel, WhatTheMemoryCannotHoldIsRefused)
{
    int free = 0;
    while (!AnswerToUnserved(PacketCommand(free)))
        ++free;
    static bool isMemoryFull;
    isMemoryFull = true;
    const auto run = [](PacketCall&) {
        if (isMemoryFull)
            throw std::bad_alloc();
    };
    static PacketHandler large[1];
    large[0] = {PacketCommand(free), run, 0, true};
    AddPacketHandlers(large);
    PretendedKernel pretended;
    EXPECT_EQ(pretended.ask(std::string("FrontEnd`") + PacketName(PacketCommand(free)) + "[]"), "$Failed");
    isMemoryFull = false; // the other tests find the packet without an answer, as it was
}

// It takes the place that the user has given the old one, not its shape.
TEST(HostileKernel, NewPicturesAreNotDistorted)
{
    PretendedKernel pretended;
    const auto notebook = test::makeNotebook(R"(Cell["one", "Input", Evaluator -> "Pretended"],
        Cell[GraphicsData["PostScript", "%!PS"], "Graphics", GeneratedCell -> True, CellAutoOverwrite -> True,
            ImageSize -> {100, 100}])");
    for (int times = 0; times < 2; ++times) {
        pretended.evaluate(*notebook, "pp>", "r");
        ASSERT_EQ(notebook->cells.size(), 3);
        for (Cell* cell = notebook->cells.first()->node().next; cell; cell = cell->node().next) {
            LayoutCell(*cell);
            const CellScope scope(*cell);
            const Rect frame = static_cast<PictureContent&>(*scope.native()).pictureFrame();
            EXPECT_EQ(FixCoordToPoints(frame.width()), 200);
            EXPECT_EQ(FixCoordToPoints(frame.height()), 50);
        }
    }
}
