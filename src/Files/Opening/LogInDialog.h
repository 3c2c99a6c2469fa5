// The name and password that a site of the web asks for.
#pragma once

#include "Platform/Exchange/WebPages.h"

#include <optional>

// Nothing when the user would rather not say, or nobody can answer.
std::optional<WebLogIn> AskForLogIn(WebAnswer const& asking);
