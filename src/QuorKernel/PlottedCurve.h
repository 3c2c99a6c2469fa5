// The curve of a function: points at even distances, and more of them where it bends, jumps or ends.
#pragma once

#include "Expressions/ExprObject.h"
#include "QuorKernel/PlotOptions.h"
#include "QuorKernel/PlotScale.h"

#include <cmath>
#include <limits>
#include <vector>

struct PlottedRange
{
    ExprRef variable;
    double from = 0, to = 0; // places on the axis
    Scale scale = Scale::Linear;

    double placeAt(int step, int count) const { return from + (to - from) * step / (count - 1); }
    // {x, {…}} with the values at the places of so many steps.
    ExprRef iterator(int count) const;
};

struct PlottedPoint
{
    double place = 0;
    double height = std::numeric_limits<double>::quiet_NaN(); // the line ends where there is none

    bool isThere() const { return !std::isnan(height); }
};

// Whether heights come to rest on the way to an end: its second half, in halvings, adds less than the first.
bool HaveLimit(double from, double half, double nearest);

class PlottedCurve
{
public:
    // Several where the function has lists as values.
    static std::vector<PlottedCurve> of(ExprObject const* function, PlottedRange const& range, Scale scale,
                                        int samples);

    std::vector<double> heights() const;
    // What the function has at its first place.
    ExprRef const& firstValue() const { return first; }
    // Whether there are places that only the algebra can tell a height of.
    bool awaitsAlgebra() const { return isUnfinished; }

    // Adds where the curve jumps and ends, as it can be seen in a plot of these heights, and more where it
    // bends.
    void refine(Extent const& usual, Extent const& all, bool followsBends);
    // A place where no height is the last.
    bool hasPole() const { return isEndless; }
    std::vector<ExprRef> lines() const;

private:
    PlottedCurve(ExprRef function, ExprRef variable, int part, std::vector<ExprRef> const& values,
                 PlottedRange const& range, Scale scale);

    void leaveOutPoles();
    double heightOf(ExprRef const& value) const;
    PlottedPoint pointAt(double place) const;
    PlottedPoint pointBetween(PlottedPoint const& left, PlottedPoint const& right) const;
    double visibleAt(PlottedPoint const& left, PlottedPoint const& right) const;
    bool isRough(std::vector<PlottedPoint> const& even, std::size_t left) const;
    void addBetween(PlottedPoint const& left, PlottedPoint const& right, int halvings);
    void addBreak(PlottedPoint left, PlottedPoint right);
    bool hasLimit(PlottedPoint const& from, PlottedPoint const& nearest) const;

    ExprRef function, variable, first;
    int part = 0; // of the values, where these are lists
    Scale scaleOfPlaces, scaleOfHeights;
    std::vector<PlottedPoint> points;
    Extent usual, all;
    bool isEndless = false, isUnfinished = false;
};
