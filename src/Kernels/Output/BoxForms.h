// The forms in which cells can be typeset. Kernels name new ones as they come up.
#pragma once

#include <span>
#include <string>
#include <string_view>

class ExprObject;

bool IsBoxForm(std::string_view name);
void AddBoxForms(std::span<const std::string> names);
// That of BoxData["…", Form].
void RememberBoxForm(ExprObject const* result);
