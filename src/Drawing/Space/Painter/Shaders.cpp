#include "Drawing/Space/Painter/Shaders.h"

#include "Drawing/Space/Painter/DriverFailure.h"

#include <string>

namespace {

// The blocks of data that all of them see; the painter fills them.
constexpr char blocks[] = R"(
layout(std140, binding = 0) uniform View {
    mat4 toClip;       // from box units to the picture
    vec4 eye;          // its place, or with w = 0 the direction towards it
    vec4 samplesX;     // where in a pixel its samples lie, from the middle
    vec4 samplesY;
    vec2 size;         // in pixels
    float nearer;      // how far before surfaces lines and dots lie
    float unusedSpace;
};
// The kinds of styles that are drawn now.
layout(location = 0) uniform uint path;

struct Look {
    vec4 color;    // with its opacity, below 0 for a side that is not drawn
    vec4 specular; // with its exponent
    vec4 glow;     // with 1 where light falls on it
};
struct Surface { Look front, back; vec4 edge; uint edgePath; uint lighting; uint path; uint unused; };
layout(std430, binding = 1) readonly buffer Surfaces { Surface surfaces[]; };
#if HAS_ONE_SURFACE
layout(std140, binding = 1) uniform OneSurface { Surface only; };
Surface surfaceOf(uint style) { return only; }
#else
Surface surfaceOf(uint style) { return surfaces[style & 0x7FFFFFFFu]; }
#endif

struct Light {
    vec4 place;    // or with w = 0 the direction towards it
    vec4 diffuse;  // with the exponent of its cone
    vec4 specular;
    vec4 aim;      // with the cosine of the cone
    vec4 fading;
};
layout(std430, binding = 2) readonly buffer Lights { Light lights[]; };
struct Lighting { vec4 ambient; uint first; uint count; uint unused1; uint unused2; };
layout(std430, binding = 3) readonly buffer Lightings { Lighting lightings[]; };
#if PLAIN_LIGHTS >= 0
layout(std140, binding = 2) uniform PlainLights { vec4 ambient; Light plainLights[8]; };
#endif

struct Stroke { vec4 color; float halfWidth; uint path; uint unused1; uint unused2; };
layout(std430, binding = 4) readonly buffer Strokes { Stroke strokes[]; };

// Places with a number, of which some shapes have two: lines, dots, balls.
struct Item { vec3 place; uint number; };
layout(std430, binding = 5) readonly buffer Items { Item items[]; };
)";

