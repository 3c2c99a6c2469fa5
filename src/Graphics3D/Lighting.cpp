#include "Graphics3D/Lighting.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicsMessages.h"
#include "Graphics3D/Camera.h"
#include "Options/CommandNumbers.h"
#include "Options/TypedColor.h"
#include "Options/Values/OptionConversion.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace {

constexpr char automaticLights[] =
    R"({{"Ambient",RGBColor[0.312,0.188,0.4]},{"Directional",RGBColor[0.8,0,0],ImageScaled[{2,0,2}]},)"
    R"({"Directional",RGBColor[0,0.8,0],ImageScaled[{2,2,2}]},)"
    R"({"Directional",RGBColor[0,0,0.8],ImageScaled[{0,2,2}]}})";
constexpr char neutralLights[] =
    R"({{"Ambient",GrayLevel[0.35]},{"Directional",GrayLevel[0.37],ImageScaled[{2,0,2}]},)"
    R"({"Directional",GrayLevel[0.37],ImageScaled[{2,2,2}]},)"
    R"({"Directional",GrayLevel[0.37],ImageScaled[{0,2,2}]}})";

constexpr double mostConeAngle = 1.57079;

struct LightFault
{
    TextResource message;
    ExprObject const* where;
};

// A place with the coordinates in which it is given.
struct LightPlace
{
    Vector3 place; // in box units, or the viewer's
    bool isViewers = false;
};

class LightReader
{
public:
    explicit LightReader(PlotBox const& box) : box(box) {}

    SceneLighting lighting;

    void readEntry(ExprObject const* entry);

private:
    static bool isNamed(ExprObject const* entry)
    {
        return entry->isList() && entry->length() >= 2 && entry->part(1)->isString();
    }
    void readNamed(ExprObject const* entry);
    void readShort(ExprObject const* entry);

    static std::optional<SceneColor> readColor(ExprObject const* value);
    void readColors(ExprObject const* value, SceneLight& light) const;
    std::optional<LightPlace> findPlace(ExprObject const* value) const;
    LightPlace readPlace(ExprObject const* value) const;
    void setDirection(SceneLight& light, LightPlace const& from, LightPlace const& towards) const;
    static void readCone(ExprObject const* value, SceneLight& light);
    static void readAttenuation(ExprObject const* value, SceneLight& light);

    PlotBox const& box;
};

std::optional<SceneColor> LightReader::readColor(ExprObject const* value)
{
    TypedColor color;
    if (!ReadTypedColor(value, color) || !color.isColor())
        return std::nullopt;
    return SceneColor(TypedColorToRGBColor(color));
}

// A plain colour is that of highlights, too.
void LightReader::readColors(ExprObject const* value, SceneLight& light) const
{
    if (const std::optional<SceneColor> plain = readColor(value)) {
        light.diffuse = light.specular = *plain;
        return;
    }
    ExprObject const* items = value;
    if (items->hasHead("Directive") && items->length() == 1 && items->part(1)->isList())
        items = items->part(1);
    if ((!items->isList() && !items->hasHead("Directive")) || items->length() == 0)
        throw LightFault{TextResource::GEBadLightColorSpecification, value};
    for (int i = 1; i <= items->length(); ++i) {
        ExprObject const* const item = items->part(i);
        const bool isSpecular = item->hasHead("Specularity");
        ExprObject const* const given = isSpecular ? item->part(1) : item;
        std::optional<SceneColor> color;
        if (isSpecular && item->length() == 0) {
            color = SceneColor();
        } else if (isSpecular && item->length() == 1 && given->isNumber()) {
            const auto level = float(std::clamp(given->realValue(), 0.0, 1.0));
            color = SceneColor(level, level, level);
        } else if (!isSpecular || item->length() == 1) {
            color = readColor(given);
        }
        if (!color)
            throw LightFault{TextResource::GEBadLightColorSpecification, value};
        (isSpecular ? light.specular : light.diffuse) = *color;
    }
}

std::optional<LightPlace> LightReader::findPlace(ExprObject const* value) const
{
    OptionData data;
    ExprRef given(value);
    if (!ReadOptionData(CommandOrOption::FEGraphCoord3D, OptionValueType::Coordinate3D, given, data))
        return std::nullopt;
    GraphicCoordinate read;
    std::memcpy(&read, data.data(), sizeof read);
    if (read.has(CoordinatePart::Offset))
        return std::nullopt;
    const auto vector = [](double const* numbers) { return Vector3{numbers[0], numbers[1], numbers[2]}; };
    if (read.has(CoordinatePart::ImageScaled)) {
        const Vector3 seen = vector(read.scaled);
        return LightPlace{{seen.x, seen.y, -seen.z}, true};
    }
    if (!read.has(CoordinatePart::Scaled))
        return LightPlace{box.toBoxUnits(vector(read.plain))};
    Vector3 place;
    for (int axis = 0; axis < 3; ++axis)
        place[axis] = (read.scaled[axis] - 0.5) * box.ratios[axis];
    return LightPlace{place};
}

