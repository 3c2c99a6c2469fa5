// The rows of the command table as they are built in. Only the table itself reads them.
#pragma once

#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/PacketNumbers.h"

struct CommandRow
{
    char const* name = nullptr;
    char const* defaultValue = nullptr;
    CommandOrOption parent = CommandOrOption::None;
    StyleOption styleOption = StyleOption::None;
    OptionValueType type = OptionValueType::Nothing;
    OptionOwner owner = OptionOwner::Nobody;
    bool isNameQuoted = false;
    std::int16_t category = 0;
    std::uint32_t flags = 0;
    KeywordList keywords = KeywordList::None;
};

// Where the keywords of a list stand in KeywordTexts.
struct KeywordRange
{
    std::int16_t first, count;
    std::int32_t firstCode;
};

extern const CommandRow CommandDataTable[CommandOrOptionCount];
extern const KeywordRange KeywordRanges[KeywordListCount];
extern char const* const KeywordTexts[KeywordTextCount];
extern char const* const PacketTexts[PacketCommandCount];
extern char const* const UnservedAnswers[PacketCommandCount];
