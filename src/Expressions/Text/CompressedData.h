// Binary data and expressions as compressed text: "1:", then Base64 in short lines, of one zlib stream. An
// expression begins with a mark of its byte order, and its tokens are those of a link.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>

class ByteArray;

// The zlib stream alone.
std::unique_ptr<ByteArray> CompressBytes(void const* bytes, int length);

// Such texts in memory, for any thread. The first gives the bytes as they are asked for, fewer than there is
// room for only at the end; the text must outlive it. The second calls `write` with where the bytes go.
using CompressedBytes = std::function<std::size_t(std::span<std::uint8_t> room)>;
CompressedBytes ReadCompressedText(std::string_view text);
using BytesToCompress = std::function<void(std::span<std::uint8_t const> bytes)>;
std::string WriteCompressedText(std::function<void(BytesToCompress const&)> const& write,
                                std::string_view lineEnd, int lineLength = 60);
