#include "Drawing/Space/DepthOrder.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <random>

namespace {

using Pieces = std::vector<SortedPiece>;

// What lies within this distance of a plane lies on it.
constexpr double tolerance = 1e-6;

struct Sides
{
    bool isInFront = false, isBehind = false;
};

Sides sidesOf(SortedPiece const& piece, SpaceGeometry::PlaneEquation const& plane)
{
    Sides sides;
    for (SortedPiece::Corner const& corner : piece.corners) {
        const double distance = plane.distance(corner.place);
        sides.isInFront = sides.isInFront || distance > tolerance;
        sides.isBehind = sides.isBehind || distance < -tolerance;
    }
    return sides;
}

SortedPiece::Corner between(SortedPiece::Corner const& a, SortedPiece::Corner const& b, double part)
{
    const auto share = float(part);
    return {a.place + (b.place - a.place) * part, a.color * (1 - share) + b.color * share,
            a.opacity + share * (b.opacity - a.opacity), a.isOutline, a.isBesideRest};
}

// Finds planes that cut few pieces and leave as many on one side as on the other. Where each polygon has all
// others on one side, as in what is round, a plane across the box serves better than any of theirs.
class PlaneChoice
{
public:
    struct Chosen
    {
        SpaceGeometry::PlaneEquation plane;
        std::size_t polygon = std::size_t(-1); // that lies in it
    };

    Chosen choose(Pieces const& pieces)
    {
        std::vector<std::size_t> polygons;
        for (std::size_t i = 0; i < mostTried; ++i)
            if (const std::size_t tried = any(pieces.size()); pieces[tried].corners.size() > 2)
                polygons.push_back(tried);
        for (std::size_t i = 0; i < pieces.size() && polygons.empty(); ++i)
            if (pieces[i].corners.size() > 2)
                polygons.push_back(i);

        Chosen best;
        double leastCost = 1e300;
        const auto consider = [&](SpaceGeometry::PlaneEquation const& plane, std::size_t polygon) {
            if (const double cost = costOf(plane, pieces); cost < leastCost) {
                best = {plane, polygon};
                leastCost = cost;
            }
        };
        for (const std::size_t polygon : polygons)
            consider(pieces[polygon].plane, polygon);
        if (pieces.size() > fewPieces)
            for (int axis = 0; axis < 3; ++axis) {
                Vector3 normal;
                normal[axis] = 1;
                SpaceGeometry::PlaneEquation across;
                across.set(normal, pieces[any(pieces.size())].corners[0].place);
                consider(across, std::size_t(-1));
            }
        return best;
    }

private:
    static constexpr std::size_t mostTried = 5, sampleSize = 24, fewPieces = 40;

    std::size_t any(std::size_t count) { return std::size_t(random()) % count; }

    double costOf(SpaceGeometry::PlaneEquation const& plane, Pieces const& pieces)
    {
        constexpr double cutCost = 4;
        int inFront = 0, behind = 0;
        const std::size_t count = std::min(pieces.size(), sampleSize);
        for (std::size_t i = 0; i < count; ++i) {
            const Sides sides = sidesOf(pieces[pieces.size() <= sampleSize ? i : any(pieces.size())], plane);
            inFront += sides.isInFront, behind += sides.isBehind;
        }
        const int cuts = std::max(inFront + behind - int(count), 0);
        return cutCost * cuts + std::abs(inFront - behind);
    }

    std::minstd_rand random; // the same each time, so that pictures are, too
};

// Beyond this a picture is smaller, and made sooner.
constexpr std::size_t MostCuts = 10'000;

void append(Pieces& ordered, Pieces& next)
{
    std::ranges::move(next, std::back_inserter(ordered));
}

// By the distance of each, but the pieces of a line stay together.
void orderByDistance(Pieces& pieces, SceneEye const& eye)
{
    struct Sum
    {
        double nearness = 0;
        int count = 0;
    };
    const auto ownNearness = [&eye](SortedPiece const& piece) {
        Vector3 const& place = piece.corners[0].place;
        return eye.isAtInfinity ? Dot(place, eye.place) : -Distance(place, eye.place);
    };
    std::map<std::uint32_t, Sum> owners;
    for (SortedPiece const& piece : pieces) {
        Sum& sum = owners[piece.owner];
        sum.nearness += ownNearness(piece);
        ++sum.count;
    }
    const auto nearness = [&](SortedPiece const& piece) {
        Sum const& sum = owners[piece.owner];
        return std::pair(piece.corners.size() > 2 ? ownNearness(piece) : sum.nearness / sum.count,
                         piece.owner);
    };
    std::ranges::stable_sort(pieces, {}, nearness);
}

}

