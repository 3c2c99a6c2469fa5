#include "Boxes/Inspection/BoxCheck.h"

#include "Boxes/Box.h"
#include "Boxes/BoxWalks.h"

#include <vector>

namespace {

class BoxChecker
{
public:
    explicit BoxChecker(BoxState state) : state(state) {}

    void check(Box const& box);
    void checkText(Box const& root);
    std::string takeFaults() { return std::move(faults); }

private:
    void checkChild(Box const& box, int index, int& end);
    void checkMarks(Box const& box, Box const& child);
    void checkLayout(Box const& box);
    void report(Box const& box, std::string_view fault)
    {
        faults += box.type().name;
        faults += ": ";
        faults += fault;
        faults += '\n';
    }

    BoxState const state;
    std::string faults;
};

void BoxChecker::check(Box const& box)
{
    int end = box.type().charactersBefore;
    for (int i = 0; i < box.childCount(); ++i)
        if (box.child(i))
            checkChild(box, i, end);
        else
            report(box, "child " + std::to_string(i) + " is missing");
    // A box that only keeps its expression has no parts, whatever its type.
    if (box.childCount() > 0 && end + box.type().charactersAfter > box.characterCount)
        report(box, "counts " + std::to_string(box.characterCount) + " characters, its parts " +
                        std::to_string(end));
    if (state == BoxState::LaidOut)
        checkLayout(box);
}

void BoxChecker::checkChild(Box const& box, int index, int& end)
{
    Box const& child = *box.child(index);
    const std::string name = "child " + std::to_string(index);
    if (child.parent != &box)
        report(box, name + " has another parent");
    const int start = box.characterOffsetToChild(index);
    if (start < end)
        report(box,
               name + " begins at character " + std::to_string(start) + ", before " + std::to_string(end));
    end = start + child.characterCount;
    checkMarks(box, child);
    check(child);
}

// A mark that does not reach the root leaves the box as it is for ever.
void BoxChecker::checkMarks(Box const& box, Box const& child)
{
    struct
    {
        BoxMark mark;
        std::string_view name;
    } constexpr marks[] = {{BoxMark::NeedsFormat, "layout"},
                           {BoxMark::NeedsReparse, "parsing"},
                           {BoxMark::HoldsErrors, "errors"}};
    for (auto const& [mark, name] : marks)
        if (child.has(mark) && !box.has(mark))
            report(box, "does not know that a child is marked for " + std::string(name));
}

void BoxChecker::checkLayout(Box const& box)
{
    if (!box.resolvedStyle)
        report(box, "has no style");
    if (box.has(BoxMark::NeedsFormat))
        report(box, "is still marked for layout");
    const auto isLength = [](FixCoord length) { return length > -UnboundedWidth && length < UnboundedWidth; };
    if (!isLength(box.width) || !isLength(box.ascent) || !isLength(box.descent) || box.width < 0 ||
        box.ascent + box.descent < 0)
        report(box, "is " + std::to_string(box.width) + " wide, " + std::to_string(box.ascent) +
                        " high and " + std::to_string(box.descent) + " deep");
}

// The text of the tree has a character for each that the boxes count.
void BoxChecker::checkText(Box const& root)
{
    const std::size_t length = FlattenTree(&root).size();
    if (length != std::size_t(root.characterCount) + 1)
        report(root, "counts " + std::to_string(root.characterCount) + " characters, its text has " +
                         std::to_string(length));
}

}

std::string CheckBoxTree(Box const& root, BoxState state)
{
    BoxChecker checker(state);
    checker.check(root);
    checker.checkText(root);
    return checker.takeFaults();
}
