// A kernel that sends anything, in any order, and goes away in the middle: its own work is lost, nothing
// else.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Kernels/KernelService.h"
#include "Kernels/Packets/PacketCall.h"
#include "Options/CommandTable.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Support/Evaluating.h"
#include "Synaptor/Handles.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The test is the kernel: what it puts on its end of the link, the program serves.
class PretendedKernel
{
public:
    explicit PretendedKernel(Notebook& notebook)
    {
        char const* const listen[] = {"-linkmode", "listen"};
        int error = 0;
        end.reset(SYOpenInEnv(ExprLinkEnvironment(), 2, listen, &error));
        Kernel& made = AddKernel("Pretended");
        made.links.main.link =
            OpenKernelLink({"-linkmode", "connect", "-linkname", SYLinkName(end.get())}, error);
        kernel = made;
        for (int tries = 0; tries < 1000 && !(SYReady(end.get()) && SYReady(made.links.main.get())); ++tries)
            usleep(1000);
        SYConnect(end.get());
        made.links.isConnected = SYConnect(made.links.main.get());

        auto task = std::make_unique<KernelTask>();
        task->kind = TaskKind::Cell;
        task->place = {notebook, notebook.cells.first()};
        task->isStarted = true;
        AddTask(made.root, std::move(task));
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
    void serve()
    {
        for (int turn = 0; turn < 3; ++turn)
            ServiceKernels();
    }

    SYLinkHandle end;
    KernelRef kernel;
};

void closeDialogs()
{
    for (NoteDialog* const dialog : OpenDialogs())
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
                                            "Cell"};
        if (depth < 3 && numbers() % 5 == 0)
            return MakeListExpr(next(depth + 1), next(depth + 1));
        return ParseStringToExpr(words[numbers() % std::size(words)]);
    }
    int below(int bound) { return int(numbers() % unsigned(bound)); }

private:
    std::minstd_rand numbers;
};

// These end the program or wait for the user by their nature.
bool isServedElsewhere(PacketCommand packet)
{
    static constexpr PacketCommand left[] = {PacketCommand::UndocumentedHangFrontEndPacket,
                                             PacketCommand::UndocumentedCrashFrontEndPacket,
                                             PacketCommand::EvaluatorQuit,
                                             PacketCommand::EvaluatorStart,
                                             PacketCommand::OpenParallelLinksPacket,
                                             PacketCommand::FileBrowse,
                                             PacketCommand::DirectoryBrowse,
                                             PacketCommand::ChooseColor,
                                             PacketCommand::FrontEndToken};
    return std::ranges::find(left, packet) != std::end(left);
}

}

TEST(HostileKernel, AnyArgumentsInAnyOrder)
{
    test::connectKernels();
    const std::filesystem::path folder = std::filesystem::current_path();
    std::filesystem::current_path(std::getenv("HOME")); // files are written too
    char const* const given = std::getenv("SEED");
    const unsigned seed = given ? unsigned(std::atoi(given)) : 1;
    NoDialogMode = true;
    const auto others = test::makeNotebook(R"(Cell["Untouched", "Text"])");
    for (unsigned run = seed; run < seed + 12; ++run) {
        SCOPED_TRACE(run);
        const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input"], Cell["After", "Text"])");
        PretendedKernel pretended(*notebook);
        RandomArguments arguments(run);
        for (int i = 0; i < 150 && pretended.kernel; ++i) {
            const auto packet = PacketCommand(1 + arguments.below(PacketCommandCount - 1));
            if (isServedElsewhere(packet))
                continue;
            std::vector<ExprRef> parts;
            for (int count = arguments.below(5); count > 0; --count)
                parts.push_back(arguments.next());
            ExprRef sent = MakeFunctionExpr(MakeSymbolExpr(PacketName(packet)), std::span(parts));
            if (arguments.below(3) == 0)
                sent = MakeFunctionExpr("CallPacket", sent);
            pretended.send(sent);
            pretended.serve();
            while (SYReady(pretended.end.get()) && ReadExprFromLink(pretended.end.get()))
                ;
        }
        EXPECT_TRUE(pretended.kernel) << "it was closed for what it has sent";
        if (run % 2)
            pretended.end.reset(); // in the middle of whatever it was
        pretended.serve();
        closeDialogs();
    }
    NoDialogMode = false;
    std::filesystem::current_path(folder);
    EXPECT_EQ(test::cellsText(*others), "    ----\n    Cell[\"Untouched\", \"Text\"]\n");
}

// Whoever calls gets exactly one answer, whatever is wrong with the packet.
TEST(HostileKernel, EveryCallIsAnsweredOnce)
{
    test::connectKernels();
    const auto notebook = test::makeNotebook(R"(Cell[BoxData["1+1"], "Input"])");
    PretendedKernel pretended(*notebook);
    constexpr std::pair<char const*, char const*> cases[] = {
        {"VersionNumber[]", "6."},
        {"NotebookGet[]", "$Failed"},
        {"NotebookGet[NotebookObject[$FrontEnd, 99999]]", "$Failed"},
        {"NotebookClose[]", "Null"},
        {"NoSuchPacket[1, 2]", "Null"},
        {"NotebookSaveAs[x]", "Null"},
        {"EvaluatePacket[1 + 2]", "3"},
        {"CompoundExpression[VersionNumber[], Null, Version[], VersionNumber[]]", "6."},
        {"CompoundExpression[VersionNumber[], Null]", "Null"},
        {"FrontEnd`Options[5]", "$Failed"},
        {"CallPacket[VersionNumber[]]", "ReturnPacket[6.]"},
    };
    for (auto const& [packet, answer] : cases)
        EXPECT_EQ(pretended.ask(packet), answer) << packet;
    EXPECT_FALSE(SYReady(pretended.end.get()));
}
