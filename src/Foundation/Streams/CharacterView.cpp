#include "Foundation/Streams/CharacterView.h"

#include "Foundation/Text/UTF8.h"

#include <algorithm>

namespace {

constexpr char NotASCII = char(0x80);

struct LeadBytes
{
    std::uint8_t first, last, secondFirst = 1, secondLast = 0;

    bool include(std::uint8_t byte) const
    {
        return (byte >= first && byte <= last) || (byte >= secondFirst && byte <= secondLast);
    }
};

LeadBytes leadBytesOf(CharacterSetKind encoding)
{
    switch (encoding) {
    case CharacterSetKind::ShiftJIS:
        return {0x81, 0x9F, 0xE0, 0xFC};
    case CharacterSetKind::MacintoshKorean:
        return {0xA1, 0xFE};
    case CharacterSetKind::MacintoshChineseSimplified:
    case CharacterSetKind::MacintoshChineseTraditional:
        return {0xA1, 0xFC};
    case CharacterSetKind::WindowsKorean:
    case CharacterSetKind::WindowsChineseSimplified:
    case CharacterSetKind::WindowsChineseTraditional:
        return {0x81, 0xFE};
    default:
        return {1, 0};
    }
}

int lengthOf(std::uint8_t first, CharacterSetKind encoding, LeadBytes const& leads)
{
    switch (encoding) {
    case CharacterSetKind::Unicode:
        return 2;
    case CharacterSetKind::UTF8:
        return UTF8SequenceLength(first);
    default:
        return leads.include(first) ? 2 : 1;
    }
}

}

CharacterView::CharacterView(PendingText const& pending, CharacterSetKind encoding)
{
    const LeadBytes leads = leadBytesOf(encoding);
    const bool isWide = encoding == CharacterSetKind::Unicode;
    const std::string_view text = pending.text();
    const std::span<const BreakAttribute> attributes = pending.attributes();
    std::size_t position = 0;
    while (position < text.size()) {
        const char first = text[position];
        const BreakAttribute attribute = attributes[position];
        const std::size_t expected = std::size_t(lengthOf(std::uint8_t(first), encoding, leads));
        std::size_t length = 1;
        while (length < expected && position + length < text.size() &&
               attributes[position + length] == attribute)
            ++length;
        const bool isASCII = isWide ? first == 0 && text[position + 1] >= 0 : length == 1 && first >= 0;
        asciiOrMarks.append({isASCII ? &text[position + length - 1] : &NotASCII, 1}, attribute);
        starts.push_back(int(position));
        position += length;
    }
    starts.push_back(int(position));
}
