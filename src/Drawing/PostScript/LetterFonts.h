// The letters that readers of PostScript have no font for. Each is defined once, in a font that goes along,
// and shown from there.
#pragma once

#include "Drawing/BackEnds/DocumentText.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

class GraphicsPath;

class LetterFonts
{
public:
    struct Letter
    {
        int font;
        char code;
    };
    // The outline has that size in points, and so has the advance.
    Letter find(std::string_view face, char32_t character, GraphicsPath const& outline, double size,
                double advance);
    static std::string nameOf(int font) { return "QLetters" + std::to_string(font); }

    // All fonts, for the place before the first letter.
    void define(DocumentText& output) const;

private:
    std::map<std::pair<std::string, char32_t>, Letter, std::less<>> letters;
    struct Font
    {
        std::vector<std::string> names;
        DocumentText shapes;
    };
    std::vector<Font> fonts;
};
