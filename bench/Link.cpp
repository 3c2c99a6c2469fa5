// bench on synaptor
#include "Bench.h"
#include "Synaptor/Handles.h"

#include <cstdlib>
#include <cstring>
#include <utility>
#include <vector>

namespace {

constexpr int atomCount = 1'000'000;

// The median of some runs.
double seconds(auto work, int runs = 11)
{
    std::vector<double> times(std::size_t(runs), 0);
    for (double& time : times)
        time = bench::secondsFor(work, 1);
    std::nth_element(times.begin(), times.begin() + runs / 2, times.end());
    return times[std::size_t(runs) / 2];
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
        bench::keep(SYReadToken(link, &token));
}

void measureMemory(SYEnvironment* environment)
{
    SYLink *first = SYLoopbackOpen(environment), *second = SYLoopbackOpen(environment);
    const auto putAndRead = [&] {
        putAtoms(first);
        readAtoms(first);
    };
    bench::limit("link: a million atoms put and read back", seconds(putAndRead) * 1e3, 20, "ms");

    putAtoms(first);
    const auto transfer = [&] {
        SYTransferExpression(second, first);
        std::swap(first, second);
    };
    bench::limit("link: the same expression transferred", seconds(transfer) * 1e3, 5, "ms");
    SYTransferExpression(nullptr, first);

    const std::vector<double> numbers(1'000'000, 0.5);
    const int count = int(numbers.size());
    bench::compare(
        "link: a million reals put and lent back / memcpy", 1.5,
        [&] {
            SYToken token;
            SYPutArray(first, SYReal64, numbers.data(), &count, 1);
            bench::keep(SYReadToken(first, &token) ? token.array->data : nullptr);
        },
        [&] {
            const auto copy = std::make_unique_for_overwrite<double[]>(numbers.size());
            std::memcpy(copy.get(), numbers.data(), numbers.size() * sizeof(double));
            bench::keep(copy[0]);
        });
}

// Sends small packets back, and of an array its length.
int serve(SYEnvironment* environment)
{
    int error;
    SYLink* const link = SYOpenInEnv(environment, 0, nullptr, &error);
    SYToken token;
    while (link && SYGetType(link)) {
        SYScopedMark mark(link);
        if (SYReadToken(link, &token) && token.array) {
            SYPutInteger(link, token.argumentCount);
        } else {
            mark.seek();
            SYTransferExpression(link, link);
        }
        SYEndPacket(link);
    }
    return 0;
}

void measureChild(SYEnvironment* environment)
{
    const char* const words[] = {"-linkmode", "launch", "-linkname", "/proc/self/exe"};
    int error;
    SYLink* const link = SYOpenInEnv(environment, 4, words, &error);
    if (!link || !SYConnect(link))
        return;

    const auto roundTrip = [&] {
        SYPutFunction(link, "EvaluatePacket", 1);
        SYPutString(link, "forty characters of some text, more or less");
        SYEndPacket(link);
        SYTransferExpression(nullptr, link);
    };
    bench::limit("link: 60 bytes to a child and back", seconds(roundTrip, 10'001) * 1e6, 30, "us");

    const std::vector<double> numbers(8 << 20, 0.5);
    const int count = int(numbers.size());
    const auto send = [&] {
        SYPutArray(link, SYReal64, numbers.data(), &count, 1);
        SYEndPacket(link);
        SYTransferExpression(nullptr, link);
    };
    bench::limit("link: 64 MB to a child", seconds(send) * 1e3, 64, "ms");
}

}

int main()
{
    SYEnvironment* const environment = SYInitialize();
    if (std::getenv("SYNAPTOR_LINK"))
        return serve(environment);
    measureMemory(environment);
    measureChild(environment);
    SYDeinitialize(environment);
}
