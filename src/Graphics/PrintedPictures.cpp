#include "Graphics/PrintedPictures.h"

#include "Drawing/NGraphics.h"
#include "Graphics/GraphEditBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

bool BecomesPictureIn(NGraphics& document, sCellStyle const* style, GraphicFeatures const& features)
{
    using enum CellStyleCommand;
    constexpr int automatic = 0, rasterize = 1; // among the keywords
    constexpr std::size_t mostAreas = 20'000;
    const auto isAsked = [&](bool isThere, CellStyleCommand option) {
        const int method = isThere ? GetCellStyleInt(style, option) : -1;
        return method == rasterize ||
               (method == automatic && document.colorMode(features.isTranslucent,
                                                          features.hasBlendedColors) == ColorMode::Rasterize);
    };
    return isAsked(features.isTranslucent, PrintingOptionsOpacityRenderingMethod) ||
           isAsked(features.hasBlendedColors, PrintingOptionsVertexColorRenderingMethod) ||
           ((features.areas > mostAreas || features.showsSeams) &&
            GetCellStyleInt(style, PrintingOptionsVertexColorRenderingMethod) == automatic);
}

double DensityOfPrintedPictures(sCellStyle const* style)
{
    constexpr double usual = 300, pointsPerInch = 72;
    const int dotsPerInch = GetCellStyleInt(style, CellStyleCommand::PrintingOptionsRasterizationResolution);
    return (dotsPerInch > 0 ? FixCoordToPoints(dotsPerInch) : usual) / pointsPerInch;
}
