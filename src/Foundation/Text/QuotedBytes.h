// Bytes as they stand between the quotes of a string in a file: as themselves where they are letters, else as
// \.hh, in lines that editors can show.
#pragma once

#include <optional>
#include <string>
#include <string_view>

std::string QuoteBytes(std::string_view bytes);
// Nothing for a text that says characters in other ways.
std::optional<std::string> UnquoteBytes(std::string_view text);
// Where the string ends whose text begins there.
std::size_t FindEndOfString(std::string_view file, std::size_t start);
