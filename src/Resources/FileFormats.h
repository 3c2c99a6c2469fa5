// The formats of files: a row for each. Whoever reads, writes or offers some keeps rows of a FileFormat and a
// function; their names and endings stand here alone.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

enum class FileFormat : std::uint8_t
{
    Text,
    Notebook,
    ViewerNotebook,
    OldNotebook, // of version 2
    Resources,   // notebooks among them
    Package,
    RichText,
    MathML,
    PDF,
    EPS,
    SVG,
    PNG,
    GIF,
    JPEG,
    TIFF,
    PICT,
    WindowsBitmap,
    WindowsMetafile,
    EnhancedMetafile,
    QuickTime,
    Wave,
    HelpPage // an address, no file; the last one
};

// What people look for when they choose a file.
enum class FileFamily : std::uint8_t
{
    Notebooks,
    Packages,
    Texts,
    Pictures,
    Films,
    Sounds,
    None // written only, or opened as text
};

struct FileFormatRow
{
    FileFormat format;
    FileFamily family;
    std::string_view name;                     // for kernels and commands
    std::array<std::string_view, 2> endings{}; // the first is written; the second may be empty
    std::string_view title = name;             // for people

    std::string ending() const { return std::string(endings.front()); }
};
std::span<FileFormatRow const> FileFormats();
FileFormatRow const& RowOfFormat(FileFormat format);

// Names that tell nothing are texts.
FileFormat FileFormatFromName(std::string_view path);
// Whether a file of that name is expected to hold code: one of a table or a letter is not. Names without an
// ending say nothing.
bool CanHoldCode(std::string_view path);
