#include "Drawing/BackEnds/ShadedPage.h"

#include <cstdint>
#include <cstdio>
#include <limits>
#include <QByteArray>
#include <vector>

namespace {

// Corner after corner: 0, for one of a triangle of its own, then where it is and its colour. Places grow
// upward.
std::string meshOf(std::span<ShadedCorner const> corners, Rect const& bounds)
{
    constexpr double most = std::numeric_limits<std::uint32_t>::max();
    std::string mesh;
    const auto putPart = [&mesh](double part) {
        const auto place = std::uint32_t(part * most);
        for (const int shift : {24, 16, 8, 0})
            mesh += char(place >> shift);
    };
    for (auto const& [point, color, opacity] : corners) {
        mesh += '\0';
        putPart(double(point.x - bounds.left) / bounds.width());
        putPart(double(bounds.bottom - point.y) / bounds.height());
        for (const std::uint16_t part : {color.red, color.green, color.blue})
            mesh += char(part >> 8);
    }
    return mesh;
}

std::string streamOf(std::string const& dictionary, std::string_view content)
{
    return "<<" + dictionary + "/Length " + std::to_string(content.size()) + ">>\nstream\n" +
           std::string(content) + "\nendstream";
}

}

std::string ShadedPage(std::span<ShadedCorner const> corners)
{
    const Rect bounds = BoundsOfTriangles(corners);
    char size[64], decoding[96];
    const double width = FixCoordToPoints(bounds.width()), height = FixCoordToPoints(bounds.height());
    std::snprintf(size, sizeof size, "/MediaBox[0 0 %.4f %.4f]", width, height);
    std::snprintf(decoding, sizeof decoding, "/Decode[0 %.4f 0 %.4f 0 1 0 1 0 1]", width, height);
    const std::string mesh = meshOf(corners, bounds);
    const QByteArray packed = qCompress(QByteArray::fromRawData(mesh.data(), qsizetype(mesh.size())));
    constexpr std::size_t lengthInFront = 4;
    const std::string objects[] = {
        "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R" + std::string(size) +
            "/Contents 4 0 R/Resources<</Shading<</S 5 0 R>>>>>>",
        streamOf("", "/S sh"),
        streamOf("/ShadingType 4/ColorSpace/DeviceRGB/BitsPerCoordinate 32/BitsPerComponent 8/BitsPerFlag 8" +
                     std::string(decoding) + "/Filter/FlateDecode",
                 std::string_view(packed.constData(), std::size_t(packed.size())).substr(lengthInFront))};

    std::string document = "%PDF-1.4\n", table = "0000000000 65535 f \n";
    int number = 0;
    for (std::string const& object : objects) {
        char row[32];
        std::snprintf(row, sizeof row, "%010zu 00000 n \n", document.size());
        table += row;
        document += std::to_string(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    const std::string count = std::to_string(number + 1), start = std::to_string(document.size());
    return document + "xref\n0 " + count + "\n" + table + "trailer\n<</Size " + count +
           "/Root 1 0 R>>\nstartxref\n" + start + "\n%%EOF\n";
}
