// A font as HarfBuzz reads it, at its own units. For the sources of this floor only.
#pragma once

#include <hb.h>
#include <QRawFont>

class ShapingFont
{
public:
    explicit ShapingFont(QRawFont const& font);
    ~ShapingFont();
    ShapingFont(ShapingFont const&) = delete;
    ShapingFont& operator=(ShapingFont const&) = delete;

    // How far the second stands from where the first one ends, negative when they overlap, in parts of an em.
    double kerning(char32_t first, char32_t second) const;

private:
    QRawFont source_;

public:
    hb_face_t* const face;
    hb_font_t* const font;
    const double unitsPerEm;
};
