#include "Editing/Selecting/ReplaceRanges.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/TextBox.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/Parse.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <ranges>

namespace {

using Boxes = std::vector<BoxSlot>;
using Ranges = std::span<ReplacedRange const>;

int charactersIn(std::span<BoxSlot const> boxes)
{
    int count = 0;
    for (BoxSlot const& box : boxes)
        count += box->characterCount;
    return count;
}

// Tokens and structures side by side. What the parser has put in goes, and the ranges are counted without it.
Boxes lineOf(BoxSlot formula, std::vector<ReplacedRange>& ranges)
{
    Boxes boxes;
    AppendOpened(std::move(formula), boxes, IsParsedRow);
    for (BoxSlot const& box : boxes)
        box->parent = nullptr; // its row is gone
    std::vector<int> inserted; // the places of such characters
    int place = 0;
    for (BoxSlot const& box : boxes)
        for (const int end = place + box->characterCount; place < end; ++place)
            if (BoxIsInsertedToken(box.get()))
                inserted.push_back(place);
    std::erase_if(boxes, [](BoxSlot const& box) { return BoxIsInsertedToken(box.get()); });
    const auto moved = [&inserted](int character) {
        return character - int(std::ranges::lower_bound(inserted, character) - inserted.begin());
    };
    for (ReplacedRange& range : ranges)
        range = {{moved(range.start), moved(range.end()) - moved(range.start)}, range.replacement};
    return boxes;
}

Boxes boxesOn(SplitLine& line)
{
    while (line.rightCount() > 0)
        line.moveToLeft();
    const std::span<BoxSlot> all = line.leftBoxes();
    for (BoxSlot const& box : all)
        box->parent = nullptr; // its row is gone
    return {std::move_iterator(all.begin()), std::move_iterator(all.end())};
}

// A place between two boxes.
struct Division
{
    std::size_t boxes = 0, ranges = 0; // before it
    int place = 0;
};

// As many of the ranges as can be lie on either side. None before it says that there is no such place.
Division middleOf(std::span<BoxSlot const> boxes, int start, Ranges ranges)
{
    const auto unevenness = [&ranges](std::size_t before) {
        return std::max(before, ranges.size() - before) - std::min(before, ranges.size() - before);
    };
    Division best;
    std::size_t before = 0;
    int place = start;
    for (std::size_t i = 0; i < boxes.size(); ++i) {
        while (before < ranges.size() && ranges[before].start < place)
            ++before;
        const bool isBetween = before > 0 && before < ranges.size() && ranges[before - 1].end() <= place;
        if (isBetween && (best.ranges == 0 || unevenness(before) < unevenness(best.ranges)))
            best = {i, before, place};
        place += boxes[i]->characterCount;
    }
    return best;
}

// Its parts are formulas of their own, and no edit in one of them concerns anything but that part.
bool holdsFormulas(Box const& box)
{
    if (box.is(BoxFlag::PassThrough))
        return box.child(0) &&
               !(box.resolvedStyle && GetCellStyleBool(box.resolvedStyle, StyleOption::StyleBoxAutoDelete));
    return box.is(BoxFlag::StructureUnit) && box.is(BoxFlag::TypesetStructure) && !box.is(BoxFlag::Leaf) &&
           !box.is(BoxFlag::Wrapper);
}

class Replacing
{
public:
    explicit Replacing(CellStyle* style) : style(style) {}

    void inFormula(BoxSlot& slot, std::vector<ReplacedRange> ranges) const
    {
        Box* const parent = slot->parent;
        UnwrapLines(slot);
        Boxes boxes = lineOf(std::move(slot), ranges);
        boxes = inLine(boxes, 0, ranges);
        SplitLine line;
        line.pushRight(boxes);
        OpenAllRows(line);
        ParseSettings settings(style);
        settings.linearSyntax = LinearSyntax::Inert;
        slot = Parse(line, settings);
        slot->parent = parent;
    }

private:
    Boxes inLine(std::span<BoxSlot> boxes, int start, Ranges ranges) const
    {
        const Division middle = middleOf(boxes, start, ranges);
        if (middle.ranges == 0)
            return inShortLine({std::move_iterator(boxes.begin()), std::move_iterator(boxes.end())}, start,
                               ranges);
        Boxes before = inLine(boxes.first(middle.boxes), start, ranges.first(middle.ranges));
        Boxes behind = inLine(boxes.subspan(middle.boxes), middle.place, ranges.subspan(middle.ranges));
        SplicedRegion seam = {.start = charactersIn(before)};
        SplitLine line;
        line.pushLeft(before);
        line.pushRight(behind);
        FillGap(line, nullptr, style, false, seam);
        return boxesOn(line);
    }

