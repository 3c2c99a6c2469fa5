#include "Drawing/Fonts/Faces/ShapingFont.h"

#include <iterator>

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

double ShapingFont::kerning(char32_t first, char32_t second) const
{
    if (hb_face_get_glyph_count(face) == 0)
        return 0;
    constexpr hb_feature_t apart[] = {
        {HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
        {HB_TAG('c', 'l', 'i', 'g'), 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
    };
    const std::uint32_t characters[] = {first, second};
    hb_buffer_t* const buffer = hb_buffer_create();
    hb_buffer_add_utf32(buffer, characters, 2, 0, 2);
    hb_buffer_guess_segment_properties(buffer);
    hb_shape(font, buffer, apart, std::size(apart));
    unsigned count = 0;
    const hb_glyph_info_t* const glyphs = hb_buffer_get_glyph_infos(buffer, &count);
    const hb_glyph_position_t* const places = hb_buffer_get_glyph_positions(buffer, &count);
    hb_position_t distance = 0;
    if (count == 2) {
        hb_position_t advances[2];
        bool arePlain = places[0].x_offset == 0;
        for (int i = 0; i < 2; ++i) {
            hb_codepoint_t plain = 0;
            hb_font_get_nominal_glyph(font, characters[i], &plain);
            advances[i] = hb_font_get_glyph_h_advance(font, plain);
            arePlain = arePlain && glyphs[i].codepoint == plain && places[i].y_offset == 0;
        }
        const hb_position_t moved = places[0].x_advance + places[1].x_offset - advances[0];
        // An accent moves alone, and what follows stays.
        const bool movesAll = places[0].x_advance + places[1].x_advance - advances[0] - advances[1] == moved;
        distance = arePlain && movesAll ? moved : 0;
    }
    hb_buffer_destroy(buffer);
    return distance / unitsPerEm;
}
