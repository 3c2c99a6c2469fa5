#include "Files/FileKinds.h"

#include "Drawing/Pictures/PictureFormats.h"
#include "Files/NotebookScanner.h"

// What the program writes is one, whatever its file is called.
static bool isWholeNotebook(std::string_view text)
{
    const std::size_t start = FindNotebook(text);
    return start != text.npos && text.substr(start).starts_with("Notebook[");
}

bool CanOpenFormat(FileFormat format)
{
    PictureFormat const* const picture = FindPictureFormat(format);
    switch (RowOfFormat(format).family) {
    case FileFamily::Pictures:
    case FileFamily::Films:
        return (picture && picture->open) || format == FileFormat::SVG; // which becomes a PDF
    case FileFamily::Sounds:
        return format == FileFormat::Wave;
    default:
        return true;
    }
}

Notebook::FileKind FileKindOf(std::string_view path, std::string_view text)
{
    switch (FileFormatFromName(path)) {
    case FileFormat::ViewerNotebook:
        return Notebook::FileKind::ViewerNotebook;
    case FileFormat::Notebook:
        return Notebook::FileKind::Notebook;
    case FileFormat::Package:
        return Notebook::FileKind::Package;
    case FileFormat::Resources:
        if (IsNotebookText(text))
            return Notebook::FileKind::Notebook;
        break;
    default:
        break;
    }
    // Names tell little: other programs have files that end in ".trace", and people write "Dr. Smith notes".
    if (isWholeNotebook(text))
        return Notebook::FileKind::Notebook;
    return text.starts_with("(* ::Package::") ? Notebook::FileKind::Package : Notebook::FileKind::Text;
}

FileFormat FormatOfFileKind(Notebook::FileKind kind)
{
    return kind == Notebook::FileKind::Package ? FileFormat::Package
           : kind == Notebook::FileKind::Text  ? FileFormat::Text
                                               : FileFormat::Notebook;
}
