#include "Drawing/OutlineParts.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>

namespace {

constexpr std::size_t mostCorners = 2'000;

enum Axis
{
    X,
    Y
};

// A line across an axis.
struct Cut
{
    Axis axis = X;
    double place = 0;
    std::size_t crossedEdges = std::numeric_limits<std::size_t>::max();
};

class Splitter
{
public:
    Splitter(std::span<FloatPoint const> points, std::vector<OutlineTriangles::Crossing>& crossings)
        : points(points), crossings(crossings)
    {}

    std::vector<OutlinePart> split();

private:
    // What is left of a contour on one side of the cut, between two edges that it goes through.
    struct Arc
    {
        std::vector<int> corners;
        std::array<std::size_t, 2> ends; // in `crossed`
        bool isJoined = false;
    };
    struct CrossedEdge
    {
        int corner;
        double along;                    // the cut
        std::array<std::size_t, 2> arcs; // the one that ends there on either side
        std::size_t partner = 0;         // between the two the outline is filled
    };

    double at(int corner, Axis axis) const
    {
        const std::size_t number = std::size_t(corner);
        FloatPoint const& place =
            number < points.size() ? points[number] : crossings[number - points.size()].place;
        return axis == X ? place.x : place.y;
    }
    bool isAbove(int corner, Cut const& cut) const { return at(corner, cut.axis) > cut.place; }

    Cut halve(OutlinePart const& part, Axis axis) const;
    std::size_t addCrossedEdge(int from, int to, Cut const& cut);
    void cutContour(std::vector<int> const& contour, Cut const& cut);
    void findPartners();
    void joinArcs(bool isAbove);
    std::array<OutlinePart, 2> cutPart(OutlinePart const& part, Cut const& cut);

