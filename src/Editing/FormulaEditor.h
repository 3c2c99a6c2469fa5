// One formula that someone writes in: its boxes, its selection, and what a cell would answer them. Commands,
// typed text and events change it; what has to be drawn again is collected until somebody draws it.
//
// Tests and the window around a single formula use it; notebooks have cells instead.
#pragma once

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxesAlone.h"
#include "Editing/BoxUndo.h"
#include "Editing/EditingActions.h"
#include "Editing/Selecting/DelimiterFlash.h"
#include "Editing/Selecting/MouseSelection.h"
#include "Editing/Selection.h"

#include <functional>
#include <optional>
#include <string_view>

class DesktopEvent;
class Graphics;

class FormulaEditor final : private BoxesAlone, private UndoableBoxes
{
public:
    // The content in the form StandardForm, or with its own root. Without a style it is that of input cells;
    // the default sheet must be in use (Boxes/Inspection/DefaultSheet.h).
    explicit FormulaEditor(BoxSlot content = nullptr, CellStyle* style = nullptr,
                           FixCoord width = UnboundedWidth);
    ~FormulaEditor() override;
    FormulaEditor(FormulaEditor const&) = delete;
    FormulaEditor& operator=(FormulaEditor const&) = delete;

    BoxDataBox& root() { return static_cast<BoxDataBox&>(*boxes); }
    Selection& selection() { return selected; }
    // Puts other boxes in the place of all, with the caret before them.
    void setContent(BoxSlot content);
    void setWidth(FixCoord width);

    // Carries out Undo, Redo or the command of the table of editing actions (Editing/EditingActions.h) and
    // answers how many repetitions were left: all of them, when the command is none of them.
    int doCommand(CommandOrOption command, int count = 1);
    void typeText(std::u16string_view text);
    // Keys and the mouse. False when it is not for the formula.
    bool handleEvent(DesktopEvent const& event);

    // In the formula's coordinates: its top left corner is the origin.
    Rect bounds() const;
    // With the selection.
    void draw(Graphics& graphics, Rect const& area);
    // What has changed on the screen since the last call; empty when nothing has.
    Rect takeChangedArea();
    // Called whenever the area has grown.
    std::function<void()> areaChanged;
    // Where the formula's origin lies on the desktop, for events.
    Point origin;

private:
    // Boxes ask the services in force: this formula's, for as long as one of its operations lasts.
    class Operation;

    int run(EditingAction action, CommandOrOption command, int count);
    bool handleKey(DesktopEvent const& event);
    bool handleMouse(DesktopEvent const& event);
    void layOut();
    void endFlash();
    void addChangedArea(Rect const& rect) const;

    CellStyle* environmentStyle(Place const&) const override { return style; }
    CellStyle* namedStyle(Place const& place, char const* name) const override
    {
        return outer.namedStyle(place, name);
    }
    FixCoord formatWidth(Place const&) const override { return width; }
    void invalidateRect(Place const&, Rect const& rect) const override { addChangedArea(rect); }

    std::unique_ptr<UndoStep> record();
    Box const& undoableBoxes() const override { return *boxes; }
    SelectionSegments undoableSelection() const override;
    void exchangeBoxes(BoxSlot& others, SelectionSegments const& segments) override;

    CellServices const& outer;
    CellStyle* const style;
    FixCoord width;
    BoxSlot boxes;
    Selection selected;
    UndoHistory changes;
    std::optional<MouseSelection> press; // while the button is down
    DelimiterFlash flash;
    mutable Rect changedArea;
};