constexpr char lightAndPlace[] = R"(
void shade(Surface surface, vec3 place, vec3 normal, vec4 own, bool hasOwn, out vec4 front, out vec4 back)
{
    front = surface.front.color;
    back = surface.back.color;
    vec4 frontSpecular = surface.front.specular, backSpecular = surface.back.specular;
    vec3 frontGlow = surface.front.glow.rgb, backGlow = surface.back.glow.rgb;
    bool frontLit = surface.front.glow.a > 0, backLit = surface.back.glow.a > 0;
    if (hasOwn) {
        front = vec4(own.rgb, own.a * front.a);
        back = vec4(own.rgb, own.a * back.a);
        frontSpecular = backSpecular = vec4(0);
        frontGlow = backGlow = vec3(0);
        frontLit = backLit = true;
    }
    if (!frontLit && !backLit)
        return;

    vec3 toEye = normalize(eye.xyz - place * eye.w);
#if PLAIN_LIGHTS >= 0
    vec3 frontSum = frontGlow + front.rgb * ambient.rgb;
    vec3 backSum = backGlow + back.rgb * ambient.rgb;
    for (int i = 0; i < PLAIN_LIGHTS; ++i) {
        vec3 toLight = plainLights[i].place.xyz;
        float slant = dot(normal, toLight);
        frontSum += max(slant, 0) * front.rgb * plainLights[i].diffuse.rgb;
        backSum += max(-slant, 0) * back.rgb * plainLights[i].diffuse.rgb;
#if HAS_SHINE
        float shine = dot(normalize(toLight + toEye), normal) * (slant < 0 ? -1 : 1);
        vec4 specular = slant > 0 ? frontSpecular : backSpecular;
        vec3 added = pow(max(shine, 1e-6), specular.a) * specular.rgb * plainLights[i].specular.rgb;
        frontSum += slant > 0 ? added : vec3(0);
        backSum += slant < 0 ? added : vec3(0);
#endif
    }
#else
    Lighting lighting = lightings[surface.lighting];
    vec3 frontSum = frontGlow + front.rgb * lighting.ambient.rgb;
    vec3 backSum = backGlow + back.rgb * lighting.ambient.rgb;
    for (uint i = lighting.first; i < lighting.first + lighting.count; ++i) {
        Light light = lights[i];
        vec3 way = light.place.xyz - place * light.place.w;
        float far = length(way);
        vec3 toLight = far > 0 ? way / far : way;
        float slant = dot(normal, toLight), strength = 1;
        if (light.place.w > 0) {
            strength = 1 / max(dot(light.fading.xyz, vec3(1, far, far * far)), 1e-6);
            float within = dot(light.aim.xyz, -toLight);
            if (light.aim.w > -1)
                strength *= within < light.aim.w ? 0 : pow(max(within, 0), light.diffuse.a);
        }
        float shine = max(dot(normalize(toLight + toEye), slant < 0 ? -normal : normal), 0);
        if (slant > 0)
            frontSum += strength * (slant * front.rgb * light.diffuse.rgb +
                                    frontSpecular.rgb * light.specular.rgb * pow(shine, frontSpecular.a));
        else if (slant < 0)
            backSum += strength * (-slant * back.rgb * light.diffuse.rgb +
                                   backSpecular.rgb * light.specular.rgb * pow(shine, backSpecular.a));
    }
#endif
    if (frontLit)
        front.rgb = min(frontSum, 1);
    if (backLit)
        back.rgb = min(backSum, 1);
}

// A mark is flat to the viewer, so the surface on which it lies rises through what is wide. What is seen stays in
// sight.
vec4 placeNearer(vec3 place, float halfWidth)
{
    vec4 clip = toClip * vec4(place, 1);
    if (clip.z < -clip.w)
        return clip;
    float unit = length(vec3(toClip[0][0], toClip[1][0], toClip[2][0])) * size.x / 2;
    float way = max(nearer, 1.5 * halfWidth * clip.w / unit);
    vec4 moved = toClip * vec4(place + way * normalize(eye.xyz - place * eye.w), 1);
    clip.z = moved.w > 0 ? max(moved.z / moved.w, -1) * clip.w : -clip.w;
    return clip;
}

// Out of sight.
const vec4 nowhere = vec4(2, 2, 2, 1);
)";

// Where a pixel's colour goes.
constexpr char opaqueOutput[] = R"(
layout(location = 0) out vec4 result;
bool isWanted(float opacity) { return PASS == 0 || opacity >= 1; }
void put(vec4 color, float depth, vec2 slope, uint covered, uint line) { result = vec4(color.rgb, 1); }
)";

constexpr char collectingOutput[] = R"(
struct Piece { uint next; uint color; float depth; uint slope; uint coverage; };
layout(std430, binding = 6) writeonly buffer Pieces { Piece pieces[]; };
layout(std430, binding = 7) coherent buffer Tops { uint count; uint tops[]; };
bool isWanted(float opacity) { return opacity > 0 && opacity < 1; }
void put(vec4 color, float depth, vec2 slope, uint covered, uint line)
{
    uint i = atomicAdd(count, 1u);
    if (i >= uint(pieces.length()))
        return;
    uint pixel = uint(gl_FragCoord.y) * uint(size.x) + uint(gl_FragCoord.x);
    pieces[i] = Piece(atomicExchange(tops[pixel], i + 1), packUnorm4x8(color), depth, packHalf2x16(slope),
                      line << 4 | covered);
}
)";

struct Source
{
    char const *vertex, *fragment;
};

