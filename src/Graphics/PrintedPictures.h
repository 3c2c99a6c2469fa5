// What a document cannot show as it is becomes a picture there.
#pragma once

class Graphics;
struct GraphicFeatures;
struct CellStyle;

// By the features of the content, and what PrintingOptions say of them.
bool BecomesPictureIn(Graphics& document, CellStyle const* style, GraphicFeatures const& features);
// In pixels to a point.
double DensityOfPrintedPictures(CellStyle const* style);
