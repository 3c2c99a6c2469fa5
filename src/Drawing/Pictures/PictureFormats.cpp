#include "Drawing/Pictures/PictureFormats.h"

#include "Drawing/Pictures/BitmapPicture.h"
#include "Drawing/Pictures/MoviePicture.h"
#include "Drawing/Pictures/PDFPicture.h"
#include "Drawing/Pictures/PhotographPicture.h"
#include "Drawing/Pictures/PICTPicture.h"
#include "Foundation/ByteArray.h"
#include "Images/ImageFiles.h"
#include "Images/Photographs.h"
#include "PostScript/PostScriptPicture.h"
#include "Resources/FileFormats.h"

#include <algorithm>
#include <exception>

namespace {

CountedRef<Picture> openBitmap(std::string_view bytes)
{
    const ByteArray data(bytes);
    CountedRef<Bitmap> bitmap = ImportBitmapFromData(&data);
    return bitmap ? CountedRef<BitmapPicture>::make(std::move(bitmap)) : CountedRef<BitmapPicture>();
}

CountedRef<Picture> openPDF(std::string_view bytes)
{
    if (const std::optional<FloatPoint> size = SizeOfPhotograph(bytes))
        return CountedRef<PhotographPicture>::make(
            *size, [page = std::string(bytes)] { return PhotographInPage(page); });
    return PDFPicture::open(bytes);
}

constexpr PictureFormat Rows[] = {
    {FileFormat::PNG, {}, false, openBitmap},
    {FileFormat::GIF, {}, false, openBitmap},
    {FileFormat::JPEG, {}, false, openBitmap},
    {FileFormat::TIFF, {}, false, openBitmap},
    {FileFormat::WindowsBitmap, {}, false, openBitmap},
    {FileFormat::PDF, "PDF", false, openPDF},
    {FileFormat::EPS, "PostScript", false, OpenPostScriptPicture},
    {FileFormat::PICT, "PICT", false, OpenPICT},
    {FileFormat::QuickTime, "QuickTime", true, OpenMovie},
    {FileFormat::WindowsMetafile, "Metafile", false, nullptr},
};

}

CountedRef<Picture> OpenPicture(PictureFormat const* format, std::string_view bytes)
{
    try {
        return format && format->open ? format->open(bytes) : CountedRef<Picture>();
    } catch (std::exception const&) {
        return nullptr; // it asks for more memory than there is
    }
}

FileFormat FormatOfPicture(std::string_view bytes, FileFormat named)
{
    constexpr std::string_view pdf = "%PDF-", postScript = "%!PS", postScriptWithPreview = "\xC5\xD0\xD3\xC6";
    if (bytes.starts_with(pdf))
        return FileFormat::PDF;
    if (bytes.starts_with(postScript) || bytes.starts_with(postScriptWithPreview))
        return FileFormat::EPS;
    return IsImageData(bytes) ? FileFormat::PNG : named;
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
