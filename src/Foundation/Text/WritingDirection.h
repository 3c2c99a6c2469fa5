#pragma once

#include <string>

// Embeddings, overrides and isolates.
constexpr bool TurnsWriting(char16_t character)
{
    return (character >= 0x202A && character <= 0x202E) || (character >= 0x2066 && character <= 0x2069);
}

// Names of others cannot turn their own letters round, nor the words behind them.
inline std::u16string InWrittenOrder(std::u16string text)
{
    std::erase_if(text, TurnsWriting);
    return text;
}
