#include "Cells/Pictures/PictureSounds.h"

#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Streams/SixBitText.h"
#include "Notebook/CellList.h"

#include <algorithm>

namespace {

constexpr CellType KeepSounds[] = {CellType::Bitmap, CellType::PICT, CellType::Metafile, CellType::Movie};

PictureContent* pictureIn(Cell& cell)
{
    return dynamic_cast<PictureContent*>(CellScope(cell).native());
}

bool keepsSounds(CellType type)
{
    return std::ranges::find(KeepSounds, type) != std::end(KeepSounds);
}

}

CountedRef<Sound> SoundInData(ExprObject const& data)
{
    const bool hasSound = data.length() >= 4 && data.part(3)->isString() && data.part(4)->isString() &&
                          data.text(3) == std::string_view(SoundForm);
    return hasSound ? SoundFromText(data.text(4)) : CountedRef<Sound>();
}

CountedRef<Sound> SoundFromText(char const* stored)
{
    const ByteArray encoded{std::string_view(stored)};
    return SoundFromStored(std::string(DecodeSixBitText(&encoded)->text()));
}

ExprRef TextOfSound(Sound const& sound)
{
    const std::string stored = StoredSound(sound);
    const ByteArray data(stored);
    return MakeStringExpr(EncodeAsSixBitText(&data)->text());
}

ExprRef DataWithSound(ExprRef data, CellType type, Sound const& sound)
{
    if (!data || !keepsSounds(type) || data->length() < 2)
        return data;
    return MakeFunctionExpr(data->head(), data->part(1), data->part(2), MakeStringExpr(SoundForm),
                            TextOfSound(sound));
}

CellOwner MakeSoundCell(Sound const& sound, Notebook& notebook)
{
    CellOwner cell = NewPictureCell(CellType::PICT, notebook);
    cell->content = std::make_unique<PictureContent>(
        *cell, DataWithSound(PictureDataExpression("PICT", ""), CellType::PICT, sound));
    return cell;
}

bool AreSoundCells(CellList const& cells)
{
    return !cells.isEmpty() && std::ranges::all_of(cells, [](Cell& cell) {
        PictureContent const* const picture = cell.type == CellType::PICT ? pictureIn(cell) : nullptr;
        return picture && SoundInData(picture->data()) && !*picture->data().text(2);
    });
}

CellOwner PictureWithSounds(Cell& picture, CellList const& sounds)
{
    PictureContent const* const content = pictureIn(picture);
    if (!content || !keepsSounds(picture.type) || content->data().length() < 2)
        return nullptr;
    std::vector<CountedRef<Sound>> all;
    if (CountedRef<Sound> own = SoundInData(content->data()))
        all.push_back(std::move(own));
    for (Cell& cell : sounds)
        all.push_back(SoundInData(pictureIn(cell)->data()));
    CellOwner changed = DuplicateCell(picture, picture.notebook());
    changed->content = std::make_unique<PictureContent>(
        *changed, DataWithSound(&content->data(), picture.type, *JoinSounds(all)));
    return changed;
}
