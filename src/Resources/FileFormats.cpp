#include "Resources/FileFormats.h"

#include <algorithm>
#include <filesystem>
#include <utility>

namespace {

constexpr std::size_t LongestEnding = 31;
constexpr std::string_view HelpPrefix = "zorbin:";

using enum FileFormat;
constexpr FileFormatRow Rows[] = {
    {Notebook, FileFamily::Notebooks, "Notebook", {"nb"}},
    {ViewerNotebook, FileFamily::Notebooks, "Notebook", {"nbl"}},
    {OldNotebook, FileFamily::Notebooks, "V2Notebook", {"qa"}, "Notebook of Version 2"},
    {Resources, FileFamily::None, "Notebook", {"tr"}},
    {Package, FileFamily::Packages, "Package", {"q"}},
    {Text, FileFamily::Texts, "Text", {"txt", "csv"}},
    {RichText, FileFamily::Texts, "RichText", {"rtf"}, "Rich Text"},
    {MathML, FileFamily::None, "MathML", {"mml"}},
    {SVG, FileFamily::Pictures, "SVG", {"svg"}},
    {PNG, FileFamily::Pictures, "PNG", {"png"}},
    {JPEG, FileFamily::Pictures, "JPEG", {"jpg", "jpeg"}},
    {GIF, FileFamily::Pictures, "GIF", {"gif"}},
    {TIFF, FileFamily::Pictures, "TIFF", {"tif", "tiff"}},
    {PDF, FileFamily::Pictures, "PDF", {"pdf"}},
    {EPS, FileFamily::Pictures, "EPS", {"eps", "ps"}},
    {PICT, FileFamily::Pictures, "PICT", {"pict", "pct"}},
    {WindowsBitmap, FileFamily::Pictures, "WindowsBitmap", {"bmp"}},
    {WindowsMetafile, FileFamily::Pictures, "Windowsmetafile", {"wmf"}},
    {EnhancedMetafile, FileFamily::Pictures, "EnhancedMetafile", {"emf"}},
    {QuickTime, FileFamily::Films, "QuickTime", {"mov"}},
    {Wave, FileFamily::Sounds, "Wave", {"wav"}},
    {HelpPage, FileFamily::None, "Zorbin"},
};

static_assert(std::size(Rows) == std::size_t(HelpPage) + 1, "each format has a row");

// For endings without a row of their own that begin so.
constexpr std::pair<std::string_view, FileFormat> Beginnings[] = {
    {"nb", Notebook}, {"tr", Resources}, {"q", Package}};

std::string lowerCase(std::string_view text)
{
    std::string lower(text);
    for (char& c : lower)
        c = c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    return lower;
}

}

std::span<FileFormatRow const> FileFormats()
{
    return Rows;
}

FileFormatRow const& RowOfFormat(FileFormat format)
{
    return *std::ranges::find(Rows, format, &FileFormatRow::format);
}

FileFormat FileFormatFromName(std::string_view path)
{
    if (path.size() > HelpPrefix.size() && lowerCase(path.substr(0, HelpPrefix.size())) == HelpPrefix)
        return HelpPage;
    const std::string extension = std::filesystem::path(path).extension().string();
    if (extension.size() < 2 || extension.size() > LongestEnding + 1)
        return Text;
    const std::string ending = lowerCase(extension.substr(1));
    for (FileFormatRow const& row : Rows)
        if (std::ranges::count(row.endings, ending) > 0)
            return row.format;
    for (auto const& [beginning, format] : Beginnings)
        if (ending.starts_with(beginning))
            return format;
    return Text;
}

bool CanHoldCode(std::string_view path)
{
    const std::string ending = lowerCase(std::filesystem::path(path).extension().string());
    return ending.size() < 2 || std::ranges::any_of(Rows, [&](FileFormatRow const& row) {
               const bool isCode = row.family == FileFamily::Notebooks || row.family == FileFamily::Packages;
               return isCode && std::ranges::count(row.endings, ending.substr(1)) > 0;
           });
}
