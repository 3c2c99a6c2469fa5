#include "Drawing/Space/Painter/ScenePainter.h"

#include "Drawing/DrawingLimit.h"
#include "Drawing/Space/Dashes.h"
#include "Drawing/Space/Painter/CoarseScene.h"
#include "Drawing/Space/Painter/DriverFailure.h"
#include "Drawing/Space/SceneLighting.h"

#include <algorithm>
#include <chrono>
#include <cmath>

namespace {

// Larger pictures are painted in parts.
constexpr int mostTilePixels = 1000;
constexpr double mostPixelsAcross = 4000;

// The blocks as shaders see them.
using Vector = std::array<float, 4>;

struct ViewBlock
{
    std::array<Vector, 4> toClip; // column by column
    Vector eye, samplesX, samplesY;
    float width, height, nearer, unused;
};

struct LookBlock
{
    Vector color, specular, glow;
};

// Kinds of styles, as bits.
enum Path : std::uint32_t
{
    ThinOpaque = 1,
    BroadOpaque = 2,
    ThinTranslucent = 4,
    BroadTranslucent = 8,
    // Of balls.
    BothSidesOpaque = 1,
    SomeSideOpaque = 2,
    SomeSideTranslucent = 4
};

struct SurfaceBlock
{
    LookBlock front, back;
    Vector edge;
    std::uint32_t edgePath, lighting, path, unused;
};

struct LightBlock
{
    Vector place, diffuse, specular, aim, fading;
};

struct PlainLightsBlock
{
    Vector ambient;
    std::array<LightBlock, Shading::mostPlainLights> lights;
};

struct LightingBlock
{
    Vector ambient;
    std::uint32_t first, count, unused1, unused2;
};

struct StrokeBlock
{
    Vector color;
    float halfWidth;
    std::uint32_t path, unused1, unused2;
};

Vector toVector(SceneColor const& color, double last)
{
    return {color.red, color.green, color.blue, float(last)};
}

Vector toVector(Vector3 const& vector, double last)
{
    return {float(vector.x), float(vector.y), float(vector.z), float(last)};
}

LookBlock makeBlock(SurfaceLook const& look)
{
    return {toVector(look.color, look.isDrawn ? look.opacity : -1),
            toVector(look.specular, std::clamp(look.specularExponent, 0.0, 128.0)),
            toVector(look.glow, look.isLit ? 1 : 0)};
}

// The style is drawn as these bits say when it has dashes, or when it has none.
StrokeBlock makeBlock(SceneColor const& color, double opacity, double pixels)
{
    const bool isThin = !(pixels > 1.01), isOpaque = opacity >= 1;
    const Path path = isOpaque ? isThin ? ThinOpaque : BroadOpaque
                      : isThin ? ThinTranslucent
                               : BroadTranslucent;
    return {toVector(color, opacity), float(std::min(pixels, mostPixelsAcross) / 2), path, 0, 0};
}

// Whether surfaces whose front is seen show their corners counter-clockwise on the tile.
bool isSeenCounterClockwise(Matrix4 const& toClip, SceneEye const& eye)
{
    Matrix4 fromClip = toClip;
    if (!fromClip.invert())
        return true;
    const Vector3 middle = fromClip.mapPoint({0, 0, 0}), toEye = eye.directionFrom(middle);
    const double size = eye.isAtInfinity ? 1 : Distance(eye.place, middle);
    const Vector3 aside = Cross(std::abs(toEye.z) < 0.9 ? Vector3{0, 0, 1} : Vector3{1, 0, 0}, toEye);
    const Vector3 a = toClip.mapPoint(middle), b = toClip.mapPoint(middle + aside * size) - a,
                  c = toClip.mapPoint(middle + Cross(toEye, aside) * size) - a;
    return b.x * c.y - b.y * c.x > 0;
}

std::uint32_t ballPath(SurfaceStyle const& style)
{
    std::uint32_t path = BothSidesOpaque;
    for (SurfaceLook const* look : {&style.front, &style.back}) {
        const bool isOpaque = look->opacity >= 1;
        if (!look->isDrawn || !isOpaque)
            path &= ~BothSidesOpaque;
        if (look->isDrawn)
            path |= isOpaque ? SomeSideOpaque : SomeSideTranslucent;
    }
    return path & BothSidesOpaque ? std::uint32_t(BothSidesOpaque) : path;
}

}

