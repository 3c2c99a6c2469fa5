// A small window without a frame of the desktop's that floats over a notebook's and shows one cell: a
// tooltip, or how a function is called that is being typed. It never takes the keyboard.
#pragma once

#include "Boxes/EmbeddedCell.h"
#include "Foundation/LiveRef.h"
#include "Platform/DesktopWindow.h"

class ExprObject;
class Notebook;

class PopupWindow final : public DesktopWindow
{
public:
    explicit PopupWindow(Notebook& notebook);
    ~PopupWindow() override;

    // Laid out no wider than half the screen. It inherits the style of tooltips.
    void setCell(std::unique_ptr<EmbeddedCell> cell, Cell* around);
    // With its frame.
    Point size() const;
    // On the desktop.
    void showAt(Point corner);

private:
    class Content;

    LiveRef<Notebook> const shown;
    std::shared_ptr<EmbeddedCell> cell;
    CountedRef<Content> view;
};

// Any expression as a cell for it: a Cell as it is, a text or boxes in the style of tooltips. Null when it is
// none.
std::unique_ptr<EmbeddedCell> MakePopupCell(Notebook& notebook, ExprObject const* expression);