    std::span<FloatPoint const> points;
    std::vector<OutlineTriangles::Crossing>& crossings;
    // Of the cut that is being made.
    std::vector<CrossedEdge> crossed;
    std::array<std::vector<Arc>, 2> arcs;
    std::array<std::vector<std::vector<int>>, 2> contours;
};

std::size_t countCorners(OutlinePart const& part)
{
    std::size_t count = 0;
    for (std::vector<int> const& contour : part.contours)
        count += contour.size();
    return count;
}

// Between the two corners in the middle.
Cut Splitter::halve(OutlinePart const& part, Axis axis) const
{
    std::vector<double> places;
    for (std::vector<int> const& contour : part.contours)
        for (const int corner : contour)
            places.push_back(at(corner, axis));
    const auto middle = places.begin() + std::ptrdiff_t(places.size() / 2);
    std::ranges::nth_element(places, middle);
    const double upper = *middle;
    double lower = -std::numeric_limits<double>::infinity();
    for (auto place = places.begin(); place != middle; ++place)
        if (*place < upper)
            lower = std::max(lower, *place);
    Cut cut = {axis, std::midpoint(lower, upper)};
    if (!(lower < cut.place && cut.place < upper))
        return {};
    cut.crossedEdges = 0;
    for (std::vector<int> const& contour : part.contours)
        for (std::size_t i = 0; i < contour.size(); ++i)
            cut.crossedEdges += isAbove(contour[i], cut) != isAbove(contour[(i + 1) % contour.size()], cut);
    return cut;
}

std::size_t Splitter::addCrossedEdge(int from, int to, Cut const& cut)
{
    const double start = at(from, cut.axis), part = (cut.place - start) / (at(to, cut.axis) - start);
    const Axis other = cut.axis == X ? Y : X;
    const double along = std::lerp(at(from, other), at(to, other), part);
    crossed.push_back({int(points.size() + crossings.size()), along, {}});
    crossings.push_back({cut.axis == X ? FloatPoint{cut.place, along} : FloatPoint{along, cut.place},
                         {from, to, -1, -1},
                         {float(1 - part), float(part), 0, 0}});
    return crossed.size() - 1;
}

void Splitter::cutContour(std::vector<int> const& contour, Cut const& cut)
{
    const std::size_t count = contour.size();
    const auto isCrossed = [&](std::size_t i) {
        return isAbove(contour[i % count], cut) != isAbove(contour[(i + 1) % count], cut);
    };
    std::size_t start = 0;
    while (start < count && !isCrossed(start))
        ++start;
    if (start == count) {
        contours[isAbove(contour[0], cut)].push_back(contour);
        return;
    }
    const std::size_t first = addCrossedEdge(contour[start], contour[(start + 1) % count], cut);
    Arc arc = {{}, {first, first}};
    for (std::size_t i = start + 1; i <= start + count; ++i) {
        const int corner = contour[i % count];
        arc.corners.push_back(corner);
        if (!isCrossed(i))
            continue;
        const std::size_t end =
            i == start + count ? first : addCrossedEdge(corner, contour[(i + 1) % count], cut);
        arc.ends[1] = end;
        const bool side = isAbove(corner, cut);
        for (const std::size_t edge : arc.ends)
            crossed[edge].arcs[side] = arcs[side].size();
        arcs[side].push_back(std::move(arc));
        arc = {{}, {end, end}};
    }
}

void Splitter::findPartners()
{
    std::vector<std::size_t> order(crossed.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [this](std::size_t i) { return crossed[i].along; });
    for (std::size_t i = 0; i + 1 < order.size(); i += 2) {
        crossed[order[i]].partner = order[i + 1];
        crossed[order[i + 1]].partner = order[i];
    }
}

// Along the cut from each to its partner.
void Splitter::joinArcs(bool isAbove)
{
    for (std::size_t first = 0; first < arcs[isAbove].size(); ++first) {
        std::vector<int> contour;
        std::size_t next = first, start = arcs[isAbove][first].ends[0];
        while (!arcs[isAbove][next].isJoined) {
            Arc& arc = arcs[isAbove][next];
            arc.isJoined = true;
            const bool isReversed = arc.ends[0] != start;
            if (isReversed)
                std::ranges::reverse(arc.corners);
            const std::size_t end = arc.ends[!isReversed];
            contour.push_back(crossed[start].corner);
            contour.insert(contour.end(), arc.corners.begin(), arc.corners.end());
            contour.push_back(crossed[end].corner);
            start = crossed[end].partner;
            next = crossed[start].arcs[isAbove];
        }
        if (!contour.empty())
            contours[isAbove].push_back(std::move(contour));
    }
}

std::array<OutlinePart, 2> Splitter::cutPart(OutlinePart const& part, Cut const& cut)
{
    crossed.clear();
    arcs = {};
    contours = {};
    for (std::vector<int> const& contour : part.contours)
        cutContour(contour, cut);
    findPartners();
    joinArcs(false);
    joinArcs(true);
    std::array<OutlinePart, 2> halves = {OutlinePart{std::move(contours[0]), part.bounds},
                                         OutlinePart{std::move(contours[1]), part.bounds}};
    (cut.axis == X ? halves[0].bounds.right : halves[0].bounds.top) = cut.place;
    (cut.axis == X ? halves[1].bounds.left : halves[1].bounds.bottom) = cut.place;
    return halves;
}

std::vector<OutlinePart> Splitter::split()
{
    std::vector<OutlinePart> done, left(1);
    left[0].contours.emplace_back(points.size());
    std::iota(left[0].contours[0].begin(), left[0].contours[0].end(), 0);
    while (!left.empty()) {
        OutlinePart part = std::move(left.back());
        left.pop_back();
        const std::size_t count = countCorners(part);
        Cut best;
        if (count > mostCorners)
            best = std::min(halve(part, X), halve(part, Y),
                            [](Cut const& a, Cut const& b) { return a.crossedEdges < b.crossedEdges; });
        // Teeth across the cut would not become fewer.
        if (best.crossedEdges > count / 4)
            done.push_back(std::move(part));
        else
            std::ranges::move(cutPart(part, best), std::back_inserter(left));
    }
    return done;
}

}

std::vector<OutlinePart> SplitOutline(std::span<FloatPoint const> points,
                                      std::vector<OutlineTriangles::Crossing>& crossings)
{
    return Splitter(points, crossings).split();
}

// By a sample of its edges.
bool IsTangle(std::span<FloatPoint const> points)
{
    constexpr std::size_t harmless = 300, samples = 4'096;
    constexpr double mostCrossings = 20'000;
    const std::size_t count = points.size();
    if (count <= harmless)
        return false;
    const auto turn = [](FloatPoint const& a, FloatPoint const& b, FloatPoint const& c) {
        return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    };
    std::minstd_rand random;
    std::size_t crossing = 0;
    for (std::size_t i = 0; i < samples; ++i) {
        const std::size_t first = random() % count, second = random() % count;
        FloatPoint const &a = points[first], &b = points[(first + 1) % count], &c = points[second],
                         &d = points[(second + 1) % count];
        crossing += turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0;
    }
    return double(crossing) / samples * double(count) * double(count) / 2 > mostCrossings;
}