// The pixels of a tile, with their samples and without.
class ScenePainter::Target
{
public:
    Target(int width, int height) : width(width), height(height)
    {
        glGenFramebuffers(3, frames.data());
        glGenTextures(2, textures.data());
        glGenRenderbuffers(1, &plain);
        const GLenum formats[] = {GL_RGBA8, GL_DEPTH_COMPONENT32F};
        for (std::size_t i = 0; i < 2; ++i) {
            glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, textures[i]);
            glTexImage2DMultisample(GL_TEXTURE_2D_MULTISAMPLE, SamplesPerPixel, formats[i], width, height,
                                    GL_TRUE);
        }
        glBindRenderbuffer(GL_RENDERBUFFER, plain);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);

        const auto attachColor = [&](GLuint frame) {
            glBindFramebuffer(GL_FRAMEBUFFER, frame);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D_MULTISAMPLE,
                                   textures[0], 0);
        };
        attachColor(frames[0]);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D_MULTISAMPLE, textures[1],
                               0);
        check();
        attachColor(frames[1]);
        check();
        glBindFramebuffer(GL_FRAMEBUFFER, frames[2]);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, plain);
        check();
    }
    ~Target()
    {
        glDeleteFramebuffers(3, frames.data());
        glDeleteTextures(2, textures.data());
        glDeleteRenderbuffers(1, &plain);
    }

    bool holds(int neededWidth, int neededHeight) const
    {
        return width >= neededWidth && height >= neededHeight;
    }

    void beginPicture() const { glBindFramebuffer(GL_FRAMEBUFFER, frames[0]); }
    // The depths can then be read.
    void beginBlending() const
    {
        glBindFramebuffer(GL_FRAMEBUFFER, frames[1]);
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, textures[1]);
    }
    void read(int pictureWidth, int pictureHeight, std::uint32_t* pixels, std::size_t stride) const
    {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, frames[0]);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frames[2]);
        glBlitFramebuffer(0, 0, pictureWidth, pictureHeight, 0, 0, pictureWidth, pictureHeight,
                          GL_COLOR_BUFFER_BIT, GL_NEAREST);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, frames[2]);
        glPixelStorei(GL_PACK_ROW_LENGTH, GLint(stride));
        glReadPixels(0, 0, pictureWidth, pictureHeight, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels);
    }

private:
    static void check()
    {
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            throw DriverFailure("The driver has no room for a picture.");
    }

    int width, height;
    std::array<GLuint, 3> frames = {};
    std::array<GLuint, 2> textures = {};
    GLuint plain = 0;
};

// One picture of a scene.
class ScenePainter::Frame
{
public:
    Frame(ScenePainter& painter, DeviceScene& device, Scene const& scene, SceneView const& view,
          PictureWish const& wish, PictureRows const& rows)
        : painter(painter), device(device), scene(scene), view(view), wish(wish), rows(rows)
    {}

    void paint()
    {
        makeStyles();
        makeDashes();
        for (int top = 0; top < rows.height; top += mostTilePixels)
            for (int left = 0; left < rows.width; left += mostTilePixels)
                paintTile({left, top, std::min(mostTilePixels, rows.width - left),
                           std::min(mostTilePixels, rows.height - top)});
    }

private:
    struct Tile
    {
        int left, top, width, height;
    };

    void makeStyles();
    void makeLightings(std::vector<SurfaceBlock>& blocks);
    void makeDashes();
    void beginTile(Tile const& tile);
    void paintTile(Tile const& tile);
    bool collectTranslucent(Tile const& tile);

    double toPixels(SceneLength const& length) const { return view.toPoints(length) * wish.density; }
    void draw(Shape shape, Pass pass, std::uint32_t path, std::uint32_t present, DriverBuffer const& items,
              GLsizei count);
    void drawSquares(GLsizei count);
    void drawTriangles(Pass pass, DeviceScene::Range const& range);
    void drawLayers();
    void drawMarks(Pass pass);

