// Text pasted from mail, where quoted lines begin with "> ".
#pragma once

#include <string>
#include <string_view>

// What most lines behind the first begin with; empty when the text is not quoted.
std::string FindQuotePrefix(std::string_view text);

// Removes the prefix from the lines that begin with it, joins lines that the mail program broke, and goes on
// as long as the text is quoted.
std::string UnquoteText(std::string_view text, std::string_view prefix);
