// The ruler above a notebook's cells. It counts from the paper's edge, and shows the margins of what is
// selected, which can be dragged.
#pragma once

#include "Platform/DesktopView.h"

class Graphics;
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

class RulerView final : public DrawnView
{
public:
    static constexpr FixCoord Height = 24 * FixCoordsPerPoint;

    RulerView(DesktopWindow* window, NotebookView& cells, Notebook& notebook);

    // After the selection, the layout or the place have changed.
    void update();
    bool handleEvent(DesktopEvent& event) override;

private:
    bool acceptsFocus() const override { return false; }
    void draw(Graphics& graphics, Rect const& dirty) override;
    void drawTicks(Graphics& graphics, Rect const& strip) const;
    void drawMarks(Graphics& graphics) const;
    void beginPress(DesktopEvent const& event);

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
