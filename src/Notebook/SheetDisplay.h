// In the place of a window, for notebooks that are drawn without one: how wide their lines are.
#pragma once

#include "Notebook/Notebook.h"

class SheetDisplay : public NotebookDisplay
{
public:
    // The notebook has it as its display until it goes.
    SheetDisplay(Notebook& notebook, FixCoord width) : notebook(notebook), lineWidth(width)
    {
        notebook.display = this;
    }
    virtual ~SheetDisplay() { notebook.display = nullptr; }
    SheetDisplay(SheetDisplay const&) = delete;
    SheetDisplay& operator=(SheetDisplay const&) = delete;

    void setWidth(FixCoord width)
    {
        if (std::exchange(lineWidth, width) != width)
            notebook.raiseGeneration();
    }

private:
    void invalidate(cellRecord&, NRect const&) override {}
    void layoutChanged() override {}
    void selectionChanged() override {}
    FixCoord width() const override { return lineWidth; }
    NRect visibleRect(cellRecord const&) const override { return LargeNRect; }
    MacWindow* window() override { return nullptr; }
    void update() override {}

    Notebook& notebook;
    FixCoord lineWidth;
};
