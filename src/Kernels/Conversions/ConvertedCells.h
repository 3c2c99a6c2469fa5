// Cells that a kernel has sent, or means in a notebook, on their way into another form.
#pragma once

#include "Export/CellSheet.h"
#include "Kernels/Conversions/PixelBytes.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Resources/FileFormats.h"

#include <optional>
#include <string>

class NBitmap;
class PacketCall;
template <class T>
class FERef;

struct ConversionOptions
{
    bool isVerbose = false, hasAlpha = false, isCompressed = false, isRotated = false;
    PixelColors colors = PixelColors::RGB;
    enum Area
    {
        Contents,
        Elements, // with brackets and labels
        Cells
    };
    Area area = Contents;
    std::optional<NRect> bounds; // in the place of these
};

class ConvertedCells
{
public:
    // Takes the thing to convert: Cell[…], a list of cells, Notebook[…], a notebook whose selection is meant,
    // or an expression that is shown as output. Ends the packet when there is nothing.
    explicit ConvertedCells(PacketCall& call);

    Clipboard content;
    ConversionOptions options;

    CellSheet const& sheet();
    NRect area(); // that the picture shows
    // Null when it would be too large.
    FERef<NBitmap> draw();
    // As a document of one page: PDF or SVG.
    std::string drawDocument(FileFormat format);

private:
    void takeExpression(ExprObject const* expression);

    std::optional<CellSheet> laidOut;
};
