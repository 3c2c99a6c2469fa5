// Cells that a kernel has sent, or means in a notebook, on their way into another form.
#pragma once

#include "Export/DrawnCells.h"
#include "Images/PixelBytes.h"
#include "Notebook/Clipboard/Clipboard.h"

#include <optional>

class PacketCall;

// That the kernel names to take the pixels.
struct RunningConverter
{
    std::string name; // of its link
    std::vector<std::string> linkWords;
    int function = -1;
    ExprRef options; // a list
};

class ConvertedCells
{
public:
    // Takes the thing to convert: Cell[…], a list of cells, Notebook[…], a notebook whose selection is meant,
    // or an expression that is shown as output. Ends the packet when there is none.
    explicit ConvertedCells(PacketCall& call);

    // The options that follow, whatever their order.
    void readOptions(PacketCall const& call);

    Clipboard content;
    ExportSettings settings;
    bool isVerbose = false;
    bool isForPaper = false; // unless the options say otherwise
    bool isCompressed = false, isRotated = false, hasStripes = false, hasWholeLineHeights = true;
    PixelColors colors = PixelColors::RGB;
    std::optional<RunningConverter> converter;

    // As the settings say by then.
    DrawnCells& drawn();

private:
    void takeExpression(ExprObject const* expression);

    std::optional<DrawnCells> copy;
};
