// The forms in which cells can be typeset, as kernels name them.
#pragma once

#include <span>
#include <string>

class ExprObject;

void AddBoxForms(std::span<const std::string> names);
// That of BoxData["…", Form].
void RememberBoxForm(ExprObject const* result);
