// Files that a download or a full disk has cut off, and that open all the same with what is left of them.
#pragma once

#include <string_view>

// By the content. False for formats that do not tell where they end.
bool EndsTooEarly(std::string_view bytes);
