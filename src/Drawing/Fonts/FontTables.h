// Start-up of the fonts: the character tables that say which font draws what, and everybody who asks.
#pragma once

// After the styles and the text resources. False, with a start-up message, when a table is missing.
bool InitFontTables();
