// How the desktop looks. Its theme tells at start-up, and whenever it changes.
#pragma once

#include "Foundation/Geometry.h"

#include <span>
#include <string_view>

struct CellStyle;

void SetSystemHighlightColor(RGBColor const& color);
void SetSystemIsDark(bool isDark);

// White for names that mean nothing here.
RGBColor GetSystemColor(std::string_view name);

struct ScreenDescription
{
    Rect usableArea; // without panels and docks
    Rect fullArea;
    int bitDepth = 32;
    double resolution = 96;
};

// The style with the options that tell of the screens; the first is the main one.
CellStyle* UpdateScreenInformation(CellStyle* style, std::span<ScreenDescription const> screens);
