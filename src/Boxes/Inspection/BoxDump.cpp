#include "Boxes/Inspection/BoxDump.h"

#include "Boxes/Box.h"
#include "Foundation/Text/UTF8.h"
#include "Layout/Lines/LineWrapBox.h"

#include <charconv>

namespace {

class BoxDump
{
public:
    void add(Box const& box, Point place, int position, int depth);
    std::string takeText() { return std::move(text); }

private:
    void addLines(LineWrapBox const& box, int depth);
    void putCharacters(std::u16string_view characters);
    void putLength(FixCoord length);

    std::string text;
};

void BoxDump::add(Box const& box, Point place, int position, int depth)
{
    text.append(std::size_t(2 * depth), ' ');
    text += box.type().name;
    text += ' ';
    if (box.is(BoxFlag::Leaf))
        putCharacters(box.characters());
    // In a graphic its coordinates place a box, and not the one around it.
    const bool isInGraphic =
        box.type().ownContext == BoxContext::Graphics2D || box.type().ownContext == BoxContext::Graphics3D;
    const Rect extent = isInGraphic ? box.boundingRect() : Rect{0, -box.ascent, box.width, box.descent};
    const FixCoord baseline = isInGraphic ? extent.bottom : 0;
    putLength(place.x + extent.left);
    text += ',';
    putLength(place.y + baseline);
    text += ' ';
    putLength(extent.width());
    text += 'x';
    putLength(baseline - extent.top);
    text += '+';
    putLength(extent.bottom - baseline);
    text += ' ' + std::to_string(position) + '-' + std::to_string(position + box.characterCount) + '\n';

    if (box.is(BoxTypeNumber::LineWrapBox))
        addLines(static_cast<LineWrapBox const&>(box), depth + 1);

    std::vector<ChildOffsets> offsets(std::size_t(box.childCount()));
    if (box.resolvedStyle)
        box.childOffsets(offsets);
    for (int i = 0; i < box.childCount(); ++i)
        if (Box const* const child = box.child(i)) {
            ChildOffsets const& offset = offsets[std::size_t(i)];
            add(*child, {place.x + offset.point.x, place.y + offset.point.y}, position + offset.characters,
                depth + 1);
        }
}

void BoxDump::addLines(LineWrapBox const& box, int depth)
{
    int position = 0;
    FixCoord baseline = 0;
    for (BrokenLine const& line : box.lines()) {
        text.append(std::size_t(2 * depth), ' ');
        baseline += line.advance;
        text += "| ";
        putLength(line.left);
        text += ',';
        putLength(baseline);
        text += ' ';
        putLength(line.right - line.left);
        text += 'x';
        putLength(-line.top);
        text += '+';
        putLength(line.bottom);
        text += ' ' + std::to_string(position) + '-' + std::to_string(position + line.characterCount) + '\n';
        position += line.characterCount;
    }
}

void BoxDump::putCharacters(std::u16string_view characters)
{
    constexpr std::string_view digits = "0123456789ABCDEF";
    text += '"';
    for (const Unicode character : characters) {
        const bool isVisible = character >= ' ' && (character < 0xE000 || character >= 0xF900);
        if (isVisible) {
            char bytes[4];
            text.append(bytes, PutUTF8(bytes, character));
            continue;
        }
        text += "<";
        for (int shift = 12; shift >= 0; shift -= 4)
            text += digits[character >> shift & 15];
        text += ">";
    }
    text += "\" ";
}

void BoxDump::putLength(FixCoord length)
{
    char digits[32];
    text.append(digits, std::to_chars(digits, std::end(digits), FixCoordToPoints(length)).ptr);
}

}

std::string DumpBoxTree(Box const& box)
{
    BoxDump dump;
    dump.add(box, {0, 0}, 0, 0);
    return dump.takeText();
}
