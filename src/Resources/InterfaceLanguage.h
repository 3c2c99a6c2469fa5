#pragma once

#include <string>

struct CellStyle;

// The language of the texts that people see: the option Language, and "English" before there are options.
std::string InterfaceLanguage();

struct TextLanguage
{
    std::string name;
    bool isNamed = false; // by the text's own style; otherwise it is the language of the front end
};
// What DefaultNaturalLanguage says.
TextLanguage GetTextLanguage(CellStyle const* style);
