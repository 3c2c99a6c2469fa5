// The style that a token is drawn in: the one that its row gives it, with the automatic styles laid over it
// that its letters, its part in the code and what is known of its name call for.
#pragma once

class BasicBox;
struct FormatPass;
struct CellStyle;

// Also says whether the token draws a background of its own.
CellStyle* ResolveTokenStyle(BasicBox& token, CellStyle* style, FormatPass& info);
