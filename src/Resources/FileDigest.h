// The CRC-32 by which a change to a file is noticed.
#pragma once

#include <cstdint>
#include <string_view>

struct TextStream;

// Goes on from that of the bytes before.
std::uint32_t DigestOfBytes(std::string_view bytes, std::uint32_t before = 0);
