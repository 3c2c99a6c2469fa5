#include "Graphics3D/Camera.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr double leastAngle = 0.001, mostAngle = 179.999;

double toDegrees(double radians)
{
    return radians * 180 / std::numbers::pi;
}

// Turns the picture so that this direction goes up in it.
Matrix4 uprightTurn(Matrix4 const& toEye, Vector3 const& vertical)
{
    const Vector3 up = toEye.mapVector(vertical);
    Matrix4 turn;
    if (std::hypot(up.x, up.y) > 1e-12 * Length(up))
        turn.setAlignXYToY(up.x, up.y);
    return turn;
}

}

Vector3 Camera::corner(int i) const
{
    Vector3 place;
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = (i >> axis & 1 ? 0.5 : -0.5) * box.ratios[axis];
    return place;
}

bool Camera::isFaceInFront(int axis, bool isAtMost) const
{
    Vector3 normal;
    normal[axis] = isAtMost ? 1 : -1;
    return makeView({}).eye().isBefore(normal, corner(isAtMost ? 7 : 0));
}

bool Camera::isEdgeInFront(int corner, int axis) const
{
    const int first = (axis + 1) % 3, second = (axis + 2) % 3;
    return isFaceInFront(first, corner >> first & 1) || isFaceInFront(second, corner >> second & 1);
}

bool Camera::isInView(Vector3 const& place) const
{
    if (!(toPlane.apply(3, place) > 0))
        return false;
    const double depth = toPlane.mapPoint(place).z;
    return !isCut || (depth >= nearDepth && depth <= farDepth);
}

std::array<Vector3, 2> Camera::lineOfSight(FloatPoint const& inPlane) const
{
    Matrix4 fromPlane = toPlane;
    fromPlane.invert();
    const Vector3 near = fromPlane.mapPoint({inPlane.x, inPlane.y, nearDepth}),
                  far = fromPlane.mapPoint({inPlane.x, inPlane.y, farDepth}), way = Normalized(far - near);
    // As parts of the way from the near point: between its two faces each axis has a stretch of it.
    double enters = -1e300, leaves = 1e300;
    std::array<double, 2> mostDirect = {0, Distance(near, far)};
    double steepest = 0;
    for (int axis = 0; axis < 3; ++axis) {
        if (way[axis] == 0)
            continue;
        const double half = box.ratios[axis] / 2;
        const auto [first, last] =
            std::minmax({(-half - near[axis]) / way[axis], (half - near[axis]) / way[axis]});
        enters = std::max(enters, first);
        leaves = std::min(leaves, last);
        if (std::abs(way[axis]) > steepest) {
            steepest = std::abs(way[axis]);
            mostDirect = {first, last};
        }
    }
    if (enters < leaves)
        mostDirect = {enters, leaves};
    return {box.toPlot(near + way * mostDirect[0]), box.toPlot(near + way * mostDirect[1])};
}

void Camera::setUp(PlotBox const& plotBox, ViewRequest const& request)
{
    box = plotBox;
    isParallel = request.isAtInfinity;
    isCut = request.range.has_value();
    Vector3 vertical;
    for (int axis = 0; axis < 3; ++axis) {
        centerPlace[axis] = (request.center[axis] - 0.5) * box.ratios[axis];
        vertical[axis] = request.vertical[axis] * box.ratios[axis];
    }
    eyePlace = request.viewPoint;
    if (!(Distance(eyePlace, centerPlace) > 1e-10))
        eyePlace.x -= 0.5;
    const Vector3 sight = Normalized(centerPlace - eyePlace);
    for (const Vector3 other : {Vector3{0, 0, 1}, Vector3{0, 1, 0}})
        if (!(Length(Cross(sight, Normalized(vertical))) > 1e-10))
            vertical = other;
    up = Normalized(vertical);

    if (request.viewMatrix) {
        // It begins at plot coordinates.
        Matrix4 toPlot;
        for (int axis = 0; axis < 3; ++axis) {
            const double size = box.most[axis] - box.least[axis];
            toPlot[axis][std::size_t(axis)] = box.ratios[axis] > 0 ? size / box.ratios[axis] : 0;
            toPlot[axis][3] = box.least[axis] + size / 2;
        }
        toEye = *request.viewMatrix * toPlot;
        Matrix4 fromEye = toEye;
        if (fromEye.invert())
            eyePlace = fromEye.mapPoint({});
    } else {
        Vector3 direction = sight;
        toEye.setLookAlong(direction);
        toEye.negateRowZ();
        toEye.preMultiply(uprightTurn(toEye, up));
        Matrix4 moved;
        moved.setTranslation(-eyePlace.x, -eyePlace.y, -eyePlace.z);
        toEye.postMultiply(moved);
    }
    seesWholeBox = true;
    for (int i = 0; i < 8; ++i)
        seesWholeBox = seesWholeBox && toEye.mapPoint(corner(i)).z > 1e-6;
    angle = std::clamp(request.angle ? *request.angle : automaticAngle(request), leastAngle, mostAngle);

    Matrix4 toMiddle;
    projection = {};
    if (request.isAtInfinity) {
        // As large as it is seen from the point that stands for the direction.
        const double shown = Distance(eyePlace, centerPlace) * std::tan(angle * std::numbers::pi / 360);
        projection.scaleRows(0.5 / shown, 0.5 / shown, 0.5);
    } else {
        projection.setPerspective(0.5, angle);
    }
    toMiddle.setTranslation(0.5, 0.5, 0);
    projection.preMultiply(toMiddle);
    if (request.projectionMatrix) {
        projection = *request.projectionMatrix;
        if (const double scale = projection[0][0]; scale > 0 && projection[3][2] != 0)
            angle = std::clamp(2 * toDegrees(std::atan(0.5 / scale)), leastAngle, mostAngle);
    }
    toPlane = projection * toEye;
    findDepths(request);
    findImageRange(request);
}