constexpr Source sources[] = {
    // Surfaces
    {R"(
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 color;
layout(location = 3) in uint style;
out vec4 front, back;
void main()
{
    gl_Position = toClip * vec4(place, 1);
    shade(surfaceOf(style), place, normalize(normal), color, style >> 31 != 0, front, back);
}
)",
     R"(
in vec4 front, back;
#if PASS == 2
layout(early_fragment_tests) in;
#endif
void main()
{
    vec4 color = gl_FrontFacing ? front : back;
#if PASS != 0
    if (!isWanted(color.a))
        discard;
#endif
    put(color, gl_FragCoord.z, vec2(dFdx(gl_FragCoord.z), dFdy(gl_FragCoord.z)), uint(gl_SampleMaskIn[0]), 0);
}
)"},
    // Edges
    {R"(
layout(location = 0) in vec3 place;
layout(location = 3) in uint style;
flat out vec4 color;
void main()
{
    Surface surface = surfaces[style & 0x7FFFFFFFu];
    color = surface.edge;
    gl_Position = (surface.edgePath & path) != 0 ? placeNearer(place, 0) : nowhere;
}
)",
     R"(
flat in vec4 color;
void main()
{
    put(color, gl_FragCoord.z, vec2(0), uint(gl_SampleMaskIn[0]), 0);
}
)"},
    // ThinLines
    {R"(
flat out vec4 color;
flat out uint line;
void main()
{
    Item item = items[gl_VertexID];
    Stroke stroke = strokes[items[gl_VertexID & ~1].number];
    color = stroke.color;
    line = items[gl_VertexID | 1].number >> 2;
    gl_Position = (stroke.path & path) != 0 ? placeNearer(item.place, 0) : nowhere;
}
)",
     R"(
flat in vec4 color;
flat in uint line;
void main()
{
    put(color, gl_FragCoord.z, vec2(0), uint(gl_SampleMaskIn[0]), line);
}
)"},
    // Lines
    {R"(
flat out vec4 color;
flat out vec4 ends;
flat out float halfWidth;
flat out uint flags;
void main()
{
    int first = gl_VertexID / 4 * 2, corner = gl_VertexID & 3;
    Stroke stroke = strokes[items[first].number];
    gl_Position = nowhere;
    if ((stroke.path & path) == 0)
        return;
    color = stroke.color;
    halfWidth = stroke.halfWidth;
    flags = items[first + 1].number;

    // Only what lies before the eye has a place in the picture.
    vec4 a = placeNearer(items[first].place, stroke.halfWidth);
    vec4 b = placeNearer(items[first + 1].place, stroke.halfWidth);
    float nearA = a.z + a.w, nearB = b.z + b.w;
    if (nearA < 0 && nearB < 0)
        return;
    if (nearA < 0)
        a = mix(a, b, nearA / (nearA - nearB));
    else if (nearB < 0)
        b = mix(b, a, nearB / (nearB - nearA));
    if (a.w <= 0 || b.w <= 0)
        return;

    vec2 start = (a.xy / a.w * 0.5 + 0.5) * size, end = (b.xy / b.w * 0.5 + 0.5) * size;
    ends = vec4(start, end);
    vec2 along = end - start;
    along = length(along) > 1e-6 ? normalize(along) : vec2(1, 0);
    vec2 across = vec2(-along.y, along.x);
    float reach = halfWidth + 1;
    vec2 place = (corner < 2 ? start - along * reach : end + along * reach) +
                 across * ((corner & 1) == 0 ? reach : -reach);
    gl_Position = vec4(place / size * 2 - 1, corner < 2 ? a.z / a.w : b.z / b.w, 1);
}
)",
     R"(
