// Beside its picture a cell can have a sound: GraphicsData["PICT", "…", "MacintoshSound", "…"].
#pragma once

#include "Cells/Cell.h"
#include "Platform/Sound/Sound.h"

class CellList;

constexpr char const* SoundForm = "MacintoshSound";

// Null for data that hold none.
CountedRef<Sound> SoundInData(ExprObject const& data);
CountedRef<Sound> SoundFromText(char const* stored);
ExprRef TextOfSound(Sound const& sound);

// A picture cell without a picture, which plays it.
CellOwner MakeSoundCell(Sound const& sound, Notebook& notebook);
bool AreSoundCells(CellList const& cells);
// The same data with a sound, or as they are where the format has no place for any.
ExprRef DataWithSound(ExprRef data, CellType type, Sound const& sound);
// The picture with these sounds behind its own; null where its format has no place for any.
CellOwner PictureWithSounds(Cell& picture, CellList const& sounds);
