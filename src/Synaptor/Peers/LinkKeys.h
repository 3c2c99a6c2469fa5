// The keys by which both ends of a link over TCP know each other.
#pragma once

#include "Synaptor/Peers/Proof.h"

#include <optional>
#include <span>
#include <string>

std::string HexText(std::span<const unsigned char> bytes);

// For one link alone.
std::optional<LinkKey> MakeLinkKey();
// The one of this user and machine, kept in his directory for links and made on first need.
std::optional<LinkKey> ReadLinkKey();
// Given by whoever has started this program on another machine: the first line of its standard input. What
// follows is left.
std::optional<LinkKey> ReadLinkKeyFromInput();
