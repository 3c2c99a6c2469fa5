#include "KernelProcess.h"
#include "Support/Fixtures.h"

#include <cstdlib>
#include <sstream>

// Each line of a fixture is an input, or a whole packet behind ">". The dump shows what the kernel answers.
class ConversationFixture : public testing::TestWithParam<std::filesystem::path>
{};

TEST_P(ConversationFixture, GoesAsBefore)
{
    const bool isInMaxima = GetParam().extension() == ".maxima";
    if (isInMaxima)
        ::setenv("QUORKERNEL_ALGEBRA", "maxima", true);
    test::KernelProcess kernel(isInMaxima ? "-maxima" : "");
    ::setenv("QUORKERNEL_ALGEBRA", "", true);
    std::string dump = kernel.receiveUntil("InputNamePacket");
    std::istringstream inputs(test::readFile(GetParam()));
    for (std::string input; std::getline(inputs, input);) {
        if (input.empty())
            continue;
        dump += "\n" + input + "\n";
        if (input.starts_with(">"))
            kernel.send(input.substr(1));
        else
            kernel.enter(input);
        const bool hasPrompt = !input.starts_with(">") || input.find("> Enter") == 0;
        dump += kernel.receiveUntil(hasPrompt ? "InputNamePacket" : "ReturnPacket");
    }
    test::expectDump(GetParam(), dump);
}

INSTANTIATE_TEST_SUITE_P(QuorKernel, ConversationFixture,
                         testing::ValuesIn(test::fixtures("QuorKernel", ".input")), test::fixtureName);
INSTANTIATE_TEST_SUITE_P(InMaxima, ConversationFixture,
                         testing::ValuesIn(test::fixtures("QuorKernel", ".maxima")), test::fixtureName);
