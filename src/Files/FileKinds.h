// What the program makes of a file, by its name.
#pragma once

#include "Notebook/Notebook.h"
#include "Resources/FileFormats.h"

#include <string_view>

// False for those of other programs that nothing here can show yet: films, sounds, pages.
bool CanOpenFormat(FileFormat format);
// Of the formats that are documents; by the name and the first line.
Notebook::FileKind FileKindOf(std::string_view path, std::string_view text);
// In which a notebook of the kind is saved.
FileFormat FormatOfFileKind(Notebook::FileKind kind);
