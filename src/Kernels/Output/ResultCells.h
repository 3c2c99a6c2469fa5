// Results, messages and whatever else a kernel shows becomes cells, or takes the place of what was evaluated.
#pragma once

#include "Kernels/Output/OutputKind.h"
#include "Kernels/Packets/PacketOrigin.h"

#include <string_view>

// Boxes, a Cell[…] or any other content. The answer is the first new cell; null for none.
Cell* ShowExpression(PacketOrigin const& origin, ExprRef expression, OutputKind kind);
// A text that is a cell of its own.
Cell* ShowText(PacketOrigin const& origin, std::u16string_view text, OutputKind kind);
// A copy of a cell that was made of a file, say a picture.
Cell* ShowCell(PacketOrigin const& origin, Cell const& cell);
// What has come of a picture as PostScript, in pieces.
void ShowHeldPicture(PacketOrigin const& origin);
// The answer that has come as text so far.
void ShowHeldResult(PacketOrigin const& origin);
void RemoveTemporaryCell(LiveRef<Cell> const& cell);