    ScenePainter& painter;
    DeviceScene& device;
    Scene const& scene;
    SceneView const& view;
    PictureWish const& wish;
    PictureRows const& rows;

    // The kinds that there are.
    std::uint32_t linePaths = 0, edgePaths = 0, dashPaths = 0, dotPaths = 0, ballPaths = 0;
    GLsizei dashCount = 0;
    Shading shading;
};

void ScenePainter::Frame::makeLightings(std::vector<SurfaceBlock>& blocks)
{
    std::vector<LightBlock> lights;
    std::vector<LightingBlock> lightings;
    const auto add = [&](SceneLighting const& lighting) {
        const SceneLighting placed = PlaceLights(lighting, view);
        lightings.push_back({toVector(placed.ambient, 1), std::uint32_t(lights.size()),
                             std::uint32_t(placed.lights.size()), 0, 0});
        for (SceneLight const& light : placed.lights) {
            const bool isDirectional = light.kind == SceneLight::Kind::Directional;
            const bool isSpot = light.kind == SceneLight::Kind::Spot;
            lights.push_back(
                {toVector(isDirectional ? light.direction : light.position, !isDirectional),
                 toVector(light.diffuse, light.spotExponent),
                 toVector(light.specular, 1),
                 toVector(light.direction, isSpot ? std::cos(light.coneAngle) : -2),
                 {float(light.attenuation[0]), float(light.attenuation[1]), float(light.attenuation[2]), 0}});
        }
    };
    add(view.lighting);
    std::map<SceneLighting const*, std::uint32_t> known;
    for (std::size_t i = 0; i < scene.surfaces.size(); ++i)
        if (SceneLighting const* own = scene.surfaces[i].lighting.get()) {
            const auto [place, isNew] = known.try_emplace(own, std::uint32_t(lightings.size()));
            if (isNew)
                add(*own);
            blocks[i].lighting = place->second;
        }
    const auto isPlain = [](LightBlock const& light) { return light.place[3] == 0; };
    if (lightings.size() == 1 && lights.size() <= Shading::mostPlainLights &&
        std::ranges::all_of(lights, isPlain)) {
        PlainLightsBlock plain = {lightings[0].ambient, {}};
        std::ranges::copy(lights, plain.lights.begin());
        painter.plainLights.set(std::span<PlainLightsBlock const>(&plain, 1), GL_DYNAMIC_DRAW);
        shading.plainLights = int(lights.size());
    }
    painter.lights.set(std::span<LightBlock const>(lights), GL_DYNAMIC_DRAW);
    painter.lightings.set(std::span<LightingBlock const>(lightings), GL_DYNAMIC_DRAW);
}

// Strokes of lines come first, then those of edges, then both once more for their dashes.
void ScenePainter::Frame::makeStyles()
{
    std::vector<StrokeBlock> solid, dashed;
    const auto addStroke = [&](LineStyle const& style, std::uint32_t& present) {
        StrokeBlock stroke = makeBlock(style.color, style.opacity, toPixels(style.thickness));
        StrokeBlock other = stroke;
        other.path = 0;
        if (!style.dashing.empty())
            std::swap(stroke, other);
        else
            present |= stroke.path;
        solid.push_back(stroke);
        dashed.push_back(other);
    };
    for (LineStyle const& style : scene.lineStyles)
        addStroke(style, linePaths);

    std::vector<SurfaceBlock> blocks;
    for (SurfaceStyle const& style : scene.surfaces) {
        SurfaceBlock block = {makeBlock(style.front), makeBlock(style.back), {}, 0, 0, ballPath(style), 0};
        addStroke(style.edges.value_or(LineStyle{}), edgePaths);
        if (style.edges) {
            block.edge = solid.back().color;
            block.edgePath = solid.back().path;
        } else {
            solid.back().path = dashed.back().path = 0;
        }
        ballPaths |= block.path;
        blocks.push_back(block);
    }
    const bool hasOneSurface = blocks.size() == 1;
    if (blocks.empty())
        blocks.emplace_back();
    makeLightings(blocks);
    painter.surfaces.set(std::span<SurfaceBlock const>(blocks), GL_DYNAMIC_DRAW);
    const auto isDull = [](SurfaceLook const& look) { return !look.isLit || look.specular == SceneColor{}; };
    shading.hasShine = !std::ranges::all_of(
        scene.surfaces, [&](SurfaceStyle const& style) { return isDull(style.front) && isDull(style.back); });
    shading.hasOneSurface = hasOneSurface;
    painter.onlySurface.set(std::span<SurfaceBlock const>(blocks).first(1), GL_DYNAMIC_DRAW);
    solid.insert(solid.end(), dashed.begin(), dashed.end());
    painter.strokes.set(std::span<StrokeBlock const>(solid), GL_DYNAMIC_DRAW);

    std::vector<StrokeBlock> dots;
    for (DotStyle const& style : scene.dotStyles) {
        dots.push_back(makeBlock(style.color, style.opacity, toPixels(style.diameter)));
        dotPaths |= dots.back().path;
    }
    painter.dotStrokes.set(std::span<StrokeBlock const>(dots), GL_DYNAMIC_DRAW);
}

