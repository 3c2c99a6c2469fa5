#include "Drawing/Space/Dashes.h"

#include <algorithm>
#include <numeric>

namespace {

// A point in the picture, before it is divided.
struct Projected
{
    double x, y, z, w;

    FloatPoint place() const { return {x / w, y / w}; }
};

Projected project(Matrix4 const& toPicture, Vector3 const& place)
{
    return {toPicture.apply(0, place), toPicture.apply(1, place), toPicture.apply(2, place),
            toPicture.apply(3, place)};
}

Vector3 toVector(Scene::Position const& place)
{
    return {place[0], place[1], place[2]};
}

// The part of a segment in the picture that lies within the rectangle, as shares of its length.
bool clipToArea(FloatPoint const& start, FloatPoint const& end, FloatRect const& area, double& first,
                double& last)
{
    const double borders[4][2] = {{start.x - area.left, end.x - area.left},
                                  {area.right - start.x, area.right - end.x},
                                  {start.y - area.top, end.y - area.top},
                                  {area.bottom - start.y, area.bottom - end.y}};
    first = 0, last = 1;
    for (auto const& [here, there] : borders) {
        if (here < 0 && there < 0)
            return false;
        if (here < 0)
            first = std::max(first, here / (here - there));
        else if (there < 0)
            last = std::min(last, here / (here - there));
    }
    return first < last;
}

}

void CutIntoDashes(std::span<Scene::Position const> points, std::span<SceneLength const> dashing,
                   SceneView const& view, FloatRect const& area, double& dashesLeft,
                   std::function<void(LinePart const&)> const& emit)
{
    // Lengths that nobody could see would take forever.
    constexpr double least = 1.0 / 16;
    std::vector<double> lengths;
    for (SceneLength const& length : dashing) {
        const double inPoints = view.toPoints(length);
        lengths.push_back(inPoints >= least && std::isfinite(inPoints) ? inPoints : 1);
    }
    if (lengths.size() % 2 == 1)
        lengths.insert(lengths.end(), lengths.begin(), lengths.end());
    const double period = std::accumulate(lengths.begin(), lengths.end(), 0.0);
    if (lengths.empty() || !std::isfinite(period))
        return;

    double passed = 0; // on the picture, since the line began
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        Vector3 from = toVector(points[i]), to = toVector(points[i + 1]);
        Projected a = project(view.toPicture, from), b = project(view.toPicture, to);
        const double nearA = a.z - view.nearDepth * a.w, nearB = b.z - view.nearDepth * b.w;
        if (nearA < 0 && nearB < 0)
            continue;
        if (nearA < 0)
            from = from + (to - from) * (nearA / (nearA - nearB));
        else if (nearB < 0)
            to = to + (from - to) * (nearB / (nearB - nearA));
        a = project(view.toPicture, from), b = project(view.toPicture, to);
        if (!(a.w > 0) || !(b.w > 0))
            continue;

        const FloatPoint start = a.place(), end = b.place();
        const double length = std::hypot(end.x - start.x, end.y - start.y);
        double first, last;
        if (length > 0 && std::isfinite(length) && clipToArea(start, end, area, first, last)) {
            dashesLeft -= (last - first) * length / period * double(lengths.size() / 2);
            if (dashesLeft < 0)
                emit({from, to});
            // Equal steps on the picture are none in space.
            const auto placeAt = [&](double share) {
                return from + (to - from) * (share * a.w / (b.w + share * (a.w - b.w)));
            };
            double position = std::floor((passed + first * length) / period) * period;
            for (std::size_t dash = 0; dashesLeft >= 0 && position < passed + last * length;
                 dash = (dash + 2) % lengths.size()) {
                const double begins = (position - passed) / length,
                             ends = (position + lengths[dash] - passed) / length;
                if (ends > first && begins < last)
                    emit({placeAt(std::max(begins, 0.0)), placeAt(std::min(ends, 1.0)),
                          begins >= 0 && position > 0, ends <= 1});
                position += lengths[dash] + lengths[dash + 1];
            }
        }
        passed += std::isfinite(length) ? length : 0;
    }
}
