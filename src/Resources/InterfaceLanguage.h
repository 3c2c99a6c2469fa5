#pragma once

#include <string>

// The language of the texts that people see; "English" until the user's choice is known.
std::string InterfaceLanguage();
void SetInterfaceLanguage(std::string language);
