// What the comments at the head of a PostScript text say about it.
#pragma once

#include "Foundation/Geometry.h"

#include <optional>
#include <string>
#include <string_view>

struct EPSHeader
{
    bool isEPS = false;
    std::string title, creator;
    // Points, with the lower left corner below; none without width and height.
    std::optional<FloatRect> boundingBox;
    std::optional<FloatPoint> imageSize;
    // Height over width: as it says itself, or that of the box.
    std::optional<double> aspectRatio;
};
EPSHeader ReadEPSHeader(std::string_view text);

// Whether this program wrote it.
bool IsOwnPostScript(std::string_view text);

void StripType1Fonts(std::string& text);
// Cuts a document down to the program in it.
void TrimPostScript(std::string& text);
// The lines of comments between %%WORD and %%EndWORD, of all such blocks; empty without any.
std::string EmbeddedPostScriptComment(std::string_view text, std::string_view word);

// The PostScript of a file, and the preview that stands beside it in some.
struct EPSFile
{
    std::string postScript; // with plain line ends
    std::string_view tiffPreview;
};
// Nothing when it is damaged.
std::optional<EPSFile> ReadEPSFile(std::string_view bytes);
std::string WriteEPSFile(std::string_view postScript, std::string_view tiffPreview);
