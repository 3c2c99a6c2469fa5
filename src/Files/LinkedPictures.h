// The files of pictures that an SVG drawing names instead of holding them.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

struct LinkedPictures
{
    std::map<std::string, std::string> files; // what they hold, by their places below the drawing's
    bool isWhole = true;                      // otherwise some cannot be had
};
// Of the drawing's own folder and those in it, and of no other place. On any thread.
LinkedPictures ReadLinkedPictures(std::string_view drawing, std::filesystem::path const& folder);
