#include "Drawing/Space/SceneView.h"

// The eye is the one point that has no place in the picture.
SceneEye SceneView::eye() const
{
    std::array<double, 4> const &x = toPicture[0], &y = toPicture[1], &w = toPicture[3];
    const auto minor = [&](std::size_t a, std::size_t b, std::size_t c) {
        return Dot({x[a], x[b], x[c]}, Cross({y[a], y[b], y[c]}, {w[a], w[b], w[c]}));
    };
    const Vector3 place = {minor(1, 2, 3), -minor(0, 2, 3), minor(0, 1, 3)};
    const double divisor = -minor(0, 1, 2);
    // Beyond this distance lines of sight are parallel for all that can be seen.
    if (std::abs(divisor) * 1e7 > Length(place))
        return {place * (1 / divisor), false};
    const Vector3 direction = Normalized(place);
    return {Dot({toPicture[2][0], toPicture[2][1], toPicture[2][2]}, direction) > 0 ? -direction : direction,
            true};
}

bool SceneView::isUsable() const
{
    double sum = nearDepth + farDepth;
    for (auto const& row : toPicture.rows)
        for (const double element : row)
            sum += element;
    return std::isfinite(sum);
}
