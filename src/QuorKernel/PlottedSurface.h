// The surface of a function of two variables. Where it has no values, it ends at the last that it has.
#pragma once

#include "QuorKernel/PlottedCurve.h"

#include <array>
#include <map>
#include <optional>
#include <utility>
#include <vector>

class PlottedSurface
{
public:
    PlottedSurface(ExprObject const* function, PlottedRange const& x, PlottedRange const& y, int count);

    bool isEmpty() const { return faces.empty(); }
    bool awaitsAlgebra() const { return isUnfinished; }
    ExprRef const& firstValue() const { return first; }
    ExprRef graphics() const;

private:
    struct Corner
    {
        double x = 0, y = 0, height = 0;
        bool isThere = false;
    };

    Corner cornerAt(double x, double y) const;
    std::optional<int> findEnd(int there, int missing);
    void addFace(std::array<int, 4> const& square);

    ExprRef function, first;
    bool isUnfinished = false;
    PlottedRange x, y;
    std::vector<Corner> corners;
    std::map<std::pair<int, int>, std::optional<int>> ends; // those of neighbours are one
    std::vector<ExprRef> faces;
};