    // One range, or some in the same box. From the last one on, so that those before keep their places.
    Boxes inShortLine(Boxes boxes, int start, Ranges ranges) const
    {
        if (ranges.size() > 1 && inPartsOfOne(boxes, start, ranges))
            return boxes;
        for (ReplacedRange const& range : ranges | std::views::reverse)
            boxes =
                withReplaced(std::move(boxes), range.start - start, range.end() - start, range.replacement);
        return boxes;
    }

    bool inPartsOfOne(std::span<BoxSlot> boxes, int start, Ranges ranges) const
    {
        for (BoxSlot& box : boxes) {
            if (ranges.back().end() <= start + box->characterCount)
                return ranges.front().start >= start &&
                       (box->is(BoxTypeNumber::TextBox) ? inString(box, start, ranges)
                                                        : inParts(*box, start, ranges));
            start += box->characterCount;
        }
        return false;
    }

    bool inString(BoxSlot& box, int start, Ranges ranges) const
    {
        std::vector<CharacterRange> inside;
        for (ReplacedRange const& range : ranges)
            inside.push_back({range.start - start, range.length});
        return static_cast<TextBox&>(*box).replaceAll(box, inside, ranges.front().replacement);
    }

    // False when one of them lies in no part alone.
    bool inParts(Box& box, int start, Ranges ranges) const
    {
        if (!holdsFormulas(box))
            return false;
        std::vector<std::vector<ReplacedRange>> inside(box.children().size());
        std::size_t next = 0;
        start += box.type().charactersBefore;
        for (std::size_t i = 0; i < inside.size(); ++i) {
            const int end = start + box.child(int(i))->characterCount;
            for (; next < ranges.size() && start <= ranges[next].start && ranges[next].end() <= end; ++next)
                inside[i].push_back(
                    {{ranges[next].start - start, ranges[next].length}, ranges[next].replacement});
            start = end + box.type().charactersBetween;
        }
        // The base of scripts belongs to the line.
        if (next < ranges.size() || (box.is(BoxFlag::SubSuperscript) && !inside.front().empty()))
            return false;
        for (std::size_t i = 0; i < inside.size(); ++i)
            if (!inside[i].empty())
                inPart(box.children()[i], std::move(inside[i]));
        box.recomputeMarks();
        return true;
    }

    void inPart(BoxSlot& part, std::vector<ReplacedRange> ranges) const
    {
        Replacing(part->inheritedStyle ? part->inheritedStyle : style).inFormula(part, std::move(ranges));
        if (BoxIsInsertedToken(part.get()))
            part = MakePlaceholderToken();
    }

    Boxes withReplaced(Boxes boxes, int left, int right, Box const* replacement) const
    {
        BoxSlot content = replacement ? replacement->clone() : nullptr;
        int start = 0;
        for (BoxSlot& box : boxes) {
            const int end = start + box->characterCount;
            CharacterRange selected;
            if (start <= left && right <= end &&
                box->replace(box, left - start, right - start, content, selected, nullptr))
                return boxes;
            start = end;
        }
        BoxSlot row = MakeUnparsedRow(boxes);
        Box& whole = *row;
        SplitLine line;
        int shift = 0;
        content =
            whole.splitAround(std::move(row), left, right, line, std::move(content), shift, SplitOptions());
        SplicedRegion seam = {.start = left + shift};
        FillGap(line, std::move(content), style, true, seam);
        return boxesOn(line);
    }

    CellStyle* const style;
};

}

void ReplaceRanges(BoxSlot& formula, std::vector<ReplacedRange> ranges)
{
    if (!ranges.empty())
        Replacing(formula->inheritedStyle).inFormula(formula, std::move(ranges));
}
