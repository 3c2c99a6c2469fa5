// Feeds a reader of outside data with damaged copies of good data. The same seed gives the same run.
#pragma once

#include <cstddef>
#include <random>
#include <string>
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

// Calls `read` with `rounds` damaged copies of the samples. What it must show is that it comes back,
// with the sanitizers watching.
template <class Read>
void fuzz(std::vector<std::string> const& samples, int rounds, Read read, unsigned seed = 1)
{
    std::mt19937 random(seed);
    for (int round = 0; round < rounds; ++round)
        read(damaged(samples[std::size_t(round) % samples.size()], random));
}

}