LightPlace LightReader::readPlace(ExprObject const* value) const
{
    const std::optional<LightPlace> place = findPlace(value);
    if (!place)
        throw LightFault{TextResource::GEBadLightPositionSpecification, value};
    return *place;
}

// A direction that the viewer gives is taken as it is, any other from that place to this.
void LightReader::setDirection(SceneLight& light, LightPlace const& from, LightPlace const& towards) const
{
    light.staysWithViewer = from.isViewers;
    light.direction = from.isViewers ? from.place : from.place - towards.place;
}

void LightReader::readCone(ExprObject const* value, SceneLight& light)
{
    const bool isPair = value->isVector(2);
    if (!isPair && !value->fitsMachineNumber())
        throw LightFault{TextResource::GEBadLightAngleSpecification, value};
    light.coneAngle = std::clamp(isPair ? value->partReal(1) : value->realValue(), 0.0, mostConeAngle);
    light.spotExponent = isPair ? std::clamp(value->partReal(2), 0.0, 128.0) : 0;
}

void LightReader::readAttenuation(ExprObject const* value, SceneLight& light)
{
    if (value->isVector(3)) {
        light.attenuation = {value->partReal(1), value->partReal(2), value->partReal(3)};
        return;
    }
    if (!value->fitsMachineNumber())
        throw LightFault{TextResource::GEBadLightDistanceAttenuationSpecification, value};
    const double power = value->realValue();
    light.attenuation = {double(power < 1), double(power >= 1 && power < 2), double(power >= 2)};
}

void LightReader::readNamed(ExprObject const* entry)
{
    const std::string_view name = entry->text(1);
    const int length = entry->length();
    if (name == "Ambient") {
        const std::optional<SceneColor> color = readColor(entry->part(2));
        if (!color)
            throw LightFault{TextResource::GEBadLightColorSpecification, entry->part(2)};
        lighting.ambient = *color;
        return;
    }
    const bool isDirectional = name == "Directional", isPoint = name == "Point", isSpot = name == "Spot";
    if (!(isDirectional || isPoint || isSpot) || length < (isSpot ? 4 : 3))
        throw LightFault{TextResource::GEBadLightColorSpecification, entry};

    SceneLight light;
    readColors(entry->part(2), light);
    ExprObject const* const where = entry->part(3);
    const bool isPair = !isPoint && !findPlace(where) && where->isListOf(2);
    const LightPlace first = readPlace(isPair ? where->part(1) : where);
    const LightPlace second = isPair   ? readPlace(where->part(2))
                              : isSpot ? LightPlace{box.toBoxUnits({})}
                                       : LightPlace{};
    if (isDirectional) {
        setDirection(light, first, second);
    } else {
        light.kind = isSpot ? SceneLight::Kind::Spot : SceneLight::Kind::Point;
        light.staysWithViewer = first.isViewers;
        light.position = first.place;
        light.direction = second.place - first.place;
    }
    if (isSpot)
        readCone(entry->part(4), light);
    if (const int place = isSpot ? 5 : 4; !isDirectional && length >= place)
        readAttenuation(entry->part(place), light);
    lighting.lights.push_back(light);
}

// {colour, from}, {colour, {from, attenuation}} and {colour, {{place, aim, cone}, attenuation}}.
void LightReader::readShort(ExprObject const* entry)
{
    if (!entry->isListOf(2)) {
        const std::optional<SceneColor> color = readColor(entry);
        if (!color)
            throw LightFault{TextResource::GEBadLightColorSpecification, entry};
        lighting.ambient = *color;
        return;
    }
    SceneLight light;
    readColors(entry->part(1), light);
    ExprObject const* const where = entry->part(2);
    if (const std::optional<LightPlace> from = findPlace(where)) {
        setDirection(light, *from, {});
    } else if (!where->isListOf(2)) {
        throw LightFault{TextResource::GEBadLightPositionSpecification, where};
    } else if (const std::optional<LightPlace> start = findPlace(where->part(1))) {
        setDirection(light, *start, {});
        readAttenuation(where->part(2), light);
    } else {
        ExprObject const* const places = where->part(1);
        if (!places->isListOf(2) && !places->isListOf(3))
            throw LightFault{TextResource::GEBadLightPositionSpecification, where};
        const LightPlace place = readPlace(places->part(1)), aim = readPlace(places->part(2));
        light.kind = SceneLight::Kind::Point;
        light.staysWithViewer = place.isViewers;
        light.position = place.place;
        if (places->length() == 3) {
            light.kind = SceneLight::Kind::Spot;
            light.direction = aim.place - place.place;
            readCone(places->part(3), light);
        }
        readAttenuation(where->part(2), light);
    }
    lighting.lights.push_back(light);
}

void LightReader::readEntry(ExprObject const* entry)
{
    if (isNamed(entry))
        readNamed(entry);
    else
        readShort(entry);
}

}

