// Files of the web. Each has a copy in a folder of the user's own, at the place that its address names, so
// that what stands beside a page there stands beside it here.
#pragma once

#include "Platform/Exchange/WebPages.h"

#include <optional>
#include <string>
#include <string_view>

class Notebook;

bool IsURL(std::string_view name);
// Of a document that opens here. All other pages are for the browser.
bool IsNotebookURL(std::string_view name);
// Where the copy stands; empty for an address that would lead out of the folder.
std::string URLToCachePath(std::string_view url);
bool IsInWebCache(std::string const& path);
// "https://" and so on, for a copy that was fetched while the program runs.
std::string WebSourceOf(std::string const& path);

// Without the user's name and password.
std::string URLForOthers(std::string_view url);

// Nothing when it fails, stalls, grows too large, or the user gives up. Asks who the user is where a site
// wants to know; the answer is kept for that site until the program ends, and written nowhere.
std::optional<std::string> FetchURLToData(WebRequest const& request);
// Makes it the copy of what stands there. Its path; empty when there is none.
std::string KeepWebPage(std::string const& url, std::string const& page);
// Both. A page that can't be had is reported, unless the user gave up.
std::string FetchURLToCache(WebRequest const& request);

// What a link in the notebook means by a name: an address, also where the notebook itself came from the web;
// empty for a file of this machine.
std::string URLOfLink(Notebook const* notebook, std::string const& name);
