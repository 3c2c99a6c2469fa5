// The types of the numbers that the command table gives to commands, options, packets and keyword lists; 0 is
// none of them. Who names one includes CommandNumbers.h, StyleOptionNumbers.h (options that are stored in
// styles alone) or PacketNumbers.h, and only those are compiled again when one is added.
#pragma once

#include "Options/ValueTypes.h"

#include <cstdint>

// A command, an option or a value type: an index into the table.
enum class CommandOrOption : std::int32_t;
// An option that is stored in styles; the number says where (CellStyle.h).
enum class StyleOption : std::uint32_t;
enum class PacketCommand : std::uint16_t;
enum class KeywordList : std::uint16_t;

// The list whose keywords an enumeration of KeywordTypes.h holds, and the code of the first.
struct KeywordType
{
    KeywordList list{};
    int first = 0;
};
template <class Keyword>
inline constexpr KeywordType KeywordTypeOf = {};
