// Everything inside a window. A view stands in its parent's coordinates; its own begin at its corner.
#pragma once

#include "Foundation/Geometry.h"
#include "Foundation/NString.h"
#include "Platform/MacUIObject.h"

#include <memory>

class MacWindow;
class NGraphics;
class QWidget;

class MacView : public MacPropertyObject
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

    // A view in the window's content view.
    MacView(MacWindow* window, NRect const& frame);
    ~MacView() override;

    NRect bounds() const;
    NRect frame() const;
    void setFrame(NRect const& frame);
    // To another view, the window (its root view) or, without one, the desktop.
    NPoint convertPoint(NPoint point, const MacView* to) const;
    NRect convertRect(NRect const& rect, const MacView* to) const;

    MacWindow* window() const;
    MacView* parentView() const;
    // A child is held by its parent.
    void addChild(MacView* child);
    void removeChild(MacView* child);
    void bringToFront();

    void setVisible(bool visible);
    bool isVisible() const;
    void setEnabled(bool enabled);
    bool isEnabled() const;
    // Drawn as in the active window.
    void setActive(bool active);
    bool isActive() const;
    void setTooltip(std::u16string_view text);

    void invalidate(NRect const& rect);
    void invalidate();
    void drawNow();

    // Draws what of the rectangle has to be drawn anew, in the view's coordinates.
    virtual void draw(NGraphics* theGraphics, NRect const& dirty);
    // Whether the view takes keys, and composed text.
    virtual bool acceptsFocus() const { return false; }

    // The toolkit's widget, for the platform's own code.
    QWidget* widget() const;

protected:
    // Around a widget that the view then owns.
    explicit MacView(QWidget* widget);

private:
    friend class MacWindow;
    struct Toolkit;
    std::unique_ptr<Toolkit> toolkit_;
};

// A view that the program draws.
class MacCustomView : public MacView
{
public:
    using MacView::MacView;
    bool acceptsFocus() const override { return true; }
};
