// What keys do: the text resource KeyEventTranslations binds them to commands, here and there to others for a
// kind of cell or where the selection lies.
#pragma once

#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"

#include <string_view>
#include <vector>

// Where the selection lies.
enum class KeyContext : int
{
    NoSelection = 0,
    Graphics = 1,
    EditableBox = 2,
    GraphicsElements = 3, // in a graphic
    Plain = 4
};

// The commands of the key, in order; a key that types text inserts it. Empty for any other event.
std::vector<CommandRecord> TranslateKeyEvent(int cellType, KeyContext context, DesktopEvent const& event);
// A press of the key with the name that it has in the table ("Shift-Left", "Command-/", "a"), for scripts.
// Its code is 0 when there is no such key.
DesktopEvent KeyPress(std::string_view name);
