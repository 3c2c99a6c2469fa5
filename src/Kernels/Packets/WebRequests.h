// What kernels want from the web: URLRequest["https://…", {"field" -> value…}, "Method" -> "PUT"].
#pragma once

#include "Platform/Exchange/WebPages.h"

#include <optional>

class ExprObject;

// Nothing for a damaged request. The URL of a sound one may be the name of a file.
std::optional<WebRequest> ReadWebRequest(ExprObject const& expression);
