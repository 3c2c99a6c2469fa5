// Each packet is served by one room, or its row in resources/commands/packets.tsv says what is answered in
// its place.
#pragma once

#include "Options/CommandTypes.h"

bool HasPacketHandler(PacketCommand packet);
// As text; empty where nobody waits for an answer. Null for a packet that is served.
char const* AnswerToUnserved(PacketCommand packet);
