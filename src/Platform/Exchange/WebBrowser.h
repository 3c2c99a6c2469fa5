// Addresses go to the browser that the user has chosen.
#pragma once

#include <string>
#include <string_view>

// Of a page or a mailbox; files and programs of this machine are none.
bool IsWebAddress(std::string_view text);
// False for anything else, and without a browser.
bool OpenInBrowser(std::string const& address);
