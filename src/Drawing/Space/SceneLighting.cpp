#include "Drawing/Space/SceneLighting.h"

#include <algorithm>
#include <utility>

namespace {

constexpr double mostSpecularExponent = 128;

// How much of a point or spot light arrives in its direction, at that distance.
double strengthOf(SceneLight const& light, Vector3 const& toLight, double distance)
{
    std::array<double, 3> const& fading = light.attenuation;
    const double strength = 1 / std::max(fading[0] + (fading[1] + fading[2] * distance) * distance, 1e-6);
    if (light.kind != SceneLight::Kind::Spot)
        return strength;
    const double within = -Dot(light.direction, toLight);
    if (within < std::cos(light.coneAngle))
        return 0;
    return strength * std::pow(std::max(within, 0.0), light.spotExponent);
}

}

SceneLighting PlaceLights(SceneLighting const& lighting, SceneView const& view)
{
    Matrix4 fromEye = view.toEye;
    fromEye.invert();
    SceneLighting placed = lighting;
    for (SceneLight& light : placed.lights) {
        if (std::exchange(light.staysWithViewer, false)) {
            light.position = fromEye.mapPoint(light.position);
            light.direction = fromEye.mapVector(light.direction);
        }
        light.direction = Normalized(light.direction);
    }
    return placed;
}

SceneColor LightSurface(SurfaceLook const& look, SceneLighting const& lighting, Vector3 const& place,
                        Vector3 const& normal, SceneEye const& eye)
{
    if (!look.isLit)
        return look.color;
    SceneColor sum = look.glow + look.color * lighting.ambient;
    const Vector3 toEye = eye.directionFrom(place);
    const double exponent = std::clamp(look.specularExponent, 0.0, mostSpecularExponent);
    for (SceneLight const& light : lighting.lights) {
        const bool isDirectional = light.kind == SceneLight::Kind::Directional;
        const Vector3 way = light.position - place;
        const Vector3 toLight = isDirectional ? light.direction : Normalized(way);
        const double slant = Dot(normal, toLight);
        if (!(slant > 0))
            continue;
        const double strength = isDirectional ? 1 : strengthOf(light, toLight, Length(way));
        const double shine = std::max(Dot(Normalized(toLight + toEye), normal), 0.0);
        sum = sum + look.color * light.diffuse * float(slant * strength) +
              look.specular * light.specular * float(std::pow(shine, exponent) * strength);
    }
    return {std::min(sum.red, 1.0f), std::min(sum.green, 1.0f), std::min(sum.blue, 1.0f)};
}
