// Where this checkout and what was built of it lie.
#pragma once

#include <string>

namespace test {

// sourcePath("resources/characters.tsv")
std::string sourcePath(std::string const& name);
// programPath("SystemFiles/FrontEnd") lies beside the program.
std::string programPath(std::string const& name = {});
// As a word of a shell's command, whatever it holds.
std::string forShell(std::string const& path);

}
