// What travels between processes: frames of 8 bytes (kind, three zeros, length) and their contents.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>

enum class FrameKind : char
{
    Hello = 1,
    Proof = 2,
    Data = 3,
    Message = 4,
    Abandon = 5,
    Close = 6
};

inline constexpr std::size_t FrameHeadSize = 8;
inline constexpr std::size_t MostFrameData = 262'144;
inline constexpr std::size_t MessageSize = 8;

using FrameHead = std::array<char, FrameHeadSize>;

inline FrameHead MakeFrameHead(FrameKind kind, std::size_t length)
{
    FrameHead head{char(kind)};
    const std::uint32_t size = std::uint32_t(length);
    std::memcpy(head.data() + 4, &size, sizeof size);
    return head;
}

inline std::uint32_t FrameLength(const char* head)
{
    std::uint32_t length;
    std::memcpy(&length, head + 4, sizeof length);
    return length;
}

inline bool HasFrameKind(const char* head, FrameKind kind)
{
    return head[0] == char(kind) && !head[1] && !head[2] && !head[3];
}
