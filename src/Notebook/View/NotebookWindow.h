// A window that shows a notebook: the cells with scroll bars around them, docked cells above, and below a
// line that tells what goes on and how large everything is shown.
#pragma once

#include "Notebook/View/NotebookView.h"
#include "Notebook/View/WindowParts.h"
#include "Platform/DesktopWindow.h"
#include "Platform/WindowGeometry.h"

#include <functional>
#include <memory>
#include <span>
#include <vector>

class CallbackTimer;
class DockedCellsView;
class DesktopControl;
class NotebookToolbar;
class RulerView;

class NotebookWindow : public DesktopWindow
{
public:
    // Hidden at first, where the notebook's options put it.
    explicit NotebookWindow(Notebook& notebook);
    ~NotebookWindow() override;

    NotebookView& view() const { return *cells; }
    // The same for docked cells, which stand in a view of their own.
    CellsView& viewOf(Cell const& cell) const;
    CellsView& cellsViewAt(Point onDesktop) const;
    // After the notebook's name or its options have changed.
    void updateTitle();
    void updateParts();
    // On the whole screen, one after the other.
    bool showsSlides() const;
    // To where it stood before, with what one edits by. False when it does not fill the screen.
    bool leaveFullScreen();
    // The notebook opens there next time.
    void recordPlace(GeometryRecording const& recording);
    // Above all that shows the notebook.
    void setViewAbove(CountedRef<DesktopView> view, FixCoord height);
    // In place of the usual one.
    void setTools(CountedRef<NotebookToolbar> other);
    // What goes on at the moment, until the next one or an empty text, or for that many seconds.
    void setStatusText(std::u16string_view text, double seconds = 0);
    // Before that text, until there are others or none. The function hears which one was used.
    struct StatusButton
    {
        std::u16string_view sign, tooltip;
        double repetition = 0; // seconds after which it is used again while it is held; 0 for once
    };
    void setStatusButtons(std::span<StatusButton const> buttons, std::function<void(int)> used);
    void setStatusButtonMarked(int button, bool isMarked);
    // As long as there are any, the horizontal scroll bar leads through so many steps in place of the cells.
    // The function hears which one the user wants, from 0.
    void setScrollSteps(int count, std::function<void(int)> wanted);
    void showScrollStep(int step);

    Notebook* notebook() const override { return &shown; }
    bool isDocumentLike() const override { return true; }
    double magnification() const override;
    bool handleEvent(DesktopEvent& event) override;

private:
    void placeParts();
    void followContent();
    void followUser(DesktopEvent const& change);
    void followWindowOptions();
    Rect wantedPlace() const;
    void placeAt(Rect const& place);
    void followScrolling();
    bool scrollsSideways() const;
    void scrollSideways(DesktopView::Part part);
    void chooseMagnification();
    void showMagnification();
    void showStatus();
    bool showsFrameRate() const;
    void showToolbars();

    Notebook& shown;
    CountedRef<NotebookView> cells;
    CountedRef<DockedCellsView> docked;
    CountedRef<RulerView> ruler;
    CountedRef<NotebookToolbar> tools; // null until it was first asked for
    CountedRef<DesktopControl> verticalBar, horizontalBar, status, magnificationPopUp;
    CountedRef<DesktopView> above; // null without one
    FixCoord heightAbove = 0;
    std::u16string statusText;
    std::unique_ptr<CallbackTimer> statusEnd;
    std::vector<CountedRef<DesktopControl>> statusButtons;
    std::function<void(int)> statusButtonUsed;
    int scrollSteps = 0;
    std::function<void(int)> scrollStepWanted;
    ExprRef dockedCellsMadeOf;
    // What the notebook's options said about the window when it last followed them.
    struct WindowOptions
    {
        Point size;
        Rect margins;
        unsigned attributes = 0;
        bool isVisible = true, isSelectable = true, isFullScreen = false;
        friend bool operator==(WindowOptions const&, WindowOptions const&) = default;
    };
    WindowOptions readWindowOptions() const;
    WindowOptions followed;
    Rect placeBeforeFullScreen; // empty when it opened as large as that

    std::uint32_t partsGeneration = 0; // of the notebook, for which the parts stand
    FixCoord dockedHeight = 0;
    std::int64_t contentHeight = -1, contentBeyond = 0; // to which the window was fitted
    std::string fileShown;                              // in the title
    bool isPlacing = false, isFitting = false, isFollowing = false, isModifiedShown = false,
         isEvaluationShown = false;
};

// The one that shows the notebook; null for none.
NotebookWindow* WindowOf(Notebook const& notebook);
// In the line at its bottom, where it has a window.
void ShowStatusText(Notebook const& notebook, std::u16string_view text);
// What has been done, for half a minute: later it would be taken for what goes on.
void ShowStatusForMoment(Notebook const& notebook, std::u16string_view text);

// The menu bar of document windows that are made from now on.
void SetNotebookMenus(std::span<const CountedRef<DesktopMenu>> menus);
