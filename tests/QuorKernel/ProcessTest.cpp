#include "KernelProcess.h"
#include "Support/Fuzz.h"

#include <sys/wait.h>
#include <unistd.h>

using test::KernelProcess;

namespace {

struct RunningKernel : testing::Test
{
    KernelProcess kernel;

    void SetUp() override { EXPECT_EQ(kernel.receiveText(), "InputNamePacket[\"In[1]:= \"]"); }
    void sendText(char const* text) const
    {
        SYPutString(kernel.link, text);
        SYEndPacket(kernel.link);
        SYFlush(kernel.link);
    }
    void sendMessage(int code) const { SYPutMessage(kernel.link, code); }
    // Long enough that a message meets it running.
    void startEndlessLoop() const
    {
        kernel.enter("Print[1]; Do[x = i, {i, 10^9}]");
        EXPECT_EQ(kernel.receiveText(), "TextPacket[\"1\n\"]");
    }
};

}

TEST_F(RunningKernel, CanBeAborted)
{
    startEndlessLoop();
    sendMessage(SYMessageAbort);
    EXPECT_EQ(kernel.receiveUntil("InputNamePacket"),
              "OutputNamePacket[\"Out[1]= \"]\nReturnExpressionPacket[BoxData[\"$Aborted\", StandardForm]]\n"
              "InputNamePacket[\"In[2]:= \"]\n");
    sendMessage(SYMessageAbort);
    kernel.enter("2 + 2");
    EXPECT_EQ(kernel.receiveText(), "OutputNamePacket[\"Out[2]= \"]")
        << "between evaluations it means nothing";
}

TEST_F(RunningKernel, MakesAndWritesLongListsOnlyAsLongAsItMay)
{
    for (char const* const input : {"Range[10^12]", "Table[k, {k, 10^12}]"}) {
        kernel.enter(input);
        EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("not enough memory"), std::string::npos)
            << input;
    }
    kernel.enter("Print[1]; Range[4*10^6]");
    EXPECT_EQ(kernel.receiveText(), "TextPacket[\"1\n\"]");
    usleep(200'000);
    sendMessage(SYMessageAbort);
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Aborted"), std::string::npos);
}

// Each token of a formula costs the same, however many stand before it.
TEST_F(RunningKernel, ReadsLongTablesOfMeasuredValues)
{
    std::vector<ExprRef> tokens;
    for (char const* const token : {"Length", "[", "{", "12.5"})
        tokens.push_back(MakeStringExpr(token));
    for (int i = 1; i < 100'000; ++i)
        tokens.insert(tokens.end(), {MakeStringExpr(","), MakeStringExpr("12.5")});
    tokens.insert(tokens.end(), {MakeStringExpr("}"), MakeStringExpr("]")});
    const ExprRef row = MakeFunctionExpr("RowBox", MakeListExpr(std::span(tokens)));
    kernel.send(MakeFunctionExpr("EnterExpressionPacket",
                                 MakeFunctionExpr("MakeExpression", MakeFunctionExpr("BoxData", row))));
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("\"100000\""), std::string::npos);
}

TEST_F(RunningKernel, ShowsAMenuWhenInterrupted)
{
    startEndlessLoop();
    sendMessage(SYMessageInterrupt);
    EXPECT_EQ(kernel.receiveText(), "MenuPacket[1, \"Interrupt> \"]");
    sendText("c");
    sendMessage(SYMessageInterrupt);
    EXPECT_EQ(kernel.receiveText(), "MenuPacket[1, \"Interrupt> \"]");
    sendText("i");
    EXPECT_EQ(kernel.receiveUntil("InputNamePacket"),
              "BeginDialogPacket[1]\nInputNamePacket[\"In[1]:= \"]\n");
    kernel.enter("x > 0");
    EXPECT_EQ(kernel.receiveUntil("InputNamePacket"),
              "OutputNamePacket[\"Out[1]= \"]\nReturnExpressionPacket[BoxData[\"True\", StandardForm]]\n"
              "InputNamePacket[\"In[2]:= \"]\n");
    kernel.enter("Return[]\n");
    EXPECT_EQ(kernel.receiveText(), "EndDialogPacket[1]");
    sendMessage(SYMessageInterrupt);
    EXPECT_EQ(kernel.receiveText(), "MenuPacket[1, \"Interrupt> \"]");
    sendText("a");
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Aborted"), std::string::npos);

    startEndlessLoop();
    sendMessage(SYMessageInterrupt);
    kernel.receiveText();
    sendText("i");
    kernel.receiveUntil("InputNamePacket");
    sendMessage(SYMessageAbort);
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Aborted"), std::string::npos)
        << "with the subsession ends what has made room for it";
}

