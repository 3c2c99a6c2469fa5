// How the elements of a scene look, and the lights that fall on them.
#pragma once

#include "Drawing/Space/Matrix4.h"
#include "Options/TypedColor.h"

#include <memory>
#include <optional>
#include <vector>

// Red, green and blue from 0 to 1.
struct SceneColor
{
    float red = 0, green = 0, blue = 0;

    SceneColor() = default;
    constexpr SceneColor(float red, float green, float blue) : red(red), green(green), blue(blue) {}
    explicit SceneColor(RGBColor const& color);

    RGBColor toRGBColor() const;

    friend constexpr SceneColor operator+(SceneColor const& a, SceneColor const& b)
    {
        return {a.red + b.red, a.green + b.green, a.blue + b.blue};
    }
    friend constexpr SceneColor operator*(SceneColor const& a, SceneColor const& b)
    {
        return {a.red * b.red, a.green * b.green, a.blue * b.blue};
    }
    friend constexpr SceneColor operator*(SceneColor const& a, float factor)
    {
        return {a.red * factor, a.green * factor, a.blue * factor};
    }
    friend constexpr bool operator==(SceneColor const&, SceneColor const&) = default;
};

// A length as styles have it: in points, or as a part of the plot's width.
struct SceneLength
{
    double value = 0;
    bool isPartOfWidth = false;

    friend constexpr bool operator==(SceneLength const&, SceneLength const&) = default;
};

struct SceneLight
{
    enum class Kind : std::uint8_t
    {
        Directional,
        Point,
        Spot
    };

    Kind kind = Kind::Directional;
    // Its place or direction is the viewer's: x to the right, y up, z away from the eye.
    bool staysWithViewer = false;
    SceneColor diffuse = {}, specular = {};
    Vector3 position = {};  // of a point or spot light, in box units
    Vector3 direction = {}; // towards a directional light; where a spot light shines
    double coneAngle = 0, spotExponent = 0;
    // Constant, linear and quadratic, by distances in box units.
    std::array<double, 3> attenuation = {1, 0, 0};

    friend bool operator==(SceneLight const&, SceneLight const&) = default;
};

struct SceneLighting
{
    SceneColor ambient;
    std::vector<SceneLight> lights;

    friend bool operator==(SceneLighting const&, SceneLighting const&) = default;
};

// One side of a surface. A plain colour shows as it is; with `isLit` it is what light makes of it.
struct SurfaceLook
{
    SceneColor color, specular, glow;
    double specularExponent = 0;
    double opacity = 1;
    bool isLit = false;
    bool isDrawn = true;

    SurfaceLook() = default;
    explicit SurfaceLook(TypedColor const& color, double opacity = 1);
    // Of what the options of one side say. Without face colour and specular colour the glow shows alone.
    SurfaceLook(TypedColor const& face, TypedColor const& glow, TypedColor const& specular,
                double specularExponent, double opacity);

    friend bool operator==(SurfaceLook const&, SurfaceLook const&) = default;
};

// Also of the edges of polygons.
struct LineStyle
{
    SceneColor color = {};
    double opacity = 1;
    SceneLength thickness{0.5};
    // Lengths of dashes and gaps in turn; none make a solid line.
    std::vector<SceneLength> dashing = {};
    bool antialiasing = true;

    friend bool operator==(LineStyle const&, LineStyle const&) = default;
};

struct DotStyle
{
    SceneColor color = {};
    double opacity = 1;
    SceneLength diameter{1};
    bool antialiasing = true;

    friend bool operator==(DotStyle const&, DotStyle const&) = default;
};

struct SurfaceStyle
{
    SurfaceLook front, back;
    std::optional<LineStyle> edges;
    bool antialiasing = true;
    // Lights of its own; null for those of the view.
    std::shared_ptr<SceneLighting const> lighting;

    friend bool operator==(SurfaceStyle const& a, SurfaceStyle const& b)
    {
        const bool areLitAlike =
            a.lighting == b.lighting || (a.lighting && b.lighting && *a.lighting == *b.lighting);
        return areLitAlike && a.front == b.front && a.back == b.back && a.edges == b.edges &&
               a.antialiasing == b.antialiasing;
    }
};
