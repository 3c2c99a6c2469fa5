#pragma once

#include <string>

// The language of the texts that people see, "English" until the options stand.
std::string InterfaceLanguage();
