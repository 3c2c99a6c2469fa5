// Addresses go to the browser that the user has chosen.
#pragma once

#include <string>
#include <string_view>

// Of a page or a mailbox; files and programs of this machine are none.
bool IsWebAddress(std::string_view text);
// The address of a letter, with nothing but its words: some mail programs send whatever files it names.
std::string LetterWithoutFiles(std::string const& address);
// False for anything else, and without a browser.
bool OpenInBrowser(std::string const& address);
