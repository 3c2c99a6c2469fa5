// The dialog that shows every option at every scope, and sets them. It stays open and follows the selection
// and the notebook in front.
#pragma once

#include "Options/GlobalStyles.h"

#include <optional>
#include <string_view>

// Without a scope it opens at the one that it had last; with a text it shows what that finds.
bool OpenOptionInspector(std::optional<OptionScope> scope = {}, std::u16string_view search = {});

void InitOptionInspector();
