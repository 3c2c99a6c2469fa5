// A line along which values are told: an axis, or a side of the frame. Its pieces are made as box
// expressions.
#pragma once

#include "Expressions/ExprObject.h"
#include "Graphics/Ranges/PlotRange.h"

#include <span>
#include <vector>

struct sNoteFont;

// The most that automatic ticks and grid lines come to, without the smaller ones between.
constexpr int MostMajorTicks = 8;

class TickedLine
{
public:
    // It runs along that axis of the plot and stands at that place of the other one. Ticks grow from it to
    // greater values or, where it is the plot's upper or right end, to smaller ones.
    TickedLine(PlotRange const& range, int axis, double level, bool isAtEnd = false)
        : range(range), axis(axis), level(level), inward(isAtEnd ? -1 : 1)
    {}

    ExprRef line() const;
    // By the option Ticks: Automatic, None, or a list of values, alone or as {value, label, length,
    // directives}. The places without a label, since something else runs through them, are told by
    // `crossing`.
    std::vector<ExprRef> ticks(ExprObject const* setting, bool withLabels,
                               double const* crossing = nullptr) const;
    // Beside it, so many points from it on its outer side. Turned, it reads upward.
    ExprRef textBeside(ExprRef text, double place, double distance, bool isTurned = false) const;
    // How many points the labels of ticks take beside it.
    double labelRoom(std::span<ExprRef const> ticks, sNoteFont* font) const;

private:
    ExprRef point(double place) const;
    // Away from the line, positive inward.
    ExprRef pointBeside(double place, double distance) const;
    void addAutomaticTicks(bool withLabels, double const* crossing, std::vector<ExprRef>& pieces) const;
    void addTick(ExprObject const* tick, bool withLabels, std::vector<ExprRef>& pieces) const;

    PlotInterval const& interval() const { return range[std::size_t(axis)]; }

    PlotRange const& range;
    int const axis;
    double const level;
    int const inward;
};
