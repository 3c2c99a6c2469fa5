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

CharacterView::CharacterView(std::string_view text, std::span<const TextRun> runs, CharacterSetKind encoding)
{
    const LeadBytes leads = leadBytesOf(encoding);
    const bool isWide = encoding == CharacterSetKind::Unicode;
    int position = 0;
    for (const TextRun run : runs) {
        while (position < run.end) {
            const char first = text[std::size_t(position)];
            const int length = std::min(lengthOf(std::uint8_t(first), encoding, leads), run.end - position);
            const bool isASCII =
                isWide ? first == 0 && text[std::size_t(position) + 1] >= 0 : length == 1 && first >= 0;
            asciiOrMark += isASCII ? text[std::size_t(position + length - 1)] : NotASCII;
            starts.push_back(position);
            position += length;
        }
        characterRuns.push_back({int(asciiOrMark.size()), run.attribute});
    }
    starts.push_back(position);
}
