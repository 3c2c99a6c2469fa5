#pragma once

#include "Foundation/LiveRef.h"

#include <string>
#include <unordered_map>

class Notebook;

// Code in TraditionalForm may mean something else when a program is loaded, so that a kernel writes it in
// StandardForm, if there is one. Asks first; nothing when the user would rather not save it.
struct StandardForms
{
    bool isAgreed = true;
    std::unordered_map<int, std::u16string> codes; // by the numbers of cells
};
StandardForms CodeInStandardForm(LiveRef<Notebook> notebook);