flat in vec4 color;
flat in vec4 ends;
flat in float halfWidth;
flat in uint flags;
void main()
{
    vec2 along = ends.zw - ends.xy;
    float extent = length(along);
    vec2 direction = extent > 1e-6 ? along / extent : vec2(1, 0);
    vec2 way = gl_FragCoord.xy - ends.xy;
    // For the four samples at once.
    vec4 x = way.x + samplesX, y = way.y + samplesY;
    vec4 forward = x * direction.x + y * direction.y, aside = y * direction.x - x * direction.y;
    vec4 before = max(-forward, 0), behind = max(forward - extent, 0);
    vec4 beyond = before + behind;
    bvec4 inside = lessThan(aside * aside + beyond * beyond, vec4(halfWidth * halfWidth));
    // Ends that were cut are flat.
    if ((flags & 1u) != 0)
        inside = bvec4(ivec4(inside) * ivec4(lessThanEqual(before, vec4(0))));
    if ((flags & 2u) != 0)
        inside = bvec4(ivec4(inside) * ivec4(lessThanEqual(behind, vec4(0))));
    uint covered = uint(inside.x) | uint(inside.y) << 1 | uint(inside.z) << 2 | uint(inside.w) << 3;
    if (covered == 0)
        discard;
    gl_SampleMask[0] = int(covered);
    put(color, gl_FragCoord.z, vec2(0), covered, flags >> 2);
}
)"},
    // Pixels
    {R"(
flat out vec4 color;
void main()
{
    Item item = items[gl_VertexID];
    Stroke stroke = strokes[item.number];
    color = stroke.color;
    gl_Position = (stroke.path & path) != 0 ? placeNearer(item.place, 0) : nowhere;
}
)",
     R"(
flat in vec4 color;
void main()
{
    put(color, gl_FragCoord.z, vec2(0), uint(gl_SampleMaskIn[0]), 0);
}
)"},
    // Dots
    {R"(
flat out vec4 color;
flat out vec2 middle;
flat out float radius;
void main()
{
    Item item = items[gl_VertexID / 4];
    Stroke stroke = strokes[item.number];
    gl_Position = nowhere;
    vec4 clip = placeNearer(item.place, stroke.halfWidth);
    if ((stroke.path & path) == 0 || clip.w <= 0)
        return;
    color = stroke.color;
    radius = stroke.halfWidth;
    middle = (clip.xy / clip.w * 0.5 + 0.5) * size;
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1 & 1) * 2 - 1;
    gl_Position = vec4((middle + corner * (radius + 1)) / size * 2 - 1, clip.z / clip.w, 1);
}
)",
     R"(
flat in vec4 color;
flat in vec2 middle;
flat in float radius;
void main()
{
    vec4 x = gl_FragCoord.x - middle.x + samplesX, y = gl_FragCoord.y - middle.y + samplesY;
    bvec4 inside = lessThan(x * x + y * y, vec4(radius * radius));
    uint covered = uint(inside.x) | uint(inside.y) << 1 | uint(inside.z) << 2 | uint(inside.w) << 3;
    covered &= uint(gl_SampleMaskIn[0]); // both triangles of the square come to its diagonal
    if (covered == 0)
        discard;
    gl_SampleMask[0] = int(covered);
    put(color, gl_FragCoord.z, vec2(0), covered, 0);
}
)"},
    // Balls
    {R"(
flat out vec3 center;
flat out float radius;
flat out uint style;
out vec3 onSquare; // from the centre, in a square that hides the ball
void main()
{
    int first = gl_VertexID / 4 * 2;
    gl_Position = nowhere;
    style = items[first].number;
    if ((surfaces[style].path & path) == 0)
        return;
    center = items[first].place;
    radius = items[first + 1].place.x;

    vec3 toEye = eye.xyz - center * eye.w;
    float far = length(toEye), reach = radius;
    vec3 forward = toEye / far, middle = vec3(0);
    if (eye.w > 0 && far < radius * 1.01) {
        // Seen from inside it is everywhere.
        forward = -vec3(toClip[0][3], toClip[1][3], toClip[2][3]);
        forward = normalize(forward);
        middle = toEye - forward * radius;
        reach = radius * 50;
    } else if (eye.w > 0) {
        reach = radius * far / sqrt(far * far - radius * radius);
    }
    vec3 across = normalize(cross(forward, abs(forward.z) < 0.9 ? vec3(0, 0, 1) : vec3(1, 0, 0)));
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1 & 1) * 2 - 1;
    onSquare = middle + (across * corner.x + cross(forward, across) * corner.y) * reach * 1.02;
    vec4 clip = toClip * vec4(center + onSquare, 1);
    gl_Position = vec4(clip.xy, 0, clip.w);
}
)",
     R"(
