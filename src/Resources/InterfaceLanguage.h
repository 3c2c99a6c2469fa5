#pragma once

#include <string>

// The language of the texts that people see: the option Language, and "English" before there are options.
std::string InterfaceLanguage();
