// What other programs are offered of copied and dragged cells, as the user's options for such cells have it.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"
#include "Platform/Exchange/ExchangedData.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The best comes first: readers take the first that they understand.
std::vector<ExchangeFormat> ExchangeFormatsOf(Clipboard const& clipboard);
// Nothing for a flavour that it can't be given in.
std::optional<std::string> RenderInExchangeFormat(Clipboard const& clipboard, ExchangeFormat flavor);
// No other program knows the program's own characters: script letters and the like become what they look
// like.
std::string WithoutPrivateCharacters(std::string_view text);
