#include "Drawing/Pictures/MovieFile.h"

#include "Foundation/ByteArray.h"
#include "Images/ImageFiles.h"

#include <cmath>
#include <vector>

namespace {

// A file consists of boxes, and some of these of boxes again. Each begins with its length and a name.
constexpr std::size_t BoxHead = 8;

std::uint32_t numberAt(std::string_view bytes, std::size_t place)
{
    std::uint32_t number = 0;
    for (std::size_t i = 0; i < 4; ++i)
        number = number << 8 | std::uint8_t(bytes[place + i]);
    return number;
}

// Calls visit(name, contents) for each box until it answers true; a length that does not fit ends the walk.
template <class Visit>
bool forEachBox(std::string_view boxes, Visit visit)
{
    while (boxes.size() >= BoxHead) {
        const std::uint32_t length = numberAt(boxes, 0);
        // 0 reaches to the end, and 1 announces a length of 64 bits.
        std::size_t head = BoxHead, size = length == 0 ? boxes.size() : length;
        if (length == 1 && boxes.size() >= 2 * BoxHead) {
            head = 2 * BoxHead;
            size = std::size_t(numberAt(boxes, 8)) << 32 | numberAt(boxes, 12);
        }
        if (size < head || size > boxes.size())
            return false;
        if (visit(boxes.substr(4, 4), boxes.substr(head, size - head)))
            return true;
        boxes.remove_prefix(size);
    }
    return false;
}

std::string number(std::uint64_t value, int size = 4)
{
    std::string bytes;
    while (--size >= 0)
        bytes += char(value >> (8 * size));
    return bytes;
}

std::string box(std::string_view name, std::string const& contents)
{
    return number(BoxHead + contents.size()) + std::string(name) + contents;
}

std::string zeros(std::size_t count)
{
    return std::string(count, '\0');
}

const std::string UnityMatrix =
    number(0x10000) + zeros(12) + number(0x10000) + zeros(12) + number(0x40000000);

// The track's head ends with its width and height, with 16 bits behind the point.
std::string trackHead(std::uint32_t duration, int width, int height)
{
    constexpr std::uint32_t isShown = 0xF;
    return box("tkhd", number(isShown) + zeros(8) + number(1) + zeros(4) + number(duration) + zeros(16) +
                           UnityMatrix + number(std::uint64_t(width) << 16) +
                           number(std::uint64_t(height) << 16));
}

std::string sampleDescription(int width, int height)
{
    constexpr std::uint32_t dotsPerInch = 72 << 16;
    constexpr int depth = 24;
    const std::string description = zeros(6) + number(1, 2) + zeros(16) + number(std::uint64_t(width), 2) +
                                    number(std::uint64_t(height), 2) + number(dotsPerInch) +
                                    number(dotsPerInch) + zeros(4) + number(1, 2) + zeros(32) +
                                    number(depth, 2) + number(0xFFFF, 2);
    return box("stsd", zeros(4) + number(1) + box("jpeg", description));
}

std::string handler(std::string_view kind, std::string_view type)
{
    return box("hdlr", zeros(4) + std::string(kind) + std::string(type) + zeros(13));
}

}

FloatPoint MovieSize(std::string_view movie)
{
    constexpr std::size_t sizePlace = 8; // before the end of the track's head
    FloatPoint size;
    forEachBox(movie, [&](std::string_view name, std::string_view head) {
        return name == "moov" && forEachBox(head, [&](std::string_view part, std::string_view track) {
                   return part == "trak" &&
                          forEachBox(track, [&](std::string_view box, std::string_view data) {
                              if (box != "tkhd" || data.size() < sizePlace)
                                  return false;
                              constexpr double unit = 65536;
                              size = {numberAt(data, data.size() - sizePlace) / unit,
                                      numberAt(data, data.size() - 4) / unit};
                              return size.x > 0 && size.y > 0;
                          });
               });
    });
    return size.x > 0 && size.y > 0 ? size : FloatPoint{};
}

std::string WriteMovie(std::span<CountedRef<Bitmap> const> frames, double framesPerSecond)
{
    constexpr std::uint32_t timeScale = 600;
    constexpr double slowest = 0.01, fastest = 60;
    if (frames.empty())
        return {};
    const auto frameTime =
        std::uint32_t(std::lround(timeScale / std::clamp(framesPerSecond, slowest, fastest)));
    const int width = frames[0]->pixels->width(), height = frames[0]->pixels->height();
    const std::string head = box("ftyp", "qt  " + zeros(4) + "qt  ");
    std::string pictures, sizes, places;
    for (CountedRef<Bitmap> const& frame : frames) {
        const std::unique_ptr<ByteArray> picture = ExportBitmapToData(frame.get(), FileFormat::JPEG);
        if (!picture)
            return {};
        sizes += number(std::uint64_t(picture->getSize()));
        places += number(head.size() + BoxHead + pictures.size());
        pictures += picture->text();
    }
    constexpr std::size_t longestFile = 0xFFFFFFFF;
    if (head.size() + BoxHead + pictures.size() > longestFile)
        return {};

    const auto count = std::uint32_t(frames.size());
    const std::uint32_t duration = count * frameTime;
    const std::string table =
        box("stbl", sampleDescription(width, height) +
                        box("stts", zeros(4) + number(1) + number(count) + number(frameTime)) +
                        box("stsc", zeros(4) + number(1) + number(1) + number(1) + number(1)) +
                        box("stsz", zeros(8) + number(count) + sizes) +
                        box("stco", zeros(4) + number(count) + places));
    const std::string source = box("dinf", box("dref", zeros(4) + number(1) + box("alis", number(1))));
    const std::string information = box("minf", box("vmhd", number(1) + number(0x40, 2) + zeros(6)) +
                                                    handler("dhlr", "alis") + source + table);
    const std::string media =
        box("mdia", box("mdhd", zeros(12) + number(timeScale) + number(duration) + zeros(4)) +
                        handler("mhlr", "vide") + information);
    const std::string movieHead =
        box("mvhd", zeros(12) + number(timeScale) + number(duration) + number(0x10000) + number(0x100, 2) +
                        zeros(10) + UnityMatrix + zeros(24) + number(2));
    return head + box("mdat", pictures) +
           box("moov", movieHead + box("trak", trackHead(duration, width, height) + media));
}
