// program QuorKernel on quorkernel
// The stand-in kernel: started by the front end when no other kernel is installed, and by tests. With -maxima
// it speaks maxima's own language.
#include "QuorKernel/MaximaKernel.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <string_view>
#include <sys/resource.h>

namespace {

// Code that follows expressions calls itself for their parts, and those may be thousands of levels deep.
void allowDeepExpressions()
{
    rlimit limit{};
    getrlimit(RLIMIT_STACK, &limit);
    limit.rlim_cur = std::max(limit.rlim_cur, std::min<rlim_t>(limit.rlim_max, 64 << 20));
    setrlimit(RLIMIT_STACK, &limit);
}

}

int main(int argumentCount, char** arguments)
{
    allowDeepExpressions();
    SYEnvironment* const environment = SYInitialize();
    int error;
    SYLink* const link = SYOpenInEnv(environment, argumentCount, arguments, &error);
    if (!link) {
        std::fputs("QuorKernel: started by the front end, or with -linkmode connect -linkname NAME.\n",
                   stderr);
        return 1;
    }
    const bool isConnected = SYConnect(link);
    const std::span<char* const> words(arguments, std::size_t(argumentCount));
    if (isConnected && std::ranges::find(words, std::string_view("-maxima")) != words.end())
        MaximaKernel(environment, link).run();
    else if (isConnected)
        Kernel(environment, link).run();
    else
        std::fprintf(stderr, "QuorKernel: %s\n", SYErrorMessage(link));
    SYDeinitialize(environment);
    return isConnected ? 0 : 1;
}
