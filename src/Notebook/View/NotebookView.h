// Shows a notebook: cells one below the other, with their brackets, selection and caret. The view stands at a
// cell and a distance from it, so what becomes known of the heights above moves nothing that shows.
#pragma once

#include "Notebook/Notebook.h"
#include "Platform/MacView.h"

class NotebookView final : public MacCustomView, private NotebookDisplay
{
public:
    NotebookView(MacWindow* window, NRect const& frame, Notebook& notebook);
    ~NotebookView() override;

    bool handleEvent(MacEvent& event) override;

    // Lays out what shows, and invalidates what has moved. Runs once in each turn of the loop, and whenever
    // somebody needs it now.
    void update();
    void scrollBy(FixCoord distance);
    // Brings the selection into view.
    void scrollToSelection() override;

    void drawTo(NGraphics& graphics) { draw(&graphics, bounds()); }

    // Where the cell's top left corner is in the view.
    NPoint placeOf(cellRecord const& cell) const;
    cellRecord* cellAt(NPoint point) const;

private:
    void invalidate(cellRecord& cell, NRect const& rect) override;
    void layoutChanged() override;
    void selectionChanged() override {}
    FixCoord width() const override { return bounds().width(); }
    NRect visibleRect(cellRecord const& cell) const override;
    MacWindow* window() override { return MacView::window(); }

    void draw(NGraphics* graphics, NRect const& dirty) override;
    void drawCell(NGraphics& graphics, cellRecord& cell, NRect const& dirty);
    void keepTopCell();
    bool handleMouse(MacEvent const& event);
    bool handleKey(MacEvent const& event);

    Notebook& notebook;
    LiveRef<cellRecord> topCell;
    FixCoord topOffset = 0; // of the view's top from the cell's
    std::unique_ptr<ContentPress> press;
    bool isUpdateDue = false;
};