flat in vec3 center;
flat in float radius;
flat in uint style;
in vec3 onSquare;

// How deep below its horizon the line of sight through a point enters the ball, squared.
float dip(vec3 point, out vec3 sight, out vec3 nearest)
{
    sight = normalize(eye.w > 0 ? point + center - eye.xyz : -eye.xyz);
    nearest = point - dot(point, sight) * sight;
    return radius * radius - dot(nearest, nearest);
}

float depthOf(vec3 fromCenter)
{
    vec4 clip = toClip * vec4(center + fromCenter, 1);
    return clip.w > 0 ? clip.z / clip.w * 0.5 + 0.5 : -1;
}
bool isWithin(float depth) { return depth >= 0 && depth <= 1; }

void main()
{
    vec3 stepX = dFdx(onSquare), stepY = dFdy(onSquare), sight, nearest;
    uint covered = 0;
    for (int i = 0; i < 4; ++i)
        if (dip(onSquare + stepX * samplesX[i] + stepY * samplesY[i], sight, nearest) > 0)
            covered |= 1u << i;
    covered &= uint(gl_SampleMaskIn[0]); // both triangles of the square come to its diagonal
    float depth = sqrt(max(dip(onSquare, sight, nearest), 0));
    if (covered == 0)
        discard;
    vec3 entry = nearest - sight * depth, leave = nearest + sight * depth;
    Surface surface = surfaceOf(style);
    vec4 front, back;
#if PASS == 2
    for (int side = 0; side < 2; ++side) {
        vec3 place = side == 0 ? entry : leave;
        float far = depthOf(place), opacity = side == 0 ? surface.front.color.a : surface.back.color.a;
        shade(surface, center + place, normalize(place), vec4(0), false, front, back);
        if (isWithin(far) && isWanted(opacity))
            put(side == 0 ? front : back, far, vec2(dFdx(far), dFdy(far)), covered, 0);
    }
#else
    // The inside shows where the outside does not: before the nearest that is seen, or not drawn.
    float opacity = surface.front.color.a;
    bool isInside = depthOf(entry) < 0 || opacity < 0 || !isWanted(opacity);
    vec3 place = isInside ? leave : entry;
    float far = depthOf(place);
    opacity = isInside ? surface.back.color.a : opacity;
    if (!isWithin(far) || opacity < 0 || !isWanted(opacity))
        discard;
    shade(surface, center + place, normalize(place), vec4(0), false, front, back);
    gl_SampleMask[0] = int(covered);
    gl_FragDepth = far;
    put(isInside ? back : front, far, vec2(0), covered, 0);
#endif
}
)"},
    // Blend
    {R"(
void main()
{
    gl_Position = vec4(gl_VertexID == 1 ? 3 : -1, gl_VertexID == 2 ? 3 : -1, 0, 1);
}
)",
     R"(
struct Piece { uint next; uint color; float depth; uint slope; uint coverage; };
layout(std430, binding = 6) readonly buffer Pieces { Piece pieces[]; };
layout(std430, binding = 7) readonly buffer Tops { uint count; uint tops[]; };
layout(binding = 0) uniform sampler2DMS depths;
layout(location = 0) out vec4 result;

bool isBefore(float depth, uint number, float otherDepth, uint otherNumber)
{
    return depth < otherDepth || (depth == otherDepth && number < otherNumber);
}