void ScenePainter::Frame::makeDashes()
{
    std::vector<DeviceItem> items;
    double dashesLeft = MostDashes;
    const FloatRect area = {FixCoordToPoints(wish.area.left), FixCoordToPoints(wish.area.right),
                            FixCoordToPoints(wish.area.bottom), FixCoordToPoints(wish.area.top)};
    const auto firstStroke = std::uint32_t(scene.lineStyles.size() + scene.surfaces.size());
    const auto add = [&](std::span<Scene::Position const> points, LineStyle const& style, std::size_t stroke,
                         std::size_t line) {
        const double margin = view.toPoints(style.thickness);
        const FloatRect seen = {area.left - margin, area.right + margin, area.bottom + margin,
                                area.top - margin};
        CutIntoDashes(points, style.dashing, view, seen, dashesLeft, [&](LinePart const& part) {
            const auto toPosition = [](Vector3 const& place) {
                return Scene::Position{float(place.x), float(place.y), float(place.z)};
            };
            AddLineItems(items, toPosition(part.start), toPosition(part.end),
                         firstStroke + std::uint32_t(stroke), std::uint32_t(line),
                         {part.startsCut, part.endsCut});
        });
        dashPaths |= makeBlock(style.color, style.opacity, toPixels(style.thickness)).path;
    };
    std::size_t number = 0;
    for (Scene::Line const& line : scene.lines) {
        ++number;
        if (LineStyle const& style = scene.lineStyles[line.style]; !style.dashing.empty())
            add(std::span(scene.linePoints).subspan(line.firstPoint, line.pointCount), style, line.style,
                number);
    }
    const auto hasDashedEdges = [](SurfaceStyle const& style) {
        return style.edges && !style.edges->dashing.empty();
    };
    if (std::ranges::any_of(scene.surfaces, hasDashedEdges))
        for (Scene::Polygon const& polygon : scene.polygons) {
            ++number;
            SurfaceStyle const& style = scene.surfaces[polygon.style];
            if (hasDashedEdges(style))
                for (std::vector<Scene::Position> const& outline : ListOutlines(scene, polygon))
                    add(outline, *style.edges, scene.lineStyles.size() + polygon.style, number);
        }
    painter.dashes.set(std::span<DeviceItem const>(items), GL_DYNAMIC_DRAW);
    dashCount = GLsizei(items.size() / 2);
}

