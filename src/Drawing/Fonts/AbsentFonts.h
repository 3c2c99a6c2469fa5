// What texts have asked for since the program began, and no font here has.
#pragma once

#include <string>
#include <vector>

// A frame stands for each of them. In UTF-8.
std::string CharactersWithoutFont();
// For which a usual family stands in that nobody has chosen. Each is told of once in the Messages window.
std::vector<std::string> AbsentFontFamilies();
std::string SentenceOnStandIn(std::string const& family);
