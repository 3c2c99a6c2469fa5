// bench on synaptor
#include "Bench.h"
#include "Synaptor/Handles.h"

#include <cstring>
#include <vector>

namespace {

constexpr int atomCount = 1'000'000;

double milliseconds(auto work)
{
    double seconds[5];
    for (double& run : seconds)
        run = bench::secondsFor(work, 1);
    std::nth_element(seconds, seconds + 2, seconds + 5);
    return seconds[2] * 1e3;
}

void putAtoms(SYLink* link)
{
    SYPutFunction(link, "List", atomCount);
    for (int i = 0; i < atomCount / 2; ++i) {
        SYPutInteger(link, i & 0xFF);
        SYPutSymbol(link, "x");
    }
}

void readAtoms(SYLink* link)
{
    SYToken token;
    for (int i = 0; i < atomCount + 2; ++i)
        SYReadToken(link, &token);
    bench::keep(token);
}

}

int main()
{
    SYEnvironment* const environment = SYInitialize();
    SYLink* first = SYLoopbackOpen(environment);
    SYLink* second = SYLoopbackOpen(environment);

    const double put = milliseconds([&] { putAtoms(first); });
    const double read = milliseconds([&] { readAtoms(first); });
    std::printf("put %g read %g\n", put, read);
    bench::limit("a million atoms put on a loopback and read back", milliseconds([&] {
                     putAtoms(first);
                     readAtoms(first);
                 }),
                 20, "ms");

    putAtoms(first);
    bench::limit("the same expression transferred to another", milliseconds([&] {
                     SYTransferExpression(second, first);
                     std::swap(first, second);
                 }),
                 5, "ms");
    SYDeinitialize(environment);
}