void ScenePainter::Frame::beginTile(Tile const& tile)
{
    // From points of the picture to -1 … 1 across the tile; its first row is the lowest for the driver.
    const double x = 2 * wish.density / tile.width, y = 2 * wish.density / tile.height;
    const double left = FixCoordToPoints(wish.area.left) + tile.left / wish.density,
                 top = FixCoordToPoints(wish.area.top) + tile.top / wish.density;
    const double depth = 2 / std::max(view.farDepth - view.nearDepth, 1e-300);
    Matrix4 toTile;
    toTile.rows = {{{x, 0, 0, -1 - x * left},
                    {0, y, 0, -1 - y * top},
                    {0, 0, depth, -1 - depth * view.nearDepth},
                    {0, 0, 0, 1}}};
    const Matrix4 toClip = toTile * view.toPicture;
    const SceneEye eye = view.eye();

    ViewBlock block = {};
    for (int i = 0; i < 4; ++i)
        for (std::size_t j = 0; j < 4; ++j)
            block.toClip[j][std::size_t(i)] = float(toClip[i][j]);
    block.eye = toVector(eye.place, eye.isAtInfinity ? 0 : 1);
    for (std::size_t i = 0; i < SamplesPerPixel; ++i) {
        GLfloat place[2];
        glGetMultisamplefv(GL_SAMPLE_POSITION, GLuint(i), place);
        block.samplesX[i] = place[0] - 0.5f;
        block.samplesY[i] = place[1] - 0.5f;
    }
    block.width = float(tile.width), block.height = float(tile.height),
    block.nearer = float(MarksBeforeSurfaces);
    painter.viewBlock.set(std::span<ViewBlock const>(&block, 1), GL_DYNAMIC_DRAW);

    glViewport(0, 0, tile.width, tile.height);
    glFrontFace(isSeenCounterClockwise(toClip, eye) ? GL_CCW : GL_CW);
    painter.viewBlock.bindBlock(0, GL_UNIFORM_BUFFER);
    painter.onlySurface.bindBlock(1, GL_UNIFORM_BUFFER);
    painter.plainLights.bindBlock(2, GL_UNIFORM_BUFFER);
    painter.surfaces.bindBlock(1);
    painter.lights.bindBlock(2);
    painter.lightings.bindBlock(3);
    painter.strokes.bindBlock(4);
}

void ScenePainter::Frame::drawTriangles(Pass pass, DeviceScene::Range const& range)
{
    if (range.count == 0)
        return;
    painter.programs.use(Shape::Surfaces, pass, shading);
    device.triangles.bind(GL_ELEMENT_ARRAY_BUFFER);
    glDrawElements(GL_TRIANGLES, range.count, GL_UNSIGNED_INT,
                   reinterpret_cast<void const*>(std::intptr_t(range.first) * 4));
}

// Each a little nearer than the one before: by parts of a pixel, and less than marks are.
void ScenePainter::Frame::drawLayers()
{
    constexpr float partOfPixel = 0.05f, smallestSteps = 8;
    float nearer = 0;
    for (DeviceScene::Range const& layer : device.opaque) {
        drawTriangles(Pass::Opaque, layer);
        ++nearer;
        glPolygonOffset(-nearer * partOfPixel, -nearer * smallestSteps);
        glEnable(GL_POLYGON_OFFSET_FILL);
    }
    glDisable(GL_POLYGON_OFFSET_FILL);
}

// A driver takes minutes for wide lines that cover one another a hundred thousand times, and answers nobody
// meanwhile. Each pause costs a little, so there are few while it is quick.
void ScenePainter::Frame::drawSquares(GLsizei count)
{
    constexpr GLsizei fewest = 10'000, most = 8 * fewest;
    constexpr std::chrono::milliseconds quick(50);
    painter.reserveSquares(count);
    painter.squares.bind(GL_ELEMENT_ARRAY_BUFFER);
    GLsizei together = fewest;
    for (GLsizei done = 0; done < count && !DrawingLimit::isReached();) {
        const auto start = std::chrono::steady_clock::now();
        glDrawElements(GL_TRIANGLES, 6 * std::min(together, count - done), GL_UNSIGNED_INT,
                       reinterpret_cast<void const*>(std::intptr_t(done) * 6 * 4));
        done += together;
        if (done < count)
            glFinish();
        together = std::chrono::steady_clock::now() - start < quick ? most : fewest;
    }
}

