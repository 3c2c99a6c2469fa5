// What a file holds, by its name.
#pragma once

#include "Notebook/Notebook.h"

#include <string_view>

// "Notebook", "Package", "Text", "RichText", "PDF" and so on. Names that tell nothing are texts.
std::string_view FileTypeFromName(std::string_view path);
// False for those of other programs, which nothing here can show: films, sounds, pages.
bool IsReadableFile(std::string_view path);
// Of the types that are documents; by the name and the first line.
Notebook::FileKind FileKindOf(std::string_view path, std::string_view text);
// "Notebook", "Package" or "Text"
std::string_view NameOfFileKind(Notebook::FileKind kind);
// ".nb", ".q" or ".txt"
std::string_view ExtensionOfFileKind(Notebook::FileKind kind);
