#include "Drawing/Pictures/PictureFormats.h"

#include "Drawing/Pictures/BitmapPicture.h"
#include "Drawing/Pictures/MoviePicture.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/Pictures/PICTPicture.h"
#include "Foundation/NData.h"
#include "Images/ImageFiles.h"
#include "PostScript/PostScriptPicture.h"
#include "Resources/FileFormats.h"

#include <algorithm>

namespace {

template <FileFormat format>
FERef<Picture> openBitmap(std::string_view bytes)
{
    const NData data(bytes);
    FERef<NBitmap> bitmap = ImportBitmapFromData(&data, format);
    return bitmap ? FERef<BitmapPicture>::make(std::move(bitmap)) : FERef<BitmapPicture>();
}

FERef<Picture> openPDF(std::string_view bytes)
{
    return PDFPicture::open(bytes);
}

constexpr PictureFormat Rows[] = {
    {FileFormat::PNG, {}, false, openBitmap<FileFormat::PNG>},
    {FileFormat::GIF, {}, false, openBitmap<FileFormat::GIF>},
    {FileFormat::JPEG, {}, false, openBitmap<FileFormat::JPEG>},
    {FileFormat::TIFF, {}, false, openBitmap<FileFormat::TIFF>},
    {FileFormat::WindowsBitmap, {}, false, openBitmap<FileFormat::WindowsBitmap>},
    {FileFormat::PDF, "PDF", false, openPDF},
    {FileFormat::EPS, "PostScript", false, OpenPostScriptPicture},
    {FileFormat::PICT, "PICT", false, OpenPICT},
    {FileFormat::QuickTime, "QuickTime", true, OpenMovie},
    {FileFormat::WindowsMetafile, "Metafile", false, nullptr},
};

}

std::span<PictureFormat const> PictureFormats()
{
    return Rows;
}

PictureFormat const* FindPictureFormat(FileFormat format)
{
    auto const row = std::ranges::find(Rows, format, &PictureFormat::format);
    return row == std::end(Rows) ? nullptr : row;
}

PictureFormat const* FindPictureFormat(std::string_view dataName)
{
    auto const row = std::ranges::find(Rows, dataName, &PictureFormat::dataName);
    return row == std::end(Rows) || dataName.empty() ? nullptr : row;
}
