// Notebooks that stand beside the user's work. A menu offers those in the folders of PalettePath, and what is
// open at the end opens again at the next start.
#pragma once

#include <string>

class Notebook;

// Whether it opens at the next start.
void KeepPaletteOpen(std::string const& path, bool isOpen);
// Before it closes: it opens there next time. Other notebooks keep their place in their file.
void KeepPalettePlace(Notebook const& palette);
// The palettes and notebooks that open at every start.
void OpenAutoOpenFiles();

void InitPalettes();
