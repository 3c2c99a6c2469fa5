#include "Files/FileTypes.h"

#include "Files/NotebookScanner.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr std::size_t LongestExtension = 32;
constexpr std::string_view HelpPrefix = "zorbin:";

struct TypeRow
{
    std::string_view extension; // "nb*" for all that begin so
    std::string_view type;
};
constexpr TypeRow Types[] = {
    {"nb*", "Notebook"},
    {"tr*", "Notebook"},
    {"qa", "V2Notebook"},
    {"q*", "Package"},
    {"rtf", "RichText"},
    {"eps", "EPS"},
    {"pdf", "PDF"},
    {"pict", "PICT"},
    {"pct", "PICT"},
    {"mov", "QuickTime"},
    {"bmp", "WindowsBitmap"},
    {"wmf", "Windowsmetafile"},
    {"emf", "EnhancedMetafile"},
    {"wav", "Wave"},
    {"png", "PNG"},
    {"gif", "GIF"},
    {"jpg", "JPEG"},
    {"jpeg", "JPEG"},
    {"tif", "TIFF"},
    {"tiff", "TIFF"},
};

std::string lowerCase(std::string text)
{
    std::ranges::transform(text, text.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return text;
}

std::string extensionOf(std::string_view path)
{
    const std::string extension = std::filesystem::path(path).extension().string();
    return extension.empty() ? extension : lowerCase(extension.substr(1));
}

bool matches(std::string_view extension, std::string_view pattern)
{
    return pattern.ends_with('*') ? extension.starts_with(pattern.substr(0, pattern.size() - 1))
                                  : extension == pattern;
}

}

std::string_view FileTypeFromName(std::string_view path)
{
    if (path.size() > HelpPrefix.size() &&
        lowerCase(std::string(path.substr(0, HelpPrefix.size()))) == HelpPrefix)
        return "Zorbin";
    const std::string extension = extensionOf(path);
    auto const row =
        std::ranges::find_if(Types, [&](TypeRow const& each) { return matches(extension, each.extension); });
    return extension.size() >= LongestExtension || row == std::end(Types) ? "Text" : row->type;
}

bool IsReadableFile(std::string_view path)
{
    constexpr std::string_view others[] = {
        "EPS", "PDF", "PICT", "QuickTime", "WindowsBitmap", "Windowsmetafile", "EnhancedMetafile", "Wave"};
    return std::ranges::find(others, FileTypeFromName(path)) == std::end(others);
}

Notebook::FileKind FileKindOf(std::string_view path, std::string_view text)
{
    const std::string extension = extensionOf(path);
    const std::string_view type = FileTypeFromName(path);
    if (extension == "nbl")
        return Notebook::FileKind::ViewerNotebook;
    // Other programs have files that end in ".trace" and the like.
    if (extension.starts_with("nb") || (type == "Notebook" && IsNotebookText(text)))
        return Notebook::FileKind::Notebook;
    const bool isPackage = type == "Package" || type == "V2Notebook" || text.starts_with("(* ::Package::");
    return isPackage ? Notebook::FileKind::Package : Notebook::FileKind::Text;
}

std::string_view NameOfFileKind(Notebook::FileKind kind)
{
    return kind == Notebook::FileKind::Package ? "Package"
           : kind == Notebook::FileKind::Text  ? "Text"
                                               : "Notebook";
}

std::string_view ExtensionOfFileKind(Notebook::FileKind kind)
{
    switch (kind) {
    case Notebook::FileKind::Package:
        return ".q";
    case Notebook::FileKind::Text:
        return ".txt";
    default:
        return ".nb";
    }
}
