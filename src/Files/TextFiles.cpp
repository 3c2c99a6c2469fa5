#include "Files/TextFiles.h"

#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellScope.h"
#include "Cells/Styled/TextContent.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Clipboard/ContentPieces.h"

#include <algorithm>
#include <filesystem>

namespace {

std::u16string decoded(std::string_view text, TextBytes encoding)
{
    if (encoding == TextBytes::UTF8)
        return FromUTF8(text);
    std::u16string characters;
    for (const char c : text)
        characters += char16_t(std::uint8_t(c));
    return characters;
}

std::u16string textOf(cellRecord& cell)
{
    const CellScope scope(cell);
    if (auto* const text = dynamic_cast<TextContent*>(scope.native()))
        return std::u16string(text->text().text());
    return PlainTextOfCell(cell, BoxTextMode::InputText);
}

}

Notebook::FileKind FileKindOf(std::string_view path, std::string_view text)
{
    std::string extension = std::filesystem::path(path).extension().string();
    std::ranges::transform(extension, extension.begin(), [](char c) { return char(std::tolower(c)); });
    if (extension == ".nbl")
        return Notebook::FileKind::ViewerNotebook;
    if (extension.starts_with(".nb") || extension.starts_with(".tr"))
        return Notebook::FileKind::Notebook;
    return extension.starts_with(".q") || text.starts_with("(* ::Package::") ? Notebook::FileKind::Package
                                                                             : Notebook::FileKind::Text;
}

TextBytes EncodingOfText(std::string_view text)
{
    return ToUTF8(FromUTF8(text)) == text ? TextBytes::UTF8 : TextBytes::Latin1;
}

std::string NotebookOfText(std::string_view text, TextBytes encoding, Notebook::FileKind kind)
{
    const ExprRef characters = MakeStringExprFromUnicode(decoded(text, encoding));
    PutFileOptions oneLine;
    oneLine.lineWidth = -1;
    const std::string quoted =
        WriteToText(oneLine, [&](sNoteStream* stream) { FullFormToNoteStream(characters.get(), stream); });
    if (kind == Notebook::FileKind::Package)
        return "Notebook[{Cell[" + quoted +
               ", \"Program\", ShowSpecialCharacters->False]}, StyleDefinitions->\"Package.nb\"]";
    return "Notebook[{Cell[" + quoted + ", \"Text\"]}, StyleDefinitions->\"Notepad.nb\"]";
}

std::string TextOfNotebook(Notebook& notebook, TextBytes& encoding)
{
    std::u16string text;
    for (cellRecord& cell : notebook.cells) {
        if (cell.node.previous)
            text += u'\n';
        text += textOf(cell);
    }
    if (std::ranges::any_of(text, [](char16_t c) { return c > 0xFF; }))
        encoding = TextBytes::UTF8;
    return encoding == TextBytes::UTF8 ? ToUTF8(text) : std::string(text.begin(), text.end());
}
