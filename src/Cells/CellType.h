// The kinds of cells. Their numbers stand in packets and commands.
#pragma once

#include <cstdint>
#include <string_view>

enum class CellType : std::uint8_t
{
    OutputForm = 1,
    PostScript = 2,
    PICT = 3,
    PDF = 4,
    Metafile = 5,
    OLE = 6,
    Bitmap = 7,
    CompressedBitmap = 8,
    Movie = 9,
    Applet = 10,
    Typeset = 11,
    Text = 12,
    StyleData = 13
};

constexpr bool IsGraphicsType(CellType type)
{
    return (type >= CellType::PostScript && type <= CellType::PDF) || type == CellType::Metafile ||
           type == CellType::Bitmap || type == CellType::Movie || type == CellType::Applet;
}

// The head of the content's expression: "BoxData", "TextData" and so on.
std::string_view DataHeadOfCellType(CellType type);
// Any other head than those of the table is box data.
CellType CellTypeFromDataHeadOrDefault(std::string_view head);
// By the name inside GraphicsData.
CellType CellTypeFromGraphicsFormat(std::string_view name);
