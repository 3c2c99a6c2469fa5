// Pages of the web, fetched into memory.
#pragma once

#include <optional>
#include <string>

struct WebRequest
{
    std::string url;
    std::string method = {}; // GET, or POST with a body
    std::string body = {};   // a form's fields
};
// Waits for it; what the user does comes later. Nothing when it fails, stalls or grows too large.
std::optional<std::string> FetchWebPage(WebRequest const& request);
