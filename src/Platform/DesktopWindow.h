// A top-level window: its place, its title, its views, and the surface that everything in it is drawn on.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/String.h"
#include "Platform/EventTarget.h"

#include <memory>
#include <span>
#include <string>

class DrawingSurface;
class DesktopMenu;
class DesktopToolbar;
class DesktopView;
class Graphics;
class Notebook;
class QWidget;
class WindowChrome;
class WindowSurface;
struct CommandRecord;
enum class NotebookRenderingEngine;

enum class WindowClass
{
    Modal,
    MovableModal,
    Floating,
    Document,
    Help,
    Sheet,
    Plain,
    Drawer
};

enum WindowAttribute : unsigned
{
    CloseBox = 1,
    ZoomBox = 2,
    MinimizeBox = 4,
    Resizable = 8,
    NoTitleBar = 16,
    HideInBackground = 32,
    NoActivation = 64,
    StandardWindowAttributes = CloseBox | ZoomBox | MinimizeBox | Resizable
};

enum class WindowModality
{
    None,
    Window,
    Application
};

class DesktopWindow : public EventTarget
{
public:
    // The content's place on the desktop. The window is hidden at first, with a root and a content view that
    // fill it.
    DesktopWindow(WindowClass windowClass, unsigned attributes, Rect const& bounds);
    ~DesktopWindow() override;

    WindowClass windowClass() const;
    bool hasAttribute(WindowAttribute attribute) const;
    // All at once: to the desktop it is a new window then.
    void setAttributes(unsigned attributes);
    WindowModality modality() const;
    void setModality(WindowModality modality);

    // Showing. Hiding a modal window ends its loop; isVisible answers what was asked for.
    void setVisible(bool visible);
    // The keys go on to where the user types.
    void showInactive();
    bool isVisible() const;
    // Raises and activates; raises only; puts behind the other window, or behind all.
    void select();
    void bringForward();
    void sendBehind(DesktopWindow* other);
    bool isActive() const;
    void setMinimized(bool collapsed);
    bool isMinimized() const;
    bool canMinimize() const;
    void setAlpha(double alpha);

    // Places. Where the desktop lets no program place its windows, a move is a wish and the bounds tell what
    // came of it.
    void moveTo(Point const& position, bool forward = false);
    void sizeTo(FixCoord width, FixCoord height);
    void setSizeLimits(Point const& least, Point const& most);
    // Between the user's place and size and the standard ones, which fill the screen unless they were set.
    void zoom(bool toStandard);
    bool isInStandardState() const;
    Rect contentBounds() const; // with its corner at the origin
    Rect globalContentBounds() const;
    Rect frameBounds() const; // with the desktop's frame

    void setTitle(std::u16string_view title);
    String getTitle() const;
    void setModified(bool modified);
    void setProxyFile(std::string const& path);

    void setParent(DesktopWindow* parent);
    DesktopWindow* parentWindow() const;
    // The dialog that is open on this window as a sheet.
    void setAttachedDialog(DesktopWindow* dialog);
    DesktopWindow* attachedDialog() const;
    // For a WindowRef.
    std::weak_ptr<DesktopWindow> reference() const;

    // What stands above the content. The content keeps its size and its place when these change.
    void setMenus(std::span<const CountedRef<DesktopMenu>> menus);
    void setToolbar(CountedRef<DesktopToolbar> toolbar);
    DesktopToolbar* toolbar() const;
    void showToolbar(bool shown);
    bool isToolbarVisible() const;

    // Views.
    DesktopView* rootView() const;
    DesktopView* contentView() const;
    void setFocus(DesktopView* view);
    // In between, new frames of views are kept, and set together at the end.
    void beginViewLayout();
    void endViewLayout();

    // Drawing. What is invalid is drawn by the views' `draw` when the desktop next paints, or now.
    void invalidate(Rect const& rect);
    Rect invalidBounds() const;
    void drawNow();
    // The pixels of the content, at the screen's density; what drawing objects of this window draw on.
    DrawingSurface* surface();
    // Has the desktop show what was drawn on the surface there.
    void showSurface(Rect const& rect);
    // The window's drawing object, kept here by the port stack.
    std::shared_ptr<Graphics>& graphics();

    // What the drawing layer asks; notebook windows answer for their notebook.
    virtual Notebook* notebook() const { return nullptr; }
    virtual bool isDocumentLike() const { return false; }
    virtual NotebookRenderingEngine renderingEngine() const { return {}; }
    virtual bool defersRedrawing() const { return false; }
    virtual double magnification() const { return 1; }

    bool handleEvent(DesktopEvent& event) override;
    // The close box was clicked; the base hides the window.
    virtual void closeRequested();

    // Set while the program itself moves or sizes the window, or shows its toolbar.
    bool isSizingItself = false;
    bool isChangingToolbar = false;

    // For the platform's own code.
    QWidget* toolkitWidget() const;
    WindowSurface& windowSurface();
    void layOutViews();
    void placeDrawers();
    // Hidden by the desktop's state, not by the program.
    void showInForeground(bool isForeground);

private:
    friend class DesktopView;
    // Whether the frame is kept for the end of the layout.
    bool deferFrame(DesktopView* view, Rect const& frame);
    void forgetFrame(DesktopView* view);
    void place(Rect const& bounds);
    WindowChrome& chrome();

    struct Toolkit;
    std::unique_ptr<Toolkit> toolkit_;
};

class DesktopDialog : public DesktopWindow
{
public:
    using DesktopWindow::DesktopWindow;
    virtual void cancel();
    // A command of the user while the dialog has the focus; answers whether it is for dialogs at all.
    virtual bool doCommand(CommandRecord const& record);
    void closeRequested() override;
};

// From front to back; null behind the last one.
DesktopWindow* GetFrontWindow();
DesktopWindow* GetFrontNonFloatingWindow();
// Hidden ones count too.
DesktopWindow* GetFirstWindowInList();
DesktopWindow* GetWindowAfter(const DesktopWindow* window);
// The window with the user's focus; for a sheet or drawer its own window.
DesktopWindow* GetFocusWindow();
