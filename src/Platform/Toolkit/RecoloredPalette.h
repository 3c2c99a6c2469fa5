// Styles keep a picture and a name for each palette that they draw with, the names for ever. So a palette
// that is made for one drawing has to be the same one the next time.
#pragma once

#include <QPalette>

// The palette with another colour for all that has this role.
QPalette RecoloredPalette(QPalette const& palette, QPalette::ColorRole role, QColor const& color);
