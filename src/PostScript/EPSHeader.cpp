#include "PostScript/EPSHeader.h"

#include "Foundation/Text/TextEditing.h"

#include <array>
#include <charconv>
#include <cmath>

namespace {

constexpr auto npos = std::string_view::npos;

// As many numbers as the array holds, with blanks before each.
template <std::size_t count>
std::optional<std::array<double, count>> readNumbers(std::string_view text)
{
    std::array<double, count> numbers;
    for (double& number : numbers) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t+"), text.size()));
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
        if (error != std::errc() || !std::isfinite(number))
            return {};
        text.remove_prefix(std::size_t(end - text.data()));
    }
    return numbers;
}

std::string_view lineAt(std::string_view text, std::size_t start)
{
    return text.substr(start, text.find_first_of("\r\n", start) - start);
}

// Where the next line begins that starts so; npos for none.
std::size_t findLine(std::string_view text, std::string_view beginning, std::size_t start = 0)
{
    std::size_t at = text.find(beginning, start);
    while (at != npos && at > 0 && text[at - 1] != '\n' && text[at - 1] != '\r')
        at = text.find(beginning, at + 1);
    return at;
}

bool isEPSText(std::string_view text)
{
    constexpr std::string_view adobe = "%!PS-Adobe-", eps = " EPSF-";
    const std::string_view line = lineAt(text, 0);
    const std::size_t version = line.find(eps);
    return line.starts_with(adobe) && version != npos && readNumbers<1>(line.substr(adobe.size())) &&
           readNumbers<1>(line.substr(version + eps.size()));
}

// The first of a kind counts: what comes later can belong to a picture inside.
void readComment(std::string_view comment, EPSHeader& header)
{
    constexpr std::size_t longestText = 250;
    const auto after = [&](std::string_view name) {
        std::optional<std::string_view> value;
        if (comment.starts_with(name))
            value = comment.substr(name.size(), longestText);
        return value;
    };
    if (const auto title = after("%%Title: ")) {
        header.title = *title;
    } else if (const auto creator = after("%%Creator: ")) {
        header.creator = *creator;
    } else if (const auto box = after("%%BoundingBox:"); box && !header.boundingBox) {
        if (const auto sides = readNumbers<4>(*box))
            if (const auto& [left, bottom, right, top] = *sides; right > left && top > bottom)
                header.boundingBox = {left, right, bottom, top};
    } else if (const auto ratio = after("%%AspectRatio:"); ratio && !header.aspectRatio) {
        if (const auto value = readNumbers<1>(*ratio); value && (*value)[0] > 0)
            header.aspectRatio = (*value)[0];
    } else if (const auto size = after("%%ImageSize:"); size && !header.imageSize) {
        if (const auto sides = readNumbers<2>(*size); sides && (*sides)[0] > 0 && (*sides)[1] > 0)
            header.imageSize = {(*sides)[0], (*sides)[1]};
    }
}

}

EPSHeader ReadEPSHeader(std::string_view text)
{
    EPSHeader header;
    header.isEPS = isEPSText(text);
    bool isBoxAtEnd = false;
    for (std::size_t at = findLine(text, "%%"); at != npos; at = findLine(text, "%%", at + 2)) {
        const std::string_view comment = lineAt(text, at);
        if (comment.starts_with("%%EndComments"))
            break;
        readComment(comment, header);
        isBoxAtEnd = isBoxAtEnd || comment.starts_with("%%BoundingBox: (atend)");
    }
    // The last one is that of the whole.
    if (isBoxAtEnd && !header.boundingBox)
        if (const std::size_t box = text.rfind("\n%%BoundingBox:"); box != npos)
            readComment(lineAt(text, box + 1), header);
    if (const auto& box = header.boundingBox; box && !header.aspectRatio)
        header.aspectRatio = (box->top - box->bottom) / (box->right - box->left);
    return header;
}

bool IsOwnPostScript(std::string_view text)
{
    constexpr std::size_t headSize = 5000;
    const std::string_view head = text.substr(0, headSize);
    for (const std::string_view mark : {"%%QuorvellineCell", "%%Creator: Quorvelline",
                                        "%%Creator: (Quorvelline", "%%Creator: (Kelvard Quorvelline"})
        if (head.find(mark, 1) != npos)
            return true;
    return false;
}

void StripType1Fonts(std::string& text)
{
    constexpr std::string_view begin = "%%BeginResource: font ", end = "%%EndResource";
    std::string kept;
    std::size_t rest = 0;
    for (std::size_t start = text.find(begin); start != npos; start = text.find(begin, rest)) {
        const std::size_t stop = text.find(end, start);
        if (stop == npos)
            break;
        kept.append(text, rest, start - rest);
        rest = stop + end.size();
    }
    if (rest > 0)
        text = kept.append(text, rest);
}

void TrimPostScript(std::string& text)
{
    // The text's own head begins like that of a program in it.
    constexpr std::size_t headSize = 100;
    if (const std::size_t start = findLine(text, "%!", headSize); start != npos)
        text.erase(0, start);
    if (const std::size_t end = findLine(text, "%%PSTrailer", headSize); end != npos)
        text.resize(end);
}

std::string EmbeddedPostScriptComment(std::string_view text, std::string_view word)
{
    const std::string begin = "%%" + std::string(word), end = "%%End" + std::string(word);
    std::string found;
    bool isInside = false;
    for (std::size_t start = findLine(text, begin, 1), stop; start < text.size(); start = stop) {
        stop = std::min(text.find('\n', start), text.size() - 1) + 1;
        const std::string_view line = text.substr(start, stop - start);
        if (line.starts_with(end))
            isInside = false;
        else if (isInside && line.ends_with('\n'))
            found += line.substr(line.starts_with('%'));
        else if (line.starts_with(begin))
            isInside = true;
    }
    return found;
}

// Before the two stand their places and lengths.
constexpr std::string_view BinaryMark = "\xC5\xD0\xD3\xC6";
constexpr std::size_t HeadSize = 30;

std::string WriteEPSFile(std::string_view postScript, std::string_view tiffPreview)
{
    std::string file(BinaryMark);
    for (const std::size_t number : {HeadSize, postScript.size(), std::size_t(0), std::size_t(0),
                                     HeadSize + postScript.size(), tiffPreview.size()})
        for (int shift = 0; shift < 32; shift += 8)
            file += char(number >> shift & 0xFF);
    file += "\xFF\xFF"; // no checksum
    return file.append(postScript).append(tiffPreview);
}

std::optional<EPSFile> ReadEPSFile(std::string_view bytes)
{
    EPSFile file;
    std::string_view program = bytes;
    if (bytes.starts_with(BinaryMark)) {
        const auto section = [&](std::size_t place) -> std::string_view {
            const auto number = [&](std::size_t at) {
                std::size_t value = 0;
                for (std::size_t i = 4; i-- > 0;)
                    value = value << 8 | std::uint8_t(bytes[at + i]);
                return value;
            };
            const std::size_t start = number(place), length = number(place + 4);
            return start <= bytes.size() && length <= bytes.size() - start ? bytes.substr(start, length)
                                                                           : std::string_view();
        };
        if (bytes.size() < HeadSize || (program = section(4)).empty())
            return {};
        file.tiffPreview = section(20);
    }
    file.postScript = program;
    if (program.find('\0') == npos) {
        bool pendingReturn = false;
        file.postScript.resize(std::size_t(
            NormalizeLineEnds(file.postScript.data(), int(file.postScript.size()), &pendingReturn)));
    }
    return file;
}