void ScenePainter::Frame::draw(Shape shape, Pass pass, std::uint32_t path, std::uint32_t present,
                               DriverBuffer const& items, GLsizei count)
{
    if (count == 0 || (path & present) == 0)
        return;
    painter.programs.use(shape, pass, shading);
    glUniform1ui(0, path);
    items.bindBlock(5);
    if (shape == Shape::ThinLines || shape == Shape::Pixels)
        return glDrawArrays(shape == Shape::Pixels ? GL_POINTS : GL_LINES, 0,
                            shape == Shape::Pixels ? count : 2 * count);
    drawSquares(count);
}

// Edges, lines and dots.
void ScenePainter::Frame::drawMarks(Pass pass)
{
    const bool isOpaque = pass == Pass::Opaque;
    const std::uint32_t thin = isOpaque ? ThinOpaque : ThinTranslucent,
                        broad = isOpaque ? BroadOpaque : BroadTranslucent;
    if (device.edgeCount > 0 && (edgePaths & thin)) {
        painter.programs.use(Shape::Edges, pass);
        glUniform1ui(0, thin);
        device.edges.bind(GL_ELEMENT_ARRAY_BUFFER);
        glDrawElements(GL_LINES, device.edgeCount, GL_UNSIGNED_INT, nullptr);
    }
    if (edgePaths & broad) {
        DriverBuffer const& outlines = device.getOutlines(scene);
        draw(Shape::Lines, pass, broad, edgePaths, outlines, device.outlineCount);
    }
    draw(Shape::ThinLines, pass, thin, linePaths, device.lines, device.lineCount);
    draw(Shape::Lines, pass, broad, linePaths, device.lines, device.lineCount);
    draw(Shape::ThinLines, pass, thin, dashPaths, painter.dashes, dashCount);
    draw(Shape::Lines, pass, broad, dashPaths, painter.dashes, dashCount);
    painter.dotStrokes.bindBlock(4);
    draw(Shape::Pixels, pass, thin, dotPaths, device.dots, device.dotCount);
    draw(Shape::Dots, pass, broad, dotPaths, device.dots, device.dotCount);
    painter.strokes.bindBlock(4);
}

// False when there is no room for all that lies over one another.
bool ScenePainter::Frame::collectTranslucent(Tile const& tile)
{
    struct Piece
    {
        std::uint32_t next, color, depth, slope, coverage;
    };
    const auto pixels = GLsizeiptr(tile.width) * tile.height;
    GLint64 mostBytes = 0;
    glGetInteger64v(GL_MAX_SHADER_STORAGE_BLOCK_SIZE, &mostBytes);
    mostBytes = std::min<GLint64>(mostBytes, GLint64(512) << 20);
    painter.pieces.reserve(std::min<GLint64>(pixels * 4 * GLsizeiptr(sizeof(Piece)), mostBytes));
    painter.tops.reserve((pixels + 1) * 4);

    while (true) {
        painter.tops.bind(GL_SHADER_STORAGE_BUFFER);
        glClearBufferData(GL_SHADER_STORAGE_BUFFER, GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT, nullptr);
        painter.pieces.bindBlock(6);
        painter.tops.bindBlock(7);
        drawTriangles(Pass::Collect, device.translucent);
        draw(Shape::Balls, Pass::Collect, SomeSideTranslucent, ballPaths, device.balls, device.ballCount);
        drawMarks(Pass::Collect);
        glMemoryBarrier(GL_SHADER_STORAGE_BARRIER_BIT | GL_BUFFER_UPDATE_BARRIER_BIT);

        std::uint32_t count = 0;
        painter.tops.bind(GL_SHADER_STORAGE_BUFFER);
        glGetBufferSubData(GL_SHADER_STORAGE_BUFFER, 0, sizeof count, &count);
        const auto needed = GLint64(count) * GLint64(sizeof(Piece));
        if (needed <= painter.pieces.getSize())
            return true;
        if (needed > mostBytes)
            return false;
        painter.pieces.reserve(std::min(needed + needed / 4, mostBytes));
    }
}

