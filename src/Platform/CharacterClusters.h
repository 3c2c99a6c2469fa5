// Which characters people see as one: a letter with its accents, a flag, a family.
#pragma once

#include <cstddef>
#include <string_view>

// No caret stands there.
bool IsWithinCluster(std::u16string_view text, std::size_t position);
