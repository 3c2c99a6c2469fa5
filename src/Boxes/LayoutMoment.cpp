#include "Boxes/LayoutMoment.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/FormatPass.h"

#include <algorithm>

namespace {

// Rows of a cell's content go on where they were left; other boxes are laid out whole.
bool canWait(Box const& row)
{
    Box const* box = &row;
    while (box->parent && (box->is(BoxTypeNumber::RowBox) || box->is(BoxTypeNumber::LineWrapBox)))
        box = box->parent;
    return !box->parent && box->is(BoxTypeNumber::BoxDataBox) && static_cast<BoxDataBox const*>(box)->cell;
}

}

// The way past what is known takes its time too. A moment is at least as long, or large cells would never get
// there.
bool LayoutMoment::endsBefore(Box const& row, int character, FormatPass const& info)
{
    constexpr int charactersBetweenLooks = 100;
    if (isOver)
        return true;
    // Code in scopes and behind drawings depends on what was laid out just before.
    if (character < reached + charactersBetweenLooks || info.handed.code.concernsStyles() ||
        info.handed.code.checksGraphics || !canWait(row))
        return false;
    reached = character;
    const Clock::time_point now = Clock::now();
    if (end == Clock::time_point())
        end = now + std::max(length, now - begin);
    isOver = now >= end;
    return isOver;
}