// Runs for each sample, from the nearest piece on, four at a time.
void main()
{
    uint top = tops[uint(gl_FragCoord.y) * uint(size.x) + uint(gl_FragCoord.x)];
    if (top == 0)
        discard;
    float limit = texelFetch(depths, ivec2(gl_FragCoord.xy), gl_SampleID).r;
    vec2 offset = vec2(samplesX[gl_SampleID], samplesY[gl_SampleID]);

    vec3 sum = vec3(0);
    float through = 1, doneDepth = -1e30;
    uint doneNumber = 0, doneLine = 0;
    bool hasMore = true;
    while (hasMore && through > 0.002) {
        vec4 depth = vec4(1e30);
        uvec4 number = uvec4(0);
        for (uint i = top; i != 0; i = pieces[i - 1].next) {
            float here = pieces[i - 1].depth + dot(unpackHalf2x16(pieces[i - 1].slope), offset);
            if ((pieces[i - 1].coverage >> gl_SampleID & 1u) == 0 || here > limit ||
                !isBefore(doneDepth, doneNumber, here, i) || !isBefore(here, i, depth.w, number.w))
                continue;
            depth.w = here;
            number.w = i;
            if (isBefore(depth.w, number.w, depth.z, number.z)) {
                depth = depth.xywz;
                number = number.xywz;
            }
            if (isBefore(depth.z, number.z, depth.y, number.y)) {
                depth = depth.xzyw;
                number = number.xzyw;
            }
            if (isBefore(depth.y, number.y, depth.x, number.x)) {
                depth = depth.yxzw;
                number = number.yxzw;
            }
        }
        for (int i = 0; i < 4; ++i) {
            if (number[i] == 0)
                continue;
            Piece piece = pieces[number[i] - 1];
            doneDepth = depth[i];
            doneNumber = number[i];
            // A line that lies over itself counts once.
            uint line = piece.coverage >> 4;
            vec4 color = unpackUnorm4x8(piece.color);
            if (line != 0 && line == doneLine)
                color.a = 0;
            doneLine = line;
            sum += through * color.a * color.rgb;
            through *= 1 - color.a;
        }
        hasMore = number.w != 0;
    }
    result = vec4(sum, 1 - through);
}
)"},
};
static_assert(std::size(sources) == std::size_t(Shape::Count));

GLuint compile(GLenum kind, std::string const& text)
{
    const GLuint shader = glCreateShader(kind);
    char const* const start = text.c_str();
    glShaderSource(shader, 1, &start, nullptr);
    glCompileShader(shader);
    GLint isDone = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isDone);
    if (isDone)
        return shader;
    char message[2000] = {};
    glGetShaderInfoLog(shader, sizeof message, nullptr, message);
    glDeleteShader(shader);
    throw DriverFailure(message);
}

}

ShaderPrograms::~ShaderPrograms()
{
    for (auto const& [kind, program] : programs)
        glDeleteProgram(program);
}

void ShaderPrograms::use(Shape shape, Pass pass, Shading const& shading)
{
    const bool isShaded = shape == Shape::Surfaces || shape == Shape::Balls;
    const Shading kind = isShaded ? shading : Shading{};
    GLuint& program = programs[{shape, pass, kind}];
    if (!program) {
        const std::string start =
            "#version 430 core\n#define PASS " + std::to_string(int(pass)) + "\n#define PLAIN_LIGHTS " +
            std::to_string(kind.plainLights) + "\n#define HAS_SHINE " + std::to_string(kind.hasShine) +
            "\n#define HAS_ONE_SURFACE " + std::to_string(kind.hasOneSurface) + "\n" + blocks;
        Source const& source = sources[std::size_t(shape)];
        const std::string output = shape == Shape::Blend   ? ""
                                   : pass == Pass::Collect ? collectingOutput
                                                           : opaqueOutput;
        const GLuint vertex = compile(GL_VERTEX_SHADER, start + lightAndPlace + source.vertex);
        const GLuint fragment = compile(GL_FRAGMENT_SHADER, start + lightAndPlace + output + source.fragment);
        const GLuint made = glCreateProgram();
        glAttachShader(made, vertex);
        glAttachShader(made, fragment);
        glLinkProgram(made);
        glDeleteShader(vertex);
        glDeleteShader(fragment);
        GLint isDone = 0;
        glGetProgramiv(made, GL_LINK_STATUS, &isDone);
        if (!isDone) {
            glDeleteProgram(made);
            throw DriverFailure("The driver cannot link a program.");
        }
        program = made;
    }
    glUseProgram(program);
}
