// A finished document on its way to a printer, and the user's choices about it.
#pragma once

#include "Foundation/Geometry.h"

#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

class DesktopWindow;

// As the pages are numbered; 0 for the first one and the last one that there are.
struct PageRange
{
    int first = 0, last = 0;
};

struct PrintSettings
{
    std::string title;
    Rect paper = EmptyRect;            // as it is read
    Rect margins = EmptyRect;          // the width of each
    std::vector<PageRange> pages = {}; // empty for all
    int copies = 1;
    bool isCollated = true; // one copy behind the other, and not all of each page
    bool isReversed = false;
    std::string folder = {}; // of the document's file, where the dialog proposes one for the pages
};

class PrintJob
{
public:
    // False, and the user is told, while the disk is silent that has his settings.
    static bool canBegin();
    // For a thread, before a job is made: the toolkit asks for the printers, too, and a print system in the
    // network may be silent.
    static int countPrinters();
    explicit PrintJob(PrintSettings const& settings);
    ~PrintJob();

    // Shows the dialog; false when the user does not want to print.
    bool askUser(DesktopWindow* owner);
    PrintSettings settings() const;
    // Of what lies in the printer, as it is read.
    Point sheet() const;

    // Takes all pages at once, as a PDF document of such sheets. What it returns is for a thread, too; that
    // answers with nothing when the printer has them; else why not. Who no longer waits for it says so.
    std::function<std::string()> sending(std::string document, std::stop_token givenUp) const;
    std::string file() const; // that is to take the pages instead; empty for a printer

private:
    void choosePaper();

    struct Printer;
    std::unique_ptr<Printer> const printer;
    PrintSettings const given;
    bool hasChosenPaper = false;
};
