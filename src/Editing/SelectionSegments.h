// The ranges of characters of a selection, in increasing order and apart from each other, and the map that
// moves them when the text around them changes.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

struct SelectionSegment
{
    int left = -1, right = -1;

    int length() const { return right - left; }
    friend bool operator==(SelectionSegment const&, SelectionSegment const&) = default;
};

struct SelectionMap;

class SelectionSegments
{
public:
    // One segment, of no place.
    SelectionSegments() : segments{{}} {}
    SelectionSegments(int left, int right) : segments{{left, right}} {}

    int segmentCount() const { return int(segments.size()); }
    std::span<SelectionSegment const> all() const { return segments; }
    // Of the whole; -1 without segments.
    int first() const { return segments.empty() ? -1 : segments.front().left; }
    int last() const { return segments.empty() ? -1 : segments.back().right; }

    void set(int left, int right) { segments.assign(1, {left, right}); }
    void clear() { segments.clear(); }
    void insertAt(int index, int left, int right)
    {
        segments.insert(segments.begin() + index, {left, right});
    }

    // One segment holds the range, ends included.
    bool contains(int left, int right) const
    {
        for (const SelectionSegment& segment : segments)
            if (segment.left <= left && right <= segment.right)
                return true;
        return false;
    }
    // One segment and the range have more than an end in common.
    bool intersects(int left, int right) const
    {
        for (const SelectionSegment& segment : segments)
            if (segment.left < right && segment.right > left)
                return true;
        return false;
    }
    bool isWithin(int left, int right) const { return left <= first() && last() <= right; }
    // And is not all of it; a caret at an end is not.
    bool isStrictlyWithin(int left, int right) const;
    // Joins it with the segments that it meets.
    void include(int left, int right);
    void widenFirst(int left, int right)
    {
        SelectionSegment& first = segments.front();
        first = {first.left < left ? first.left : left, first.right > right ? first.right : right};
    }
    void moveBy(int characters)
    {
        for (SelectionSegment& segment : segments)
            segment = {segment.left + characters, segment.right + characters};
    }
    // There are so many characters more or fewer behind the place: the ends keep theirs.
    void moveBehind(int place, int change)
    {
        for (SelectionSegment& segment : segments)
            for (int* const end : {&segment.left, &segment.right})
                if (*end > place)
                    *end = std::max(*end + change, place);
    }
    // Each end goes where the function says.
    template <class Map>
    void mapEnds(Map map)
    {
        for (SelectionSegment& segment : segments)
            segment = {map(segment.left), map(segment.right)};
    }
    // Each segment goes through the first entry that matches it.
    void adjust(std::span<SelectionMap const> map);
    // What is in one of the two only.
    void toggle(SelectionSegments const& other);

    friend bool operator==(SelectionSegments const&, SelectionSegments const&) = default;

private:
    std::vector<SelectionSegment> segments;
};

// One entry of the map that a box makes after it has rebuilt its children.
struct SelectionMap
{
    // Which segments it applies to; `left` and `right` are the entry's range.
    enum class Match
    {
        Inside,      // lie in the range
        StartsAt,    // begin where it begins and lie in it
        EndsAt,      // end where it ends and lie in it
        LeftInside,  // have only the left end in it
        RightInside, // have only the right end in it
        Contains,    // hold the range
        Collapse     // have an end in it: the range has shrunk to its start; later entries still apply
    };
    // How a new end follows from the value given and the old segment.
    enum class Rule
    {
        Value,
        FromLeft,  // the old left end moved by the value
        FromRight, // the old right end
        FromRangeLeft,
        FromRangeRight,
        LeastOfLeft,
        LeastOfRight,
        MostOfLeft,
        MostOfRight
    };

    // Everything from `start` on moves by `shift`.
    SelectionMap(int start, int shift) : left(start), newLeft(shift), newRight(shift) {}
    SelectionMap(int left, int right, int newLeft, int newRight, Rule leftRule, Rule rightRule, Match match)
        : left(left), right(right), newLeft(newLeft), newRight(newRight), leftRule(leftRule),
          rightRule(rightRule), match(match)
    {}

    bool holds(int position) const { return left <= position && position <= right; }

    int left = 0, right = 0xFFFFFF;
    int newLeft = 0, newRight = 0;
    Rule leftRule = Rule::FromLeft, rightRule = Rule::FromRight;
    Match match = Match::Inside;
};
