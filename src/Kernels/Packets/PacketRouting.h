// Packets that the program does not know may be served by another kernel, whose settings say so.
#pragma once

class ExprObject;

// False when nobody does.
bool ForwardPacketByName(ExprObject const& packet);
