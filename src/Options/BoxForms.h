// The forms in which cells can be typeset: those of the option BoxFormFormatTypes, to which kernels add new
// ones.
#pragma once

#include <string_view>

class ExprObject;

bool IsBoxForm(std::string_view name);
// An entry of the option: the name, or a list of what stands for it and the name.
std::string_view BoxFormName(ExprObject const& entry);