// What Automatic and "Neutral" stand for.
static ExprRef lightsNamed(ExprObject const* value)
{
    if (value->isString() && value->text() == std::string_view("Neutral"))
        return ParseStringToExpr(neutralLights);
    return value == BuiltinSymbol(Symbol::Automatic) ? ParseStringToExpr(automaticLights) : ExprRef(value);
}

SceneLighting ReadLighting(ExprObject const* given, PlotBox const& box, bool reports)
{
    const ExprRef value = lightsNamed(given);
    if (value == BuiltinSymbol(Symbol::None))
        return {};
    if (!value->isList()) {
        if (reports)
            ReportAboutExpression(TextResource::GEBadLightingSpecification, given);
        return {};
    }
    LightReader reader(box);
    for (int i = 1; i <= value->length(); ++i) {
        try {
            reader.readEntry(value->part(i));
        } catch (LightFault const& fault) {
            if (reports)
                ReportAboutExpression(fault.message, fault.where);
        }
    }
    return reader.lighting;
}

namespace {

class LightTurner
{
public:
    LightTurner(Camera const& camera, Vector3 const& axis, double radians) : camera(camera)
    {
        forViewer.setRotation(radians, axis);
        // From the viewer's axes to those of the box, where the eye looks along z.
        Matrix4 const& toEye = camera.viewMatrix();
        const auto row = [&toEye](int i) {
            return Normalized(Vector3{toEye[i][0], toEye[i][1], toEye[i][2]});
        };
        inBox.setRotation(radians, row(0) * axis.x + row(1) * axis.y - row(2) * axis.z);
    }

    // The places stand in the third part of an entry with a name, in the second of one without.
    ExprRef turnEntry(ExprObject const* entry) const
    {
        const bool isNamed = entry->isList() && entry->length() > 0 && entry->part(1)->isString();
        const int part = isNamed ? 3 : 2;
        if (!entry->isList() || entry->length() < part)
            return entry;
        ExprObject const* const where = entry->part(part);
        if (isPlace(where) || !where->isList())
            return ExprReplacePart(entry, part, turnPlace(where));
        // {place, aim}, or {place, attenuation}, or {{place, aim, cone}, attenuation}
        if (isNamed)
            return ExprReplacePart(entry, part, turnBoth(where));
        ExprObject const* const first = where->part(1);
        return ExprReplacePart(
            entry, part, ExprReplacePart(where, 1, isPlace(first) ? turnPlace(first) : turnBoth(first)));
    }

private:
    static bool isPlace(ExprObject const* value)
    {
        return value->isVector(3) ||
               ((value->isCallOf(Symbol::Scaled, 1) || value->isCallOf(Symbol::ImageScaled, 1)) &&
                value->part(1)->isVector(3));
    }
    ExprRef turnBoth(ExprObject const* places) const
    {
        ExprRef turned(places);
        for (int i = 1; places->isList() && i <= std::min(places->length(), 2); ++i)
            turned = ExprReplacePart(turned, i, turnPlace(places->part(i)));
        return turned;
    }
    ExprRef turnPlace(ExprObject const* place) const
    {
        if (!isPlace(place))
            return place;
        ExprObject const* const numbers = place->isVector(3) ? place : place->part(1);
        const Vector3 given = {numbers->partReal(1), numbers->partReal(2), numbers->partReal(3)};
        const auto toList = [](Vector3 const& vector) {
            return MakeListExpr({vector.x, vector.y, vector.z});
        };
        if (place->isCallOf(Symbol::ImageScaled, 1))
            return MakeFunctionExpr(Symbol::ImageScaled, toList(forViewer.mapVector(given)));
        PlotBox const& box = camera.plotBox();
        const bool isScaled = !place->isVector(3);
        const auto around = [&](Vector3 const& inUnits) {
            return camera.viewCenter() + inBox.mapVector(inUnits - camera.viewCenter());
        };
        if (!isScaled)
            return toList(box.toPlot(around(box.toBoxUnits(given))));
        Vector3 place3;
        for (int axis = 0; axis < 3; ++axis)
            place3[axis] = (given[axis] - 0.5) * box.ratios[axis];
        place3 = around(place3);
        for (int axis = 0; axis < 3; ++axis)
            place3[axis] = place3[axis] / box.ratios[axis] + 0.5;
        return MakeFunctionExpr(Symbol::Scaled, toList(place3));
    }

    Camera const& camera;
    Matrix4 forViewer, inBox;
};

}

ExprRef TurnLights(ExprObject const* value, Camera const& camera, Vector3 const& axis, double radians)
{
    const ExprRef lights = lightsNamed(value);
    if (!lights->isList())
        return lights;
    const LightTurner turner(camera, axis, radians);
    std::vector<ExprRef> turned;
    for (int i = 1; i <= lights->length(); ++i)
        turned.push_back(turner.turnEntry(lights->part(i)));
    return MakeListExpr(std::span<ExprRef const>(turned));
}
