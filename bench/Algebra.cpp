// bench on words
#include "Bench.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/MakeExpr.h"
#include "Support/Folders.h"
#include "Synaptor/Handles.h"

#include <thread>

namespace {

class Kernel
{
public:
    Kernel()
    {
        const std::string name = "\"" + test::programPath("QuorKernel") + "\"";
        char const* const words[] = {"-linkmode", "launch", "-linkname", name.c_str()};
        int error;
        link = SYOpenInEnv(environment, 4, words, &error);
        SYConnect(link);
        waitForPrompt();
    }
    ~Kernel() { SYDeinitialize(environment); }

    void answer(char const* input)
    {
        MakeFunctionExpr("EnterTextPacket", MakeStringExpr(input))->putToLink(link);
        SYEndPacket(link);
        SYFlush(link);
        waitForPrompt();
    }

private:
    void waitForPrompt()
    {
        while (const ExprRef packet = ReadExprFromLink(link))
            if (packet->hasHead("InputNamePacket"))
                return;
    }

    SYEnvironment* const environment = SYInitialize();
    SYLink* link;
};

// Against what nobody notices.
void printAgainst(char const* what, double seconds, double limit)
{
    bench::printLine(what, bench::durationText(seconds), bench::durationText(limit), seconds / limit, 1);
}

}

int main()
{
    Kernel kernel;
    std::this_thread::sleep_for(std::chrono::seconds(1));
    printAgainst("the first answer of algebra, a second after the start",
                 bench::bestOf(1, [&] { kernel.answer("1/2 + 1/3"); }), 0.1);
    printAgainst("a derivative", bench::bestOf(20, [&] { kernel.answer("D[x^2 Sin[x], x]"); }), 0.005);
    printAgainst("a result of 10,000 terms, as boxes",
                 bench::bestOf(3, [&] { kernel.answer("expand((a + b + c + d)^38)"); }), 1);
}
