// The formats of pictures that the program shows: a row for each. Cells, files, the clipboard and drops read
// them.
#pragma once

#include "Drawing/Pictures/Picture.h"

#include <span>
#include <string_view>

enum class FileFormat : std::uint8_t;

struct PictureFormat
{
    FileFormat format;
    // In GraphicsData, with the bytes as they came; empty for what cells keep as a bitmap.
    std::string_view dataName;
    // Movies: when they are played, or where the notebook is trusted.
    bool opensLate;
    // See OpenPicture. Formats without it are kept and written back, never drawn.
    CountedRef<Picture> (*open)(std::string_view bytes);
};
// Null for bytes that are no such picture, and without a format.
CountedRef<Picture> OpenPicture(PictureFormat const* format, std::string_view bytes);

// As its content says, whatever it is called: of all that consist of pixels PNG. The name tells what has no
// sign of its own.
FileFormat FormatOfPicture(std::string_view bytes, FileFormat named);
// Null when there is none.
PictureFormat const* FindPictureFormat(FileFormat format);
PictureFormat const* FindPictureFormat(std::string_view dataName);
