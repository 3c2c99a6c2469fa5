// Feeds a reader of outside data with damaged copies of good data. The same seed gives the same run.
#pragma once

#include <csignal>
#include <cstddef>
#include <random>
#include <string>
#include <sys/time.h>
#include <unistd.h>
#include <vector>

namespace test {

// One to four random changes: a byte replaced, dropped or doubled, the end cut off, a stretch repeated.
inline std::string damaged(std::string text, std::mt19937& random)
{
    const auto below = [&random](std::size_t limit) { return limit ? std::size_t(random() % limit) : 0; };
    for (std::size_t changes = 1 + below(4); changes > 0 && !text.empty(); --changes) {
        const std::size_t at = below(text.size());
        switch (below(6)) {
        case 0:
            text[at] = char(random());
            break;
        case 1:
            text[at] = char(text[at] ^ (1u << below(8)));
            break;
        case 2:
            text.erase(at, 1 + below(8));
            break;
        case 3:
            text.insert(at, 1, char(random()));
            break;
        case 4:
            text.resize(at);
            break;
        default:
            text.insert(below(text.size()), std::string(text, at, 1 + below(64)));
            break;
        }
    }
    return text;
}

// Ends the program, with the data on its standard error, when the processor has worked on them for so long.
class EndlessReadWatch
{
public:
    explicit EndlessReadWatch(std::string const& text)
    {
        constexpr int longestRead = 20; // seconds
        read = &text;
        std::signal(SIGPROF, [](int) {
            constexpr char message[] = "\nthis is read without end:\n";
            if (write(STDERR_FILENO, message, sizeof message - 1) > 0 &&
                write(STDERR_FILENO, read->data(), read->size()) >= 0)
                _exit(1);
            _exit(2);
        });
        setTimer(longestRead);
    }
    ~EndlessReadWatch() { setTimer(0); }
    EndlessReadWatch(EndlessReadWatch const&) = delete;
    EndlessReadWatch& operator=(EndlessReadWatch const&) = delete;

private:
    static void setTimer(int seconds)
    {
        itimerval timer{};
        timer.it_value.tv_sec = seconds;
        setitimer(ITIMER_PROF, &timer, nullptr);
    }

    static inline std::string const* read = nullptr;
};

// Calls `read` with `rounds` damaged copies of the samples. What it must show is that it comes back,
// with the sanitizers watching.
template <class Read>
void fuzz(std::vector<std::string> const& samples, int rounds, Read read, unsigned seed = 1)
{
    std::mt19937 random(seed);
    for (int round = 0; round < rounds; ++round) {
        const std::string text = damaged(samples[std::size_t(round) % samples.size()], random);
        const EndlessReadWatch watch(text);
        read(text);
    }
}

}
