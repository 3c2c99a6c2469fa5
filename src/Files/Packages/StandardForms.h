#pragma once

#include "Cells/TextUse.h"
#include "Foundation/LiveRef.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

class Notebook;
struct Cell;

// What a kernel makes of the cell, which stays as it is. Nothing without one.
std::optional<std::u16string> TextInForm(Cell const& cell, std::string_view form, TextUse use);

// Code in TraditionalForm may mean something else when a program is loaded, so that a kernel writes it in
// StandardForm, if there is one. Asks first; nothing when the user would rather not save it.
struct StandardForms
{
    bool isAgreed = true;
    std::unordered_map<int, std::u16string> codes; // by the numbers of cells
};
StandardForms CodeInStandardForm(LiveRef<Notebook> notebook);
