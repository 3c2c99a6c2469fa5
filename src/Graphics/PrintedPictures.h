// What a document cannot show as it is becomes a picture there.
#pragma once

class NGraphics;
struct GraphicFeatures;
struct sCellStyle;

// By the features of the content, and what PrintingOptions say of them.
bool BecomesPictureIn(NGraphics& document, sCellStyle const* style, GraphicFeatures const& features);
// In pixels to a point.
double DensityOfPrintedPictures(sCellStyle const* style);