double Camera::automaticAngle(ViewRequest const& request) const
{
    // Half the picture is then a box unit.
    if (request.isAtInfinity)
        return 2 * toDegrees(std::atan(1 / Distance(eyePlace, centerPlace)));
    const Vector3 center = toEye.mapPoint(centerPlace);
    double half = 0, radius = 0;
    for (int i = 0; i < 8; ++i) {
        const Vector3 place = toEye.mapPoint(corner(i));
        half = std::max(half, std::acos(std::clamp(Dot(Normalized(place), Normalized(center)), -1.0, 1.0)));
        radius = std::max(radius, Distance(place, center));
    }
    if (request.isSphericalRegion)
        half = radius < Length(center) ? std::asin(radius / Length(center)) : std::numbers::pi / 2;
    return std::min(2 * toDegrees(half), request.mostAutomaticAngle);
}

void Camera::findDepths(ViewRequest const& request)
{
    constexpr double leastNearness = 0.001;
    double near = 1e300, far = 0;
    for (int i = 0; i < 8; ++i) {
        const double distance = toEye.mapPoint(corner(i)).z;
        near = std::min(near, distance);
        far = std::max(far, distance);
    }
    if (request.range) {
        near = std::min((*request.range)[0], (*request.range)[1]);
        far = std::max((*request.range)[0], (*request.range)[1]);
    }
    distances = {std::max(near, 0.0), std::max(far, 0.0)};
    if (!request.range) {
        // Lines on the faces of the box are moved towards the eye.
        near -= 2 * MarksBeforeSurfaces;
        far += 2 * MarksBeforeSurfaces;
    }
    if (!request.isAtInfinity) {
        far = std::max(far, 1e-6);
        near = std::max(near, leastNearness * far);
    }
    nearDepth = projection.mapPoint({0, 0, near}).z;
    farDepth = projection.mapPoint({0, 0, far}).z;
    if (nearDepth > farDepth)
        std::swap(nearDepth, farDepth);
}

void Camera::findImageRange(ViewRequest const& request)
{
    image = {0, 1, 0, 1};
    // Once it is moved aside, what leaves the picture is cut.
    const bool isCentered = request.imageCenter.x == 0.5 && request.imageCenter.y == 0.5;
    const bool fitsBox = !request.angle && !request.projectionMatrix && !request.imageRange && seesWholeBox;
    isShowingBox = fitsBox && isCentered;
    const bool isAsLargeAsBox = fitsBox && !request.isSphericalRegion && !request.range;
    isFollowing = isAsLargeAsBox && isCentered;
    if (request.imageRange) {
        image = *request.imageRange;
        imagePlace = request.imageCenter;
        return;
    }
    if (isAsLargeAsBox) {
        image = {1e300, -1e300, 1e300, -1e300};
        for (int i = 0; i < 8; ++i) {
            const Vector3 place = toPlane.mapPoint(corner(i));
            image.left = std::min(image.left, place.x);
            image.right = std::max(image.right, place.x);
            image.bottom = std::min(image.bottom, place.y);
            image.top = std::max(image.top, place.y);
        }
    }
    imagePlace = request.imageCenter;
    const double x = request.imageCenter.x - 0.5, y = request.imageCenter.y - 0.5;
    image = {image.left + x, image.right + x, image.bottom + y, image.top + y};
    // A box that is seen as a line still has a picture.
    constexpr double leastSize = 1e-6;
    if (!(image.right - image.left > leastSize))
        image.right = image.left + leastSize;
    if (!(image.top - image.bottom > leastSize))
        image.top = image.bottom + leastSize;
}

SceneView Camera::makeView(Transform2D const& planeToPicture) const
{
    Matrix4 toPoints;
    toPoints.setPlaneTransform(planeToPicture);
    SceneView view;
    view.toEye = toEye;
    view.toPicture = toPoints * toPlane;
    view.nearDepth = nearDepth;
    view.farDepth = farDepth;
    return view;
}

double UnitsOfSight(PlotBox const& box, Vector3 const& from)
{
    const Vector3 middle = box.toPlot({}), sight = Normalized(middle - box.toPlot(from));
    return Length(box.toBoxUnits(middle + sight));
}
