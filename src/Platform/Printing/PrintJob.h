// A finished document on its way to a printer, and the user's choices about it.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>
#include <string>
#include <vector>

class MacWindow;

// As the pages are numbered; 0 for the first one and the last one that there are.
struct PageRange
{
    int first = 0, last = 0;
};

struct PrintSettings
{
    std::string title;
    NRect paper = EmptyRect;           // as it is read
    std::vector<PageRange> pages = {}; // empty for all
    int copies = 1;
};

class PrintJob
{
public:
    // False, and the user is told, while the disk is silent that has his settings.
    static bool canBegin();
    explicit PrintJob(PrintSettings const& settings);
    ~PrintJob();

    // Shows the dialog; false when the user does not want to print.
    bool askUser(MacWindow* owner);
    PrintSettings settings() const;
    // Of what lies in the printer, as it is read.
    NPoint sheet() const;

    // Takes all pages at once, as a PDF document of such sheets. Empty when the printer has them, or the
    // file; else why not.
    std::string send(std::string const& document);
    bool isForFile() const;

private:
    void choosePaper();

    struct Printer;
    std::unique_ptr<Printer> const printer;
    PrintSettings const given;
};