TEST_F(RunningKernel, AsksTheFrontEnd)
{
    kernel.enter("Input[\"number? \"] + 1");
    EXPECT_EQ(kernel.receiveText(), "InputPacket[\"number? \"]");
    kernel.enter("2*3");
    EXPECT_EQ(kernel.receiveUntil("InputNamePacket"),
              "OutputNamePacket[\"Out[1]= \"]\nReturnExpressionPacket[BoxData[\"7\", StandardForm]]\n"
              "InputNamePacket[\"In[2]:= \"]\n");

    kernel.enter("x = 5; FrontEndExecute[NotebookWrite[1 + 1, x]]");
    EXPECT_EQ(kernel.receiveText(), "CallPacket[NotebookWrite[2, 5]]");
    kernel.send("EvaluatePacket[x]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[5]") << "others are served meanwhile";
    kernel.send("ReturnPacket[Null]");
    EXPECT_EQ(kernel.receiveText(), "InputNamePacket[\"In[3]:= \"]");
}

TEST_F(RunningKernel, EvaluatesUrgentThingsInBetween)
{
    kernel.send("EvaluatePacket[ToExpression[\"System`$InterfaceEnvironment = \\\"Macintosh\\\"\"]]");
    const ExprRef call = kernel.receive();
    ASSERT_TRUE(call && call->hasHead("CallPacket"));
    ExprObject const* const names = call->part(1, 1);
    ASSERT_TRUE(names->isListOf(3));

    SYLink* links[2];
    char const* const symbols[] = {"Synaptor`$SlaveLink", "Synaptor`$PreemptiveLink"};
    for (int i = 0; i < 2; ++i) {
        char const* const words[] = {"-LinkMode", "Connect", "-LinkName", names->text(i + 1)};
        int error;
        links[i] = SYOpenInEnv(kernel.environment, 4, words, &error);
        ASSERT_TRUE(links[i]) << error;
        kernel.send("EvaluatePacket[CompoundExpression[LinkConnect[" + std::string(symbols[i]) + "], Null]]");
        EXPECT_TRUE(SYConnect(links[i]));
        EXPECT_EQ(kernel.receiveText(), "ReturnPacket[Null]");
    }
    kernel.send("ReturnPacket[Null]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[\"Macintosh\"]");

    SYLink* const preemptive = links[1];
    const auto sendUrgent = [&](char const* packet) {
        ParseStringToExpr(packet)->putToLink(preemptive);
        SYEndPacket(preemptive);
        SYFlush(preemptive);
    };
    const auto urgentAnswer = [&] {
        const ExprRef answer = ReadExprFromLink(preemptive);
        return answer ? answer->debugPrint() : std::string("nothing");
    };
    // Each link's abort ends what runs for it, the main one's also what runs inside.
    startEndlessLoop();
    for (SYLink* const link : {preemptive, kernel.link}) {
        sendUrgent("EvaluatePacket[CompoundExpression[Print[2], Do[7, List[1000000000]]]]");
        EXPECT_EQ(urgentAnswer(), "TextPacket[\"2\n\"]");
        SYPutMessage(link, SYMessageAbort);
        EXPECT_EQ(urgentAnswer(), "ReturnPacket[$Aborted]");
    }
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Aborted"), std::string::npos);

    startEndlessLoop();
    ParseStringToExpr("EvaluatePacket[x > 0]")->putToLink(preemptive);
    SYEndPacket(preemptive);
    const ExprRef answer = ReadExprFromLink(preemptive);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->debugPrint(), "ReturnPacket[True]");
    EXPECT_FALSE(SYReady(kernel.link)) << "the loop goes on";
    sendMessage(SYMessageAbort);
    kernel.receiveUntil("InputNamePacket");

    // An object that wants another look after a while is reported on the service link.
    ParseStringToExpr(
        "EvaluatePacket[FrontEnd`SynchronousDynamicEvaluate[Refresh[x, RuleDelayed[UpdateInterval, "
        "0.01]], 17, 5.0, 0.0]]")
        ->putToLink(preemptive);
    SYEndPacket(preemptive);
    EXPECT_TRUE(ReadExprFromLink(preemptive));
    const ExprRef update = ReadExprFromLink(links[0]);
    ASSERT_TRUE(update);
    EXPECT_EQ(update->debugPrint(), "FrontEnd`UpdateDynamicObjects[List[17]]");

    // Without that link the others go on.
    ParseStringToExpr("EvaluatePacket[Input[1]]")->putToLink(preemptive);
    SYEndPacket(preemptive);
    EXPECT_TRUE(ReadExprFromLink(preemptive));
    SYClose(preemptive);
    kernel.send("EvaluatePacket[1 + 1]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[2]");
}