void ScenePainter::Frame::paintTile(Tile const& tile)
{
    if (!painter.target || !painter.target->holds(tile.width, tile.height)) {
        painter.target.reset();
        painter.target = std::make_unique<Target>(tile.width, tile.height);
    }
    painter.target->beginPicture();
    beginTile(tile);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);

    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    drawLayers();
    drawTriangles(Pass::ChosenSides, device.chosen);
    draw(Shape::Balls, Pass::Opaque, BothSidesOpaque, ballPaths, device.balls, device.ballCount);
    draw(Shape::Balls, Pass::ChosenSides, SomeSideOpaque, ballPaths, device.balls, device.ballCount);
    drawMarks(Pass::Opaque);

    if (scene.isTranslucent) {
        // Nothing is drawn yet.
        glDepthMask(GL_FALSE);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        const bool isCollected = collectTranslucent(tile);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_TRUE);
        if (!isCollected && tile.height > 1) {
            const int half = tile.height / 2;
            paintTile({tile.left, tile.top, tile.width, half});
            return paintTile({tile.left, tile.top + half, tile.width, tile.height - half});
        }
        painter.target->beginBlending();
        glDisable(GL_DEPTH_TEST);
        glEnable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        painter.programs.use(Shape::Blend, Pass::Opaque);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glDisable(GL_BLEND);
    }
    painter.target->read(tile.width, tile.height,
                         rows.first + std::size_t(tile.top) * rows.stride + tile.left, rows.stride);
    if (glGetError() != GL_NO_ERROR)
        throw DriverFailure("The driver could not finish a picture.");
}

ScenePainter::ScenePainter(std::unique_ptr<DriverContext> newContext) : context(std::move(newContext))
{
    glGenVertexArrays(1, &vertexArray);
    glBindVertexArray(vertexArray);
}

ScenePainter::~ScenePainter()
{
    context->makeCurrent();
    glDeleteVertexArrays(1, &vertexArray);
}

void ScenePainter::forget(std::uint64_t number)
{
    context->makeCurrent();
    scenes.erase(number);
}

void ScenePainter::reserveSquares(GLsizei count)
{
    if (count <= squareCount)
        return;
    squareCount = std::max(count, 2 * squareCount);
    std::vector<std::array<std::uint32_t, 6>> corners;
    for (std::uint32_t first = 0; first < 4 * std::uint32_t(squareCount); first += 4)
        corners.push_back({first, first + 1, first + 2, first + 2, first + 1, first + 3});
    squares.set(std::span<std::array<std::uint32_t, 6> const>(corners));
}

void ScenePainter::paint(std::uint64_t number, Scene const& scene, SceneView const& view,
                         PictureWish const& wish, PictureRows const& rows)
{
    constexpr double longest = 0.03;
    constexpr std::size_t mostTriangles = 20'000;
    context->makeCurrent();
    Kept& kept = scenes.try_emplace(number, scene).first->second;
    if (wish.isCoarse && kept.seconds > longest && scene.triangles.size() > mostTriangles) {
        if (!kept.coarse) {
            kept.coarse = MakeCoarseScene(scene);
            kept.coarseDevice.emplace(*kept.coarse);
        }
        return paint(*kept.coarseDevice, *kept.coarse, view, wish, rows);
    }
    const auto start = std::chrono::steady_clock::now();
    paint(kept.device, scene, view, wish, rows);
    kept.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void ScenePainter::paint(DeviceScene& device, Scene const& scene, SceneView const& view,
                         PictureWish const& wish, PictureRows const& rows)
{
    device.vertices.bind(GL_ARRAY_BUFFER);
    constexpr GLsizei stride = sizeof(Scene::Vertex);
    const auto at = [](std::size_t offset) { return reinterpret_cast<void const*>(offset); };
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, at(offsetof(Scene::Vertex, position)));
    glVertexAttribPointer(1, 3, GL_SHORT, GL_TRUE, stride, at(offsetof(Scene::Vertex, normal)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_BYTE, GL_TRUE, stride, at(offsetof(Scene::Vertex, color)));
    // The style and its neighbour, a bit, are one word.
    glVertexAttribIPointer(3, 1, GL_UNSIGNED_INT, stride, at(offsetof(Scene::Vertex, color) + 4));
    for (GLuint i = 0; i < 4; ++i)
        glEnableVertexAttribArray(i);

    Frame(*this, device, scene, view, wish, rows).paint();
}
