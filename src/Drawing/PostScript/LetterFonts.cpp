#include "Drawing/PostScript/LetterFonts.h"

#include "Drawing/GraphicsPath.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

constexpr double UnitsToSize = 1000;
// Codes that stand in a text as they are come first.
constexpr int FirstCode = 33, LettersInFont = 256 - FirstCode;

// By which programs that read the document find the character again.
std::string glyphName(char32_t character)
{
    char name[16];
    std::snprintf(name, sizeof name, character < 0x10000 ? "uni%04X" : "u%05X", unsigned(character));
    return name;
}

void putShape(DocumentText& output, GraphicsPath const& outline, double size, double advance)
{
    using Kind = GraphicsPath::OperationKind;
    const auto unit = [size](double length) { return int(std::lround(length / size * UnitsToSize)); };
    const auto put = [&](FloatPoint const& point) { output.put(unit(point.x), ' ', -unit(point.y), ' '); };
    const Rect bounds = outline.getBounds();
    output.put(unit(advance), " 0 ", unit(FixCoordToPoints(bounds.left)), ' ',
               -unit(FixCoordToPoints(bounds.bottom)), ' ', unit(FixCoordToPoints(bounds.right)), ' ',
               -unit(FixCoordToPoints(bounds.top)), " setcachedevice\n");
    for (GraphicsPath::Operation const& operation : outline.getOperations())
        switch (operation.kind) {
        case Kind::Move:
            put(operation.end());
            output.put("m\n");
            break;
        case Kind::Line:
            put(operation.end());
            output.put("L\n");
            break;
        case Kind::Curve:
            for (int i = 1; i <= 3; ++i)
                put(operation.points[i]);
            output.put("C\n");
            break;
        case Kind::Close:
            output.put("closepath ");
        }
    output.put("fill");
}

}

LetterFonts::Letter LetterFonts::find(std::string_view face, char32_t character, GraphicsPath const& outline,
                                      double size, double advance)
{
    const auto [place, isNew] = letters.try_emplace(std::pair(std::string(face), character));
    if (!isNew)
        return place->second;
    if (fonts.empty() || fonts.back().names.size() == LettersInFont)
        fonts.emplace_back();
    Font& font = fonts.back();
    std::string name = glyphName(character);
    // Other faces have the same characters.
    if (std::ranges::find(font.names, name) != font.names.end())
        name += "." + std::to_string(font.names.size());
    font.shapes.put('/', name, " { ");
    putShape(font.shapes, outline, size, advance);
    font.shapes.put(" } bind\n");
    place->second = {int(fonts.size()), char(FirstCode + int(font.names.size()))};
    font.names.push_back(std::move(name));
    return place->second;
}

void LetterFonts::define(DocumentText& output) const
{
    int number = 0;
    for (Font const& font : fonts) {
        output.put('/', nameOf(++number), " [");
        for (std::string const& name : font.names)
            output.put('/', name);
        output.put("]\n<<\n", font.shapes.view(), ">> QLetters\n");
    }
}
