// Texts that PNG files carry beside the picture, each under a name.
#pragma once

#include <string>
#include <string_view>

// The file with one more; as it was when it is no such file.
std::string AddTextToPNG(std::string png, std::string_view name, std::string_view text);
// Empty when there is none.
std::string TextInPNG(std::string_view png, std::string_view name);
