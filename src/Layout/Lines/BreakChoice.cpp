#include "Layout/Lines/BreakChoice.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace {

// Rises from 0 towards 1: each level costs less than the one before.
template <int Count>
class Penalty
{
public:
    constexpr Penalty(double ratio, double tail) : tail(tail)
    {
        double rest = 1;
        for (double& value : values) {
            value = 1 - rest;
            rest *= ratio;
        }
    }
    double of(int level) const { return level < Count ? values[std::size_t(level)] : 1 - tail / level; }

private:
    std::array<double, Count> values = {};
    double tail;
};

constexpr Penalty<16> nestingPenalty(10.0 / 11, 3.86177);
constexpr Penalty<32> lineCountPenalty(0.976454, 14.9282); // a quarter of that

class BreakChoice
{
public:
    BreakChoice(std::span<LineRun const> runs, FixCoord width, LineIndents const& indents,
                BreakWeights const& weights)
        : runs(runs), width(width), indents(indents), weights(weights),
          wantedShare(1 / (width * weights.filling)), lineStart(runs.size() + 1, 0)
    {}

    std::vector<int> lineEnds() const
    {
        std::vector<int> ends;
        for (int end = int(runs.size()); end > 0; end = lineStart[std::size_t(end)])
            ends.push_back(end);
        std::ranges::reverse(ends);
        return ends;
    }

    // One line after the other.
    void chooseGreedily()
    {
        for (int start = 0; start < int(runs.size());) {
            const int end = bestEnd(start);
            lineStart[std::size_t(end)] = start;
            start = end;
        }
    }

    // All lines of a stretch together. A stretch goes to the next forced end of a line.
    void chooseTogether();

private:
    LineRun const& run(int index) const { return runs[std::size_t(index)]; }
    // Of a line of these runs, without its indentation.
    FixCoord extent(int first, int end) const
    {
        return run(end - 1).right + run(end - 1).hyphen - run(first).left;
    }
    double misfit(FixCoord filled) const
    {
        const double miss = filled * wantedShare - 1;
        return weights.misfit * miss * miss;
    }

    int bestEnd(int start) const
    {
        const FixCoord indent = indents.of(run(start).depth);
        int best = start + 1;
        double leastCost = std::numeric_limits<double>::infinity();
        for (int end = start + 1; end <= int(runs.size()); ++end) {
            const FixCoord filled = indent + extent(start, end);
            if (filled >= width)
                break;
            const int depth = end < int(runs.size()) ? run(end).depth : 1;
            const double cost = misfit(filled) + weights.nesting * nestingPenalty.of(depth);
            const bool isForced = run(end - 1).endsLine;
            if (cost < leastCost || isForced) {
                leastCost = cost;
                best = end;
            }
            if (isForced)
                break;
        }
        return best;
    }

    std::span<LineRun const> const runs;
    FixCoord const width;
    LineIndents const& indents;
    BreakWeights const& weights;
    double const wantedShare; // of the width that lines aim for, for each unit of length
    // For each end of a line, counted in runs, where the line begins.
    std::vector<int> lineStart;
};

// What a line costs depends on where it begins in a way that is worked out once for each beginning.
struct LineBeginning
{
    double cost = 0; // of all lines before
    double own = 0;  // of the place
    double misfitFactor = 1;
    double scoreFactor = 1;
    FixCoord offset = 0; // from the long line to the indented one
    int lines = 0;       // before
    int depth = 0;       // 0 for the first line, whatever its indentation
};

void BreakChoice::chooseTogether()
{
    const int count = int(runs.size());
    std::vector<LineBeginning> beginnings(runs.size() + 1);

    const auto beginAt = [&](int start, double cost, int lines) {
        LineBeginning& beginning = beginnings[std::size_t(start)];
        if (start == count)
            return;
        const bool isFirst = lines == 0;
        const int depth = isFirst ? 0 : run(start).depth;
        const int depthBefore = beginnings[std::size_t(lineStart[std::size_t(start)])].depth;
        beginning.cost = cost;
        beginning.lines = lines;
        beginning.depth = depth;
        beginning.own =
            weights.lineCount * lineCountPenalty.of(lines) + weights.nesting * nestingPenalty.of(depth) + 1;
        beginning.misfitFactor = !isFirst && depth < depthBefore ? 1 + depthBefore - depth : 1;
        const double share = weights.accumulation;
        beginning.scoreFactor =
            std::abs(share) < 1 ? share / (lines + 1) + 1 - share * share : 1 / (share * (lines + 1));
        beginning.offset = indents.of(run(start).depth) - run(start).left;
    };

    int firstStart = 0; // from there on a line to the present end is not too wide
    beginAt(0, 1, 0);
    for (int end = 1; end <= count; ++end) {
        while (firstStart + 1 < end && extent(firstStart, end) > width)
            ++firstStart;
        const FixCoord right = run(end - 1).right + run(end - 1).hyphen;
        double leastScore = std::numeric_limits<double>::infinity(), total = 0;
        int best = -1;
        for (int start = firstStart; start < end; ++start) {
            LineBeginning const& beginning = beginnings[std::size_t(start)];
            const FixCoord filled = beginning.offset + right;
            if (filled >= width)
                continue;
            const double lineCost = beginning.own + beginning.misfitFactor * misfit(filled);
            const double cost = lineCost * lineCost + weights.accumulation * beginning.cost;
            if (cost * beginning.scoreFactor < leastScore) {
                leastScore = cost * beginning.scoreFactor;
                total = cost;
                best = start;
            }
        }
        const bool isReached = best >= 0;
        if (!isReached)
            // What stands there is too wide for any line.
            best = end - 1;
        lineStart[std::size_t(end)] = best;
        if (!isReached || run(end - 1).endsLine) {
            firstStart = end;
            beginAt(end, 1, 0);
        } else {
            beginAt(end, total, beginnings[std::size_t(best)].lines + 1);
        }
    }
}

}

std::vector<int> ChooseLineBreaks(std::span<LineRun const> runs, FixCoord width, LineIndents const& indents,
                                  BreakWeights const& weights)
{
    BreakChoice choice(runs, width, indents, weights);
    if (weights.accumulation == 0)
        choice.chooseGreedily();
    else
        choice.chooseTogether();
    return choice.lineEnds();
}
