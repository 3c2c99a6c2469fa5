// Which files the user trusts, by the places that the options NotebookSecurityOptions name.
#pragma once

#include <string>

// The nearest named place around the file counts. From other files the user has to allow what runs by itself.
bool IsInTrustedPlace(std::string const& path);
