// The ruler above a notebook's cells. It counts from the paper's edge, and shows the margins of what is
// selected, which can be dragged.
#pragma once

#include "Platform/MacView.h"

class NGraphics;
class Notebook;
class NotebookView;

// Where the selected cell's text may stand, in the view's coordinates. The page ends at the right margin's
// outer side.
struct RulerMarks
{
    FixCoord left = 0, right = 0, pageEnd = 0;
    bool areShown = false;

    friend bool operator==(RulerMarks const&, RulerMarks const&) = default;
};

class MacRulerView final : public MacCustomView
{
public:
    static constexpr FixCoord Height = 24 * FixCoordsPerPoint;

    MacRulerView(MacWindow* window, NotebookView& cells, Notebook& notebook);

    // After the selection, the layout or the place have changed.
    void update();
    bool handleEvent(MacEvent& event) override;

private:
    bool acceptsFocus() const override { return false; }
    void draw(NGraphics& graphics, NRect const& dirty) override;
    void drawTicks(NGraphics& graphics, NRect const& strip) const;
    void drawMarks(NGraphics& graphics) const;
    void beginPress(MacEvent const& event);

    NotebookView& cells; // of the same window
    Notebook& notebook;
    struct Shown
    {
        RulerMarks marks;
        FixCoord scrolled = 0;
        double magnification = 0;
        int unit = 0;
        friend bool operator==(Shown const&, Shown const&) = default;
    } shown;
};
