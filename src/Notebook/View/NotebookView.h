// Shows a notebook: cells one below the other, with their brackets, selection and caret. The view stands at a
// cell, the first one that begins in it, and a distance from it: what becomes known of the heights above
// moves nothing that shows.
#pragma once

#include "Foundation/System/MainLoop.h"
#include "Notebook/Input/FunctionTemplate.h"
#include "Notebook/View/CaretBlink.h"
#include "Notebook/View/CellsView.h"
#include "Notebook/View/FrameCounter.h"
#include "Notebook/View/PageBreaks.h"
#include "Platform/ReadableControls.h"

#include <functional>

class Graphics;
enum class EventKind : std::uint8_t;

class NotebookView final : public CellsView, public ReadableControls, private NotebookDisplay
{
public:
    NotebookView(DesktopWindow* window, Rect const& frame, Notebook& notebook);
    ~NotebookView() override;

    bool handleEvent(DesktopEvent& event) override;
    void update() override { update(Patience::ForAll); }
    // The text of the cell with the caret.
    ReadableText readableText() const override;
    std::vector<ReadableControl> readableControls() const override;
    ReadableSurroundings aroundControls() const override;
    void operateControl(int number, ReadableAction action) override;
    void setSlider(int number, double value) override;
    void setField(int number, std::u16string const& text) override;

    // How far down the view stands in the notebook, and how far it can go.
    std::int64_t scrollTop() const;
    std::int64_t lastScrollTop() const;
    // Some notebooks turn over instead, from one of the pages that their cells begin to the next.
    bool scrollsByPages() const;
    int pageCount() const;
    int pageInView() const;
    void scrollToPage(int number);
    void scrollTo(std::int64_t top) { scrollTo(top, Patience::ForValues); }
    void scrollBy(FixCoord distance) { scrollTo(scrollTop() + distance); }
    void standStillAt(Cell* held) override;
    void scrollWhileDragging(Point step) override;
    // The same for what is wider than the window.
    FixCoord scrollLeft() const { return left; }
    FixCoord lastScrollLeft() const;
    void scrollSidewaysTo(FixCoord left);
    // By an arrow or a page, as scroll bars and keys ask for it.
    void scroll(Part part);
    void scrollSideways(Part part);
    // Brings the selection into view.
    void scrollToSelection() override;
    void scrollSelectionToTop();

    // On which the view ends, where page breaks show; else 0.
    int lastPage() const { return page; }

    // At which nothing wraps and all cells show.
    Point sizeOfContent();

    // Called when any of these has changed.
    void setScrollListener(std::function<void()> listener) { tellScrolled = std::move(listener); }
    // Shows the cells that stay at the top of the window.
    void setDockedView(DesktopView* view) { dockedView = view; }

    void showDropMark(Rect const& mark) override;
    // How the function is called that is being typed.
    FunctionTemplate& functionTemplate() { return shownTemplate; }

    FrameCounter& frames() { return drawnFrames; }

    void drawTo(Graphics& graphics) { draw(graphics, area()); }

    Point placeOf(Cell const& cell) const override;
    Cell* cellAt(Point point) const override;
    Point inCell(Cell const& cell, Point point) const override;

private:
    void invalidate(Cell& cell, Rect const& rect) override;
    void layoutChanged() override;
    void selectionChanged() override;
    void modifiedChanged() override { layoutChanged(); }
    void setDrawingHeld(bool isHeld) override { DesktopView::setDrawingHeld(isHeld); }
    FixCoord width() const override;
    bool isPaper() const override;
    Rect visibleRect(Cell const& cell) const override;
    DesktopWindow* window() override { return DesktopView::window(); }

    void draw(Graphics& graphics, Rect const& dirty) override;
    NotebookView* viewTypedInto(DesktopEvent const& event) const;
    bool waitForCell(EventKind kind);
    bool handleKey(DesktopEvent const& event);
    bool handleViewKey(DesktopEvent const& event);
    bool showsSlides() const;
    bool handleKeyOfSlides(DesktopEvent const& event);
    void handleWheel(DesktopEvent const& event);
    void zoomBy(FixCoord movement);
    // The caret goes along, so that the next key works on what shows.
    void turnPage(bool isForward, bool selects);
    std::int64_t moveCaret(std::int64_t distance, bool selects);

    void invalidateArea(Rect const& rect);

    bool isOn(StyleOption option) const { return notebook.isOn(option); }
    // Then what belongs to other pages does not show.
    bool showsOnePage() const;
    void countPages();
    Cell* firstCellOfPage(int number) const;
    Cell* nextInView(Cell const& cell) const;
    struct Range
    {
        std::int64_t first, last;
    };
    Range scrollRange() const;
    bool scrollWithinPage(bool isForward);

    FixCoord pageStep() const;
    void standAt(std::int64_t top);
    // What may take its time now. A large cell that is new comes in one turn of the loop after the other.
    enum class Patience
    {
        ForAll,    // it comes at once
        ForMoment, // this is one of these turns
        ForValues, // it comes later
        None       // values do, too
    };
    void update(Patience patience);
    void scrollTo(std::int64_t top, Patience patience);
    // What lies in view gets its height; answers whether nothing was lost meanwhile.
    bool layOutWhatShows(Patience patience);
    bool layOut(Cell& cell, Patience patience);
    FixCoord shownHeight() const;
    void noteWhatShows();
    void findPages();
    bool layOutSomeBefore(Cell& last);
    FixCoord sidewaysOf(Cell const& cell) const;
    void scrollSidewaysToSelection();
    void showCaret(bool isShown);
    void focusChanged(bool hasFocus);
    bool isChosenByKeys() const;
    bool isOnlyRead() const;
    bool enterPalette(DesktopEvent const& event);
    void leavePalette();
    void updateWhenSeen();
    void updateAfter(double seconds);
    void markSelection();
    void tellWhatComesOfIt();
    struct Extent
    {
        std::int64_t top, bottom;
    };
    Extent selectionExtent() const;
    Cell* selectedOutermostCell() const;

    LiveRef<Cell> comingCell; // neither this one nor what stands below it shows yet
    LiveRef<Cell> topCell;
    FixCoord topOffset = 0;   // of the view's top from the cell's; negative where the cell begins in the view
    std::int64_t lastTop = 0; // where the view stood at the last update, should the cell have gone since
    FixCoord left = 0;
    FixCoord wheelZoom = 0; // how far the wheel was turned with Ctrl since the size has changed
    FixCoord laidOutWidth = 0;
    double toldUntil = 0;              // since 1900
    std::uint32_t drawnGeneration = 0; // of the notebook
    // What was there at the last update, to tell what looks different.
    struct Shown
    {
        int cell;
        FixCoord top, height;
        CellSurroundings surroundings;
        friend bool operator==(Shown const&, Shown const&) = default;
    };
    std::vector<Shown> shown;

    PageBreaks pages; // none unless they show

    FrameCounter drawnFrames;
    CaretBlink caret;
    bool takesKeys = true;
    bool isClicked = false; // since it takes keys
    FunctionTemplate shownTemplate;
    Rect dropMark = EmptyRect;
    std::function<void()> tellScrolled;
    DesktopView* dockedView = nullptr;
    int page = 0;
    FixCoord widthToMeasure = 0; // in place of the view's own
    bool isUpdateDue = false;
    std::unique_ptr<MainLoop::Timer> lookAgain; // while the window is minimised or a cell comes
};
