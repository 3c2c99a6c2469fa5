// The cursors as the toolkit has them. For the sources of this folder only.
#pragma once

#include "Platform/Cursors.h"

#include <QCursor>

// For a screen of this density.
QCursor CursorImage(MouseCursor cursor, double density);
