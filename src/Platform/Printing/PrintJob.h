// Pages on their way to a printer: the user's choices, and the object to draw on.
#pragma once

#include "Foundation/Geometry.h"

#include <memory>
#include <string>

class MacWindow;
class NGraphics;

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

    // Takes pages of the size of the paper, as a document does, and goes before the job.
    std::unique_ptr<NGraphics> begin();
    // What lies in the printer, with that paper in its middle.
    NRect paperAround(NRect const& paper) const;
    // Once all is drawn: 0 when the printer took it, or the file holds it as a whole.
    int finish();
    bool isForFile() const { return !file.empty(); }
    void cancel();

private:
    struct Printer;
    std::unique_ptr<Printer> const printer;
    PrintSettings const given;
    std::string file; // in the place of a printer
};
