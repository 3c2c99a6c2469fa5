// In the place of a window, for notebooks that are drawn without one: how wide their lines are.
#pragma once

#include "Notebook/Notebook.h"

class WindowlessDisplay : public NotebookDisplay
{
public:
    // The notebook has it as its display until it goes.
    WindowlessDisplay(Notebook& notebook, FixCoord width) : notebook(notebook), lineWidth(width)
    {
        notebook.display = this;
    }
    virtual ~WindowlessDisplay() { notebook.display = nullptr; }
    WindowlessDisplay(WindowlessDisplay const&) = delete;
    WindowlessDisplay& operator=(WindowlessDisplay const&) = delete;

    void setWidth(FixCoord width)
    {
        if (std::exchange(lineWidth, width) != width)
            notebook.raiseGeneration();
    }

private:
    void invalidate(Cell&, Rect const&) override {}
    void layoutChanged() override {}
    void selectionChanged() override {}
    FixCoord width() const override { return lineWidth; }
    Rect visibleRect(Cell const&) const override { return LargeRect; }
    DesktopWindow* window() override { return nullptr; }
    void update() override {}

    Notebook& notebook;
    FixCoord lineWidth;
};
