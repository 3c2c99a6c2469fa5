// How both ends of a link over TCP show that they hold the same key.
#pragma once

#include <array>
#include <string_view>

using LinkKey = std::array<unsigned char, 32>;
using LinkProof = std::array<unsigned char, 32>;

// HMAC-SHA256 of the texts, one after the other.
LinkProof MakeProof(LinkKey const& key, std::initializer_list<std::string_view> texts);
// Compares in constant time.
bool IsSameProof(LinkProof const& one, LinkProof const& other);
