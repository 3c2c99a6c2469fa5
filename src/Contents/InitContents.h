// Makes the program know all that formulas, texts and graphics are made of.
#pragma once

#include <string>

// Every type of box with its class, and what graphics need. After styles, texts and fonts.
void InitContents();

// That and all before it, and the default sheet, for a program that sets formulas and opens no notebooks. The
// toolkit's application stands already; `resources` is the folder of the built program's text resources.
// False after a message.
[[nodiscard]] bool LoadForFormulas(std::string const& resources);
