// Everything inside a window. A view stands in its parent's coordinates; its own begin at its corner.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/String.h"
#include "Platform/EventTarget.h"

#include <memory>

class DesktopWindow;
class Graphics;
class QWidget;

// What a screen reader tells of a view that the program draws.
struct ReadableText
{
    String name{}, text{};
    int start = 0, end = 0; // what is selected; the caret stands at its end
};

class DesktopView : public EventTarget
{
public:
    // Parts of controls that events and highlighting name.
    enum Part
    {
        NoPart = 0,
        ButtonPart = 10,
        UpArrow = 20,
        DownArrow = 21,
        PageUp = 22,
        PageDown = 23,
        Thumb = 129
    };

    // A view in the window's content view, which holds it too.
    DesktopView(DesktopWindow* window, Rect const& frame);
    ~DesktopView() override;

    Rect bounds() const;
    Rect frame() const;
    void setFrame(Rect const& frame);
    // To another view's coordinates or, without one, the desktop's.
    Point convertPoint(Point const& point, const DesktopView* to) const;
    Rect convertRect(Rect const& rect, const DesktopView* to) const;
    Point convertFromDesktop(Point const& point) const;

    DesktopWindow* window() const;
    // A parent holds its children; a view has one parent. Without one it is in no window.
    void addChild(DesktopView* child);
    void removeChild(DesktopView* child);

    void setVisible(bool visible);
    bool isVisible() const;
    void setEnabled(bool enabled);
    bool isEnabled() const;
    void setTooltip(std::u16string_view text);
    // Whether the view hears of drags.
    void setAcceptsDrags(bool accepts);

    void invalidate(Rect const& rect);
    void invalidate();
    // Until then what is invalid waits.
    void setDrawingHeld(bool isHeld);

    // What the view gets of the mouse, the keyboard and its own changes; what nobody deals with goes on to
    // the parent view, and at last to the window.
    bool handleEvent(DesktopEvent& event) override;

    // Without a name there is nothing to tell.
    virtual ReadableText readableText() const { return {}; }
    // It is another one now.
    void readableTextChanged() const;
    static bool hasReader();

    // The toolkit's widget, for the platform's own code; null once the window is gone.
    QWidget* widget() const;

protected:
    friend class DesktopWindow;
    friend class ViewWidget;
    friend class WindowSurface;

    struct Container
    {
        DesktopWindow* window;
        QWidget* widget;
    };
    explicit DesktopView(Container const& container);
    // In no window, for good.
    DesktopView();

    // Whether `draw` makes the view's looks, and whether it takes keys and composed text.
    virtual bool drawsItself() const { return false; }
    virtual bool acceptsFocus() const { return false; }
    // Draws what of the rectangle has to be drawn anew, in the view's coordinates.
    virtual void draw(Graphics& graphics, Rect const& dirty);

private:
    // The window goes before the view does.
    void leaveWindow();
    void setWindow(DesktopWindow* window);

    struct Toolkit;
    std::unique_ptr<Toolkit> toolkit_;
};

// A view that the program draws.
class DrawnView : public DesktopView
{
public:
    using DesktopView::DesktopView;

protected:
    bool drawsItself() const override { return true; }
    bool acceptsFocus() const override { return true; }
};
