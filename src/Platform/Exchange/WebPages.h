// Pages of the web, fetched into memory.
#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Who the user is for one site, "https://host". No other site gets to see it.
struct WebLogIn
{
    std::string site, name, password;
};

struct WebRequest
{
    std::string url;
    std::string method = {}; // GET, or POST with a body
    std::string body = {};   // a form's fields
    std::vector<WebLogIn> logIns = {};
};

struct WebAnswer
{
    std::optional<std::string> page = {}; // nothing when it fails, stalls or grows too large
    std::string error = {};               // why, for people; empty where nobody wanted it any more
    std::string url = {};                 // where it stands, which is elsewhere when it has moved
    // A site that wants to know who asks, and was told nothing that it accepts.
    std::string askingSite = {};
    std::string room = {}; // what it says of itself
};
// On any thread; waits for it, until nobody wants it any more.
WebAnswer FetchWebPage(WebRequest const& request, std::stop_token stopped = {});

// What a link in a page means: "../a.nb" in "https://host/b/c.nb" is "https://host/a.nb".
std::string ResolveURL(std::string const& page, std::string const& link);
// The path that "file:///…" names; empty for anything else.
std::string PathOfFileURL(std::string const& url);
