// Pages of the web, fetched into memory.
#pragma once

#include <optional>
#include <stop_token>
#include <string>

struct WebRequest
{
    std::string url;
    std::string method = {}; // GET, or POST with a body
    std::string body = {};   // a form's fields
};
// On any thread; waits for it. Nothing when it fails, stalls, grows too large, or nobody wants it any more.
std::optional<std::string> FetchWebPage(WebRequest const& request, std::stop_token stopped = {});

// What a link in a page means: "../a.nb" in "https://host/b/c.nb" is "https://host/a.nb".
std::string ResolveURL(std::string const& page, std::string const& link);
// The path that "file:///…" names; empty for anything else.
std::string PathOfFileURL(std::string const& url);
