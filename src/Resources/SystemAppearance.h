// How the desktop looks. Its theme tells at start-up, and whenever it changes.
#pragma once

#include "Foundation/Geometry.h"

#include <span>
#include <string_view>

struct sCellStyle;

void SetSystemHighlightColor(RGBColor const& color);
void SetSystemIsDark(bool isDark);

// White for names that mean nothing here.
RGBColor FEGetSystemColor(std::string_view name);

struct ScreenDescription
{
    NRect usableArea; // without panels and docks
    NRect fullArea;
    int bitDepth = 32;
    double resolution = 96;
};

// The style with the options that tell of the screens; the first is the main one.
sCellStyle* UpdateScreenInformation(sCellStyle* style, std::span<ScreenDescription const> screens);
