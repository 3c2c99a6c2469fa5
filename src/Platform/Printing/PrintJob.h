// A finished document on its way to a printer, and the user's choices about it.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>
#include <string>

class MacWindow;

struct PrintSettings
{
    std::string title;
    NRect paper = EmptyRect; // as it is read
    // Counted from 1; 0 for the first one and the last one that there are.
    int firstPage = 0, lastPage = 0;
    int copies = 1;
};

class PrintJob
{
public:
    explicit PrintJob(PrintSettings const& settings);
    ~PrintJob();

    // Shows the dialog; false when the user does not want to print.
    bool askUser(MacWindow* owner);
    PrintSettings settings() const;
    // Of what lies in the printer, as it is read.
    NPoint sheet() const;

    // Takes all pages at once, as a PDF document of such sheets. 0 when the printer has them, or the file.
    int send(std::string const& document);
    bool isForFile() const;

private:
    void choosePaper();

    struct Printer;
    std::unique_ptr<Printer> const printer;
    PrintSettings const given;
};
