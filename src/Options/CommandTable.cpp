#include "Options/CommandTable.h"

#include "Foundation/Assertions.h"
#include "Options/CommandRows.h"

#include <utility>

namespace {

// Every option in the styles' table is named by the command table at its own place.
constexpr bool areStyleOptionsDistinct()
{
    bool seen[NMenuCommandCount] = {};
    for (int option = 1; option < CellStyleCommandCount; ++option) {
        const int command = int(StyleOptions[option].command);
        if (command != 0 && std::exchange(seen[command], true))
            return false;
    }
    return true;
}
static_assert(areStyleOptionsDistinct());

CommandRow const& rowOf(NMenuCommand command)
{
    if (!FEAssert(int(command) >= 0 && int(command) < NMenuCommandCount))
        return CommandDataTable[0];
    return CommandDataTable[int(command)];
}

}

NMenuCommand CommandParentOption(NMenuCommand command)
{
    return rowOf(command).parent;
}

NoteCommandDataRHSType CommandRHSType(NMenuCommand command)
{
    return rowOf(command).type;
}

OptionClass CommandValueClass(NMenuCommand command)
{
    return OptionClassOfType[int(rowOf(command).type)];
}

std::uint32_t CommandFlags(NMenuCommand command)
{
    return rowOf(command).flags;
}

CellStyleCommand CommandCellStyleCommand(NMenuCommand command)
{
    return rowOf(command).styleOption;
}

OptionOwner CommandOwner(NMenuCommand command)
{
    return rowOf(command).owner;
}

int CommandCategory(NMenuCommand command)
{
    return rowOf(command).category;
}

bool IsCommandNameQuoted(NMenuCommand command)
{
    return rowOf(command).isNameQuoted;
}

char const* CommandDefault(NMenuCommand command)
{
    return rowOf(command).defaultValue;
}

KeywordList CommandKeywordList(NMenuCommand command)
{
    return rowOf(command).keywords;
}

int FirstKeywordCode(NMenuCommand command)
{
    return rowOf(command).firstCode;
}
