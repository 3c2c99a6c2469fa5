// Paper in the place of a window: how wide the lines of a copied notebook are, and on which page a cell is.
#pragma once

#include "Notebook/Notebook.h"
#include "Notebook/View/PageBreaks.h"

class PaperDisplay final : public NotebookDisplay
{
public:
    // The notebook has it as its display until it goes.
    PaperDisplay(Notebook& notebook, FixCoord width) : notebook(notebook), lineWidth(width)
    {
        notebook.display = this;
    }
    ~PaperDisplay() { notebook.display = nullptr; }
    PaperDisplay(PaperDisplay const&) = delete;
    PaperDisplay& operator=(PaperDisplay const&) = delete;

    PageBreaks breaks;
    int drawnPage = 0; // that headers and footers stand on

private:
    void invalidate(cellRecord&, NRect const&) override {}
    void layoutChanged() override {}
    void selectionChanged() override {}
    FixCoord width() const override { return lineWidth; }
    NRect visibleRect(cellRecord const&) const override { return LargeNRect; }
    bool isPaper() const override { return true; }
    int pageOf(cellRecord const& cell) const override
    {
        return cell.isLinked() ? breaks.pageOf(cell) : drawnPage;
    }
    MacWindow* window() override { return nullptr; }
    void update() override {}

    Notebook& notebook;
    FixCoord const lineWidth;
};