TEST_F(RunningKernel, EndsWithItsLink)
{
    kernel.enter("Quit[]");
    EXPECT_FALSE(kernel.receive());
    EXPECT_EQ(SYError(kernel.link), SYErrorClosed);

    KernelProcess other;
    SYPutMessage(other.link, SYMessageTerminate);
    EXPECT_TRUE(other.receive());
    EXPECT_FALSE(other.receive());
    EXPECT_EQ(SYError(other.link), SYErrorDead);
}

TEST_F(RunningKernel, EndsInTheMiddleWhenTheFrontEndIsGone)
{
    startEndlessLoop();
    SYClose(kernel.link);
    EXPECT_TRUE(test::eventually([] { return waitpid(-1, nullptr, WNOHANG) != 0; }));
}

TEST_F(RunningKernel, SurvivesDeepAndStrangePackets)
{
    std::string deep = "1";
    for (int i = 0; i < 3000; ++i)
        deep = "{" + deep + "}";
    kernel.send("EvaluatePacket[Length[" + deep + "]]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[1]");
    kernel.enter(deep);
    EXPECT_EQ(kernel.receiveText(), "OutputNamePacket[\"Out[1]= \"]");
    kernel.receiveUntil("InputNamePacket");
    // Links carry more levels than expressions have.
    for (char const* head : {"EvaluatePacket", "EnterExpressionPacket"}) {
        SYPutFunction(kernel.link, head, 1);
        for (int i = 0; i < 5000; ++i)
            SYPutFunction(kernel.link, "List", 1);
        SYPutInteger(kernel.link, 1);
        SYEndPacket(kernel.link);
        SYFlush(kernel.link);
    }
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[$Failed]");
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("SyntaxPacket[0]"), std::string::npos);
    kernel.enter("x := y; y := x; x");
    EXPECT_NE(kernel.receiveUntil("InputNamePacket").find("$Failed"), std::string::npos);
    kernel.send("StrangePacket[1]");
    sendText("a string");
    kernel.send("EvaluatePacket[]");
    kernel.send("EvaluatePacket[1 + 1]");
    EXPECT_EQ(kernel.receiveText(), "ReturnPacket[2]");
}

TEST_F(RunningKernel, ReadsDamagedInput)
{
    const std::vector<std::string> samples = {
        "f[x, {1, 2.5`3*^2, \"a\\nb\"}] + #1^2 & /@ (a -> b) && !c; x[[1]]",
        "EvaluatePacket[x]; 16^^ff <> \"\\[Alpha]\" // g (* comment *) == %3",
    };
    const auto held = [this](ExprRef const& boxes) {
        kernel.send(MakeFunctionExpr(
            "EvaluatePacket", MakeFunctionExpr("FrontEnd`Private`InputFieldBoxToHeldExpression", boxes)));
        const ExprRef answer = kernel.receive();
        ASSERT_TRUE(answer && answer->hasHead("ReturnPacket"));
    };
    test::fuzz(samples, 2000, [&](std::string const& text) {
        const ExprRef input =
            MakeStringExprFromBytes({reinterpret_cast<std::uint8_t const*>(text.data()), text.size()});
        held(input);
        held(MakeFunctionExpr("FractionBox", MakeFunctionExpr("RowBox", MakeListExpr(input, input)), input));
    });
}
