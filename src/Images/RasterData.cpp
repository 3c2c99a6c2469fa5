#include "Images/RasterData.h"

#include "Expressions/MakeExpr.h"
#include "Images/Bitmap.h"
#include "Images/PixelAccess.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <vector>

namespace {

constexpr char const* PacketName = "System`ConvertersDump`RasterDataPacket";
constexpr int Opaque = 255;

// Colours are stored multiplied by the opacity.
std::uint32_t pixelOf(std::array<int, 4> const& samples)
{
    const int opacity = samples[3];
    std::uint32_t pixel = std::uint32_t(opacity);
    for (std::size_t i = 0; i < 3; ++i)
        pixel = pixel << 8 | std::uint32_t((samples[i] * opacity + Opaque / 2) / Opaque);
    return pixel;
}

// Of 1 to 4 channels.
class SampleReader
{
public:
    SampleReader(double largest, int channels) : largest(largest), channels(channels) {}

    template <class Sample> // answers the sample of a channel
    std::uint32_t pixel(Sample const& sample) const
    {
        const auto scaled = [&](int channel) {
            const double value = std::clamp(sample(channel) / largest, 0.0, 1.0);
            return std::isnan(value) ? 0 : int(std::lround(value * Opaque));
        };
        const bool isGray = channels < 3, hasOpacity = channels % 2 == 0;
        return pixelOf({scaled(0), scaled(isGray ? 0 : 1), scaled(isGray ? 0 : 2),
                        hasOpacity ? scaled(channels - 1) : Opaque});
    }

private:
    double const largest;
    int const channels;
};

bool isChannelCount(int count)
{
    return count >= 1 && count <= 4;
}

// The pixels that places in the table stand for; empty for what is no table.
std::vector<std::uint32_t> readColorTable(ExprObject const& table, double largest)
{
    int dimensions[2];
    if (!table.arrayShape(2, ElementTest::Number, dimensions) || !isChannelCount(dimensions[1]))
        return {};
    const SampleReader reader(largest, dimensions[1]);
    std::vector<std::uint32_t> colors;
    for (int i = 1; i <= dimensions[0]; ++i)
        colors.push_back(reader.pixel([&](int channel) { return table.partReal(i, channel + 1); }));
    return colors;
}

}

ExprRef RasterDataPacket(Bitmap const& bitmap, bool isRotated)
{
    constexpr int channels = 3;
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    std::vector<int> samples;
    samples.reserve(std::size_t(width) * std::size_t(height) * channels);
    const auto add = [&](int x, int y) {
        const std::uint32_t pixel = GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y));
        for (const int shift : {16, 8, 0})
            samples.push_back(int(pixel >> shift & 255));
    };
    if (isRotated)
        for (int x = 0; x < width; ++x)
            for (int y = 0; y < height; ++y)
                add(x, y);
    else
        for (int y = height; y-- > 0;)
            for (int x = 0; x < width; ++x)
                add(x, y);
    const int dimensions[] = {isRotated ? width : height, isRotated ? height : width, channels};
    return MakeFunctionExpr(PacketName, MakeSymbolExpr("Integer"), MakeIntegerExpr(Opaque),
                            MakePackedArrayExpr(dimensions, std::span<int const>(samples)));
}

std::string RasterDataText(ExprObject const& packet)
{
    ExprObject const* const samples = packet.part(3);
    std::string text =
        std::string(PacketName) + "[\n\tInteger,\n\t" + std::to_string(packet.partInteger(2)) + ",\n\t{\n";
    const std::span<int const> size = samples->dimensions();
    std::span<int const> rest = samples->packedIntegers();
    for (int row = 0; row < size[0]; ++row) {
        text += "\t\t{ ";
        for (int column = 0; column < size[1]; ++column, rest = rest.subspan(3)) {
            char pixel[48];
            std::snprintf(pixel, sizeof pixel, "%s{%3d, %3d, %3d}", column > 0 ? ", " : "", rest[0], rest[1],
                          rest[2]);
            text += pixel;
        }
        text += row + 1 < size[0] ? " }, \n" : " }\n";
    }
    return text + "\t}\n]";
}

CountedRef<Bitmap> BitmapOfRasterData(ExprObject const& packet)
{
    constexpr int longestSide = 16374;
    const int count = packet.length();
    if (!packet.hasHead(PacketName) || count < 3 || count > 4 || !packet.part(1)->isSymbol())
        return nullptr;
    const double largest = packet.partReal(2);
    ExprObject const& samples = *packet.part(3);
    int size[3] = {0, 0, 1};
    const bool isDeep = samples.arrayShape(3, ElementTest::Number, size);
    if (!(largest > 0) || (!isDeep && !samples.arrayShape(2, ElementTest::Number, size)) ||
        !isChannelCount(size[2]) || std::max(size[0], size[1]) > longestSide)
        return nullptr;
    const std::vector<std::uint32_t> colors =
        count == 4 ? readColorTable(*packet.part(4), largest) : std::vector<std::uint32_t>();
    if (count == 4 && (colors.empty() || size[2] != 1))
        return nullptr;
    const CountedRef<Bitmap> bitmap = Bitmap::create(size[1], size[0], true);
    const SampleReader reader(largest, size[2]);
    for (int row = 0; bitmap && row < size[0]; ++row)
        for (int column = 0; column < size[1]; ++column) {
            const auto sample = [&](int channel) {
                return isDeep ? samples.partReal(row + 1, column + 1, channel + 1)
                              : samples.partReal(row + 1, column + 1);
            };
            std::uint32_t pixel = 0;
            if (count == 4) {
                const double place = sample(0);
                if (!(place >= 0 && place < double(colors.size())))
                    return nullptr;
                pixel = colors[std::size_t(place)];
            } else
                pixel = reader.pixel(sample);
            SetBitmapPixel(bitmap.get(), std::uint32_t(column), std::uint32_t(size[0] - 1 - row), pixel);
        }
    return bitmap;
}