void CutPiece(SortedPiece const& piece, SpaceGeometry::PlaneEquation const& plane, SortedPiece& front,
              SortedPiece& behind, SortedPiece const* later)
{
    for (SortedPiece* part : {&front, &behind}) {
        part->corners.clear();
        part->plane = piece.plane;
        part->owner = piece.owner;
    }
    const std::size_t count = piece.corners.size(), edges = count > 2 ? count : count - 1;
    const auto sideOf = [&](SortedPiece::Corner const& corner) {
        const double distance = plane.distance(corner.place);
        return distance > tolerance ? 1 : distance < -tolerance ? -1 : 0;
    };
    // Edges that come to lie in the plane are no outline.
    const auto beginCut = [later](SortedPiece& part) {
        part.corners.back().isOutline = false;
        part.corners.back().isBesideRest = &part == later;
    };
    for (std::size_t i = 0; i < count; ++i) {
        SortedPiece::Corner const &here = piece.corners[i], &next = piece.corners[(i + 1) % count];
        const int side = sideOf(here), nextSide = sideOf(next);
        if (side >= 0)
            front.corners.push_back(here);
        if (side <= 0)
            behind.corners.push_back(here);
        if (side == 0 && nextSide < 0)
            beginCut(front);
        if (side == 0 && nextSide > 0)
            beginCut(behind);
        if (i >= edges || side * nextSide >= 0)
            continue;
        const double from = plane.distance(here.place), to = plane.distance(next.place);
        const SortedPiece::Corner cut = between(here, next, from / (from - to));
        front.corners.push_back(cut);
        behind.corners.push_back(cut);
        beginCut(side > 0 ? front : behind);
    }
    const std::size_t least = std::min<std::size_t>(count, 3);
    for (SortedPiece* part : {&front, &behind})
        if (part->corners.size() < least)
            part->corners.clear();
}

SortedPieces FromBackToFront(std::vector<SortedPiece> all, SceneEye const& eye)
{
    // Lists that are yet to be put in order, the farthest last, and lists that lie in one plane.
    struct Part
    {
        Pieces pieces;
        bool isInOrder = false;
    };
    std::vector<Part> parts;
    parts.push_back({std::move(all)});
    PlaneChoice choice;
    SortedPieces ordered;
    std::size_t cuts = 0;
    while (!parts.empty()) {
        Part part = std::move(parts.back());
        parts.pop_back();
        Pieces& pieces = part.pieces;
        if (part.isInOrder || pieces.size() < 2) {
            append(ordered.pieces, pieces);
            continue;
        }
        const bool hasAreas =
            std::ranges::any_of(pieces, [](SortedPiece const& piece) { return piece.corners.size() > 2; });
        if (!hasAreas || cuts > MostCuts) {
            orderByDistance(pieces, eye);
            append(ordered.pieces, pieces);
            ordered.isExact = ordered.isExact && !hasAreas;
            continue;
        }

        const PlaneChoice::Chosen chosen = choice.choose(pieces);
        const bool seesFront =
            chosen.plane.normal() == Vector3{} ||
            (eye.isAtInfinity ? Dot(chosen.plane.normal(), eye.place) : chosen.plane.distance(eye.place)) > 0;
        Pieces inFront, inPlane, behind;
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            SortedPiece& piece = pieces[i];
            const Sides sides = i == chosen.polygon ? Sides{} : sidesOf(piece, chosen.plane);
            if (sides.isInFront && sides.isBehind) {
                ++cuts;
                SortedPiece &front = inFront.emplace_back(), &back = behind.emplace_back();
                CutPiece(piece, chosen.plane, front, back, seesFront ? &front : &back);
                for (Pieces* list : {&inFront, &behind})
                    if (list->back().corners.empty())
                        list->pop_back();
            } else {
                (sides.isInFront ? inFront : sides.isBehind ? behind : inPlane).push_back(std::move(piece));
            }
        }
        parts.push_back({std::move(seesFront ? inFront : behind)});
        parts.push_back({std::move(inPlane), true});
        parts.push_back({std::move(seesFront ? behind : inFront)});
    }
    return ordered;
}
