// Photographs as pages of PDF that hold the bytes of their files: notebooks keep them so. They take little
// more room there than on the disk, and whatever reads PDF shows them.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>
#include <string>
#include <string_view>

// False for other pictures, and for kinds that PDF lacks or shows in other colours.
bool IsPhotograph(std::string_view file);
// So large, in points.
std::string PageOfPhotograph(std::string_view file, FloatPoint const& size);

// Of a page that was made here, whose beginning tells; nothing for any other document.
std::optional<FloatPoint> SizeOfPhotograph(std::string_view page);
// The same for one that stands in the string of a file.
std::optional<FloatPoint> SizeOfQuotedPhotograph(std::string_view string);
// Empty when the page came to harm.
std::string PhotographInPage(std::string_view page);
