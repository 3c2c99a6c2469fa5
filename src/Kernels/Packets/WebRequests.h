// What kernels want from the web: URLRequest["https://…", {"field" -> value…}, "Method" -> "PUT"].
#pragma once

#include "Platform/Exchange/WebPages.h"

#include <string_view>

class ExprObject;

bool IsURL(std::string_view name);
// Nothing for a damaged request. The URL of a sound one may be the name of a file.
std::optional<WebRequest> ReadWebRequest(ExprObject const& expression);
// Where the page stands among the user's files, as the URL has it; empty for one that would lead elsewhere.
std::string LocalPathOfURL(std::string_view url);
