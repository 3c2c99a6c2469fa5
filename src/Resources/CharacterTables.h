// Loads what is known about characters, from the caches of the last run or from the text resources.
#pragma once

class FontMappingReceiver;

// False, with a start-up message, when a table is missing. Without a receiver the fonts' half is left out.
bool LoadCharacterTables(FontMappingReceiver* fonts);
void DisposeCharacterTables();
