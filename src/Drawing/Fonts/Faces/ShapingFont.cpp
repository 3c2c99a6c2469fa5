#include "Drawing/Fonts/Faces/ShapingFont.h"

namespace {

hb_blob_t* tableOf(hb_face_t*, hb_tag_t tag, void* font)
{
    char name[5];
    hb_tag_to_string(tag, name);
    name[4] = 0;
    const QByteArray table = static_cast<const QRawFont*>(font)->fontTable(name);
    return hb_blob_create(table.constData(), unsigned(table.size()), HB_MEMORY_MODE_DUPLICATE, nullptr,
                          nullptr);
}

}

ShapingFont::ShapingFont(QRawFont const& rawFont)
    : source_(rawFont), face(hb_face_create_for_tables(tableOf, &source_, nullptr)),
      font(hb_font_create(face)), unitsPerEm(hb_face_get_upem(face))
{}

ShapingFont::~ShapingFont()
{
    hb_font_destroy(font);
    hb_face_destroy(face);
}

bool ShapingFont::leavesApart(char32_t first, char32_t second) const
{
    // Fonts of other kinds do not say how they kern, and the reader may have the family in another one.
    if (hb_face_get_glyph_count(face) == 0)
        return false;
    const std::uint32_t characters[] = {first, second};
    hb_buffer_t* const buffer = hb_buffer_create();
    hb_buffer_add_utf32(buffer, characters, 2, 0, 2);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font, buffer, nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer, &count);
    bool areApart = count == 2;
    for (unsigned i = 0; i < count && areApart; ++i) {
        hb_codepoint_t plain = 0;
        hb_font_get_nominal_glyph(font, characters[i], &plain);
        areApart = glyphs[i].codepoint == plain && places[i].x_offset == 0 &&
                   places[i].x_advance == hb_font_get_glyph_h_advance(font, plain);
    }
    hb_buffer_destroy(buffer);
    return areApart;
}
