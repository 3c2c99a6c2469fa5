#include "Images/GIFWriter.h"

#include "Images/Bitmap.h"
#include "Images/ColorTable.h"
#include "Images/PixelAccess.h"

#include <algorithm>
#include <bit>
#include <span>
#include <unordered_map>

namespace {

constexpr int LongestCode = 12; // bits

void appendShort(std::string& file, int number)
{
    file += {char(number & 0xFF), char(number >> 8 & 0xFF)};
}

// Each code stands for indices that came before, and is as long as the largest one that there can be.
class Compressor
{
public:
    Compressor(std::string& file, int indexBits) : file(file), clearCode(1 << indexBits), indexBits(indexBits)
    {
        file += char(indexBits);
        restart();
    }

    void add(int index)
    {
        if (prefix < 0) {
            prefix = index;
            return;
        }
        const auto [known, isNew] = codes.try_emplace(prefix << 8 | index, nextCode);
        if (!isNew) {
            prefix = known->second;
            return;
        }
        put(prefix);
        prefix = index;
        if (nextCode == 1 << LongestCode)
            restart();
        else
            ++nextCode;
    }
    void finish()
    {
        if (prefix >= 0)
            put(prefix);
        put(clearCode + 1);
        if (heldBits > 0)
            putByte(int(held));
        endBlock();
        file += '\0';
    }

private:
    void restart()
    {
        put(clearCode);
        codes.clear();
        nextCode = clearCode + 2;
        bits = indexBits + 1;
    }
    void put(int code)
    {
        held |= std::uint32_t(code) << heldBits;
        for (heldBits += bits; heldBits >= 8; heldBits -= 8) {
            putByte(int(held & 0xFF));
            held >>= 8;
        }
        if (nextCode >= 1 << bits && bits < LongestCode)
            ++bits;
    }
    void putByte(int byte)
    {
        constexpr std::size_t longestBlock = 255;
        block += char(byte);
        if (block.size() == longestBlock)
            endBlock();
    }
    void endBlock()
    {
        if (block.empty())
            return;
        file += char(block.size());
        file += block;
        block.clear();
    }

    std::string &file, block;
    int const clearCode, indexBits;
    std::unordered_map<int, int> codes; // by the code before and the index behind it
    int nextCode = 0, bits = indexBits + 1, prefix = -1;
    std::uint32_t held = 0;
    int heldBits = 0;
};

// Interlaced, every eighth row comes first, so that a picture shows before all of it has arrived.
std::vector<int> orderOfRows(int height, bool isInterlaced)
{
    struct Pass
    {
        int first, step;
    };
    constexpr Pass interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, plain[] = {{0, 1}};
    std::vector<int> rows;
    for (Pass const& pass : isInterlaced ? std::span<Pass const>(interlaced) : plain)
        for (int row = pass.first; row < height; row += pass.step)
            rows.push_back(row);
    return rows;
}

}

std::string WriteGIF(Bitmap const& bitmap, GIFSettings const& settings)
{
    const int width = bitmap.pixels->width(), height = bitmap.pixels->height();
    ColorTable colors(bitmap);
    const int colorBits = std::max(int(std::bit_width(colors.colors().size() - 1)), 1);
    const auto component = [](std::uint16_t value) { return std::uint8_t(value >> 8); };
    const std::optional<RGBColor> clear = settings.transparentColor;
    const int transparent =
        clear ? colors.nearest({component(clear->red), component(clear->green), component(clear->blue)}) : 0;

    std::string file = "GIF89a";
    appendShort(file, width);
    appendShort(file, height);
    file += {char(0x80 | (colorBits - 1) << 4 | (colorBits - 1)), char(transparent), '\0'};
    for (ColorTable::Color const& color : colors.colors())
        file.append(color.begin(), color.end());
    file.resize(file.size() + 3 * ((std::size_t(1) << colorBits) - colors.colors().size()));
    if (clear)
        file += {'\x21', '\xF9', 4, 1, 0, 0, char(transparent), 0};
    file += ',';
    for (const int number : {0, 0, width, height})
        appendShort(file, number);
    file += settings.isInterlaced ? '\x40' : '\0';

    Compressor compressor(file, std::max(colorBits, 2));
    for (const int y : orderOfRows(height, settings.isInterlaced))
        for (int x = 0; x < width; ++x)
            compressor.add(colors.indexOf(GetBitmapPixel(&bitmap, std::uint32_t(x), std::uint32_t(y))));
    compressor.finish();
    return file + ';';
}
