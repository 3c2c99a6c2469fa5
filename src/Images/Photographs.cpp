#include "Images/Photographs.h"

#include "Foundation/Text/QuotedBytes.h"

#include <array>
#include <cstdint>
#include <cstdio>
#include <map>
#include <vector>

namespace {

using namespace std::string_view_literals;

constexpr std::string_view StartOfFile = "\xFF\xD8\xFF";

// 0 where nothing stands.
std::uint32_t numberAt(std::string_view bytes, std::size_t place, std::size_t size, bool isBigEndian = true)
{
    std::uint32_t number = 0;
    if (place + size > bytes.size())
        return 0;
    for (std::size_t i = 0; i < size; ++i)
        number = number << 8 | std::uint8_t(bytes[place + (isBigEndian ? i : size - 1 - i)]);
    return number;
}

// How the camera was held, from 1 to 8, as its file notes it.
int turnIn(std::string_view exif)
{
    constexpr std::uint32_t turnTag = 0x112;
    constexpr std::size_t entrySize = 12;
    const bool isBigEndian = exif.starts_with("MM");
    const std::size_t start = numberAt(exif, 4, 4, isBigEndian);
    const std::uint32_t count = numberAt(exif, start, 2, isBigEndian);
    for (std::size_t i = 0; i < count; ++i)
        if (const std::size_t entry = start + 2 + i * entrySize;
            numberAt(exif, entry, 2, isBigEndian) == turnTag)
            return int(numberAt(exif, entry + 8, 2, isBigEndian));
    return 1;
}

// What the segments in front of the pixels say.
struct PhotographHead
{
    int width = 0, height = 0, components = 0; // 0 for kinds that PDF lacks
    int turn = 1;
    std::string colors; // a profile
};

PhotographHead readHead(std::string_view jpeg)
{
    constexpr int baseline = 0xC0, progressive = 0xC2, lossless = 0xC3, notes = 0xE1, profile = 0xE2,
                  pixels = 0xDA;
    constexpr std::uint32_t usualDepth = 8;
    constexpr std::string_view exif = "Exif\0\0"sv, colorProfile = "ICC_PROFILE\0"sv;
    PhotographHead head;
    std::map<int, std::string_view> profileParts;
    for (std::size_t at = 2; jpeg.starts_with(StartOfFile) && at + 4 <= jpeg.size() && jpeg[at] == '\xFF';) {
        const int kind = std::uint8_t(jpeg[at + 1]);
        if (kind == 0xFF) { // files may put more of them in front
            ++at;
            continue;
        }
        const std::size_t length = numberAt(jpeg, at + 2, 2);
        if (kind == pixels || kind == lossless || length < 2)
            break;
        const std::string_view segment = jpeg.substr(at + 4, length - 2);
        if (kind >= baseline && kind <= progressive && numberAt(segment, 0, 1) == usualDepth) {
            head.height = int(numberAt(segment, 1, 2));
            head.width = int(numberAt(segment, 3, 2));
            head.components = int(numberAt(segment, 5, 1));
        } else if (kind == notes && segment.starts_with(exif)) {
            head.turn = turnIn(segment.substr(exif.size()));
        } else if (kind == profile && segment.starts_with(colorProfile) &&
                   segment.size() > colorProfile.size() + 2) {
            const auto part = int(numberAt(segment, colorProfile.size(), 1));
            profileParts[part] = segment.substr(colorProfile.size() + 2);
        }
        at += 2 + length;
    }
    for (auto const& [number, part] : profileParts)
        head.colors += part;
    return head;
}

// From the unit square to the page.
std::array<double, 6> placementFor(int turn, FloatPoint const& size)
{
    const double w = size.x, h = size.y;
    switch (turn) {
    case 2:
        return {-w, 0, 0, h, w, 0};
    case 3:
        return {-w, 0, 0, -h, w, h};
    case 4:
        return {w, 0, 0, -h, 0, h};
    case 5:
        return {0, -h, -w, 0, w, h};
    case 6:
        return {0, -h, w, 0, 0, h};
    case 7:
        return {0, h, w, 0, 0, 0};
    case 8:
        return {0, h, -w, 0, w, 0};
    default:
        return {w, 0, 0, h, 0, 0};
    }
}

// Five letters for four bytes: notebooks write any other character by its name.
constexpr std::size_t GroupBytes = 4, GroupLetters = 5;
constexpr char FirstLetter = '!';
constexpr std::uint32_t LetterCount = 85;
constexpr std::string_view EndOfLetters = "~>";

std::string asLetters(std::string_view bytes)
{
    std::string letters;
    letters.reserve(bytes.size() / GroupBytes * GroupLetters + GroupLetters + EndOfLetters.size());
    for (std::size_t at = 0; at < bytes.size(); at += GroupBytes) {
        const std::string_view part = bytes.substr(at, GroupBytes);
        std::uint32_t number = 0;
        for (std::size_t i = 0; i < GroupBytes; ++i)
            number = number << 8 | (i < part.size() ? std::uint8_t(part[i]) : 0);
        if (number == 0 && part.size() == GroupBytes) {
            letters += 'z';
            continue;
        }
        std::array<char, GroupLetters> group;
        for (std::size_t i = GroupLetters; i-- > 0; number /= LetterCount)
            group[i] = char(FirstLetter + number % LetterCount);
        letters.append(group.data(), part.size() + 1);
    }
    return letters.append(EndOfLetters);
}

std::string bytesOfLetters(std::string_view letters)
{
    std::string bytes;
    bytes.reserve(letters.size() / GroupLetters * GroupBytes + GroupBytes);
    std::uint32_t number = 0;
    std::size_t count = 0;
    const auto addGroup = [&](std::size_t length) {
        for (std::size_t i = 0; i < length; ++i)
            bytes += char(number >> 8 * (GroupBytes - 1 - i));
        number = 0;
        count = 0;
    };
    for (const char letter : letters) {
        if (letter == 'z' && count == 0) {
            addGroup(GroupBytes);
            continue;
        }
        if (letter < FirstLetter || letter >= char(FirstLetter + LetterCount))
            return {};
        number = number * LetterCount + std::uint32_t(letter - FirstLetter);
        if (++count == GroupLetters)
            addGroup(GroupBytes);
    }
    if (const std::size_t last = count; last > 1) {
        for (; count < GroupLetters; ++count)
            number = number * LetterCount + LetterCount - 1;
        addGroup(last - 1);
    }
    return bytes;
}

std::string streamOf(std::string const& entries, std::string const& content)
{
    return "<<" + entries + "/Length " + std::to_string(content.size()) + ">>stream\n" + content +
           "\nendstream";
}

std::string documentOf(std::string_view beginning, std::vector<std::string> const& objects, int root)
{
    std::string document(beginning), table;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        char row[24];
        std::snprintf(row, sizeof row, "%010zu 00000 n \n", document.size());
        table += row;
        document.append(std::to_string(i + 1)).append(" 0 obj\n").append(objects[i]).append("\nendobj\n");
    }
    const std::string count = std::to_string(objects.size() + 1), place = std::to_string(document.size());
    return document.append("xref\n0 " + count + "\n0000000000 65535 f \n" + table + "trailer<</Size " +
                           count + "/Root " + std::to_string(root) + " 0 R>>\nstartxref\n" + place +
                           "\n%%EOF\n");
}

// By these a page is known as one from here; the photograph is the first object behind them.
constexpr std::string_view Beginning = "%PDF-1.4\n%Photograph[";
constexpr std::string_view StreamStart = ">>stream\n";

}

bool IsPhotograph(std::string_view file)
{
    constexpr int gray = 1, colored = 3;
    const PhotographHead head = readHead(file);
    return head.width > 0 && head.height > 0 && (head.components == gray || head.components == colored);
}

std::string PageOfPhotograph(std::string_view file, FloatPoint const& size)
{
    const PhotographHead head = readHead(file);
    constexpr std::size_t kindOfProfile = 16;
    const bool isGray = head.components == 1;
    const std::string plainColors = isGray ? "/DeviceGray" : "/DeviceRGB";
    const bool hasColors =
        head.colors.size() > kindOfProfile &&
        std::string_view(head.colors).substr(kindOfProfile).starts_with(isGray ? "GRAY" : "RGB ");
    const std::array<double, 6> place = placementFor(head.turn, size);
    char points[64], drawing[200];
    std::snprintf(points, sizeof points, "%g %g]", size.x, size.y);
    std::snprintf(drawing, sizeof drawing, "%g %g %g %g %g %g cm /I Do", place[0], place[1], place[2],
                  place[3], place[4], place[5]);
    std::vector<std::string> objects = {
        streamOf("/Type/XObject/Subtype/Image/Width " + std::to_string(head.width) + "/Height " +
                     std::to_string(head.height) + "/BitsPerComponent 8/ColorSpace" +
                     (hasColors ? "[/ICCBased 6 0 R]" : plainColors) + "/Filter[/ASCII85Decode/DCTDecode]",
                 asLetters(file)),
        streamOf("", drawing),
        "<</Type/Page/Parent 4 0 R/MediaBox[0 0 " + std::string(points) +
            "/Resources<</XObject<</I 1 0 R>>>>/Contents 2 0 R>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>", "<</Type/Catalog/Pages 4 0 R>>"};
    const int catalog = int(objects.size());
    if (hasColors)
        objects.push_back(streamOf("/N " + std::to_string(head.components) + "/Alternate" + plainColors +
                                       "/Filter/ASCII85Decode",
                                   asLetters(head.colors)));
    return documentOf(std::string(Beginning) + points + "\n", objects, catalog);
}

std::optional<FloatPoint> SizeOfPhotograph(std::string_view page)
{
    constexpr std::size_t longestSize = 64;
    FloatPoint size;
    const bool isKnown = page.starts_with(Beginning) &&
                         std::sscanf(std::string(page.substr(Beginning.size(), longestSize)).c_str(),
                                     "%lf %lf]", &size.x, &size.y) == 2;
    return isKnown && size.x > 0 && size.y > 0 ? std::optional(size) : std::nullopt;
}

std::optional<FloatPoint> SizeOfQuotedPhotograph(std::string_view string)
{
    const std::optional<std::string> beginning = UnquoteBytes(string.substr(0, string.find(']') + 1));
    return beginning ? SizeOfPhotograph(*beginning) : std::nullopt;
}

std::string PhotographInPage(std::string_view page)
{
    const std::size_t start = page.find(StreamStart), end = page.find(EndOfLetters, start);
    if (end == page.npos)
        return {};
    const std::size_t first = start + StreamStart.size();
    std::string file = bytesOfLetters(page.substr(first, end - first));
    return file.starts_with(StartOfFile) ? file : std::string();
}
