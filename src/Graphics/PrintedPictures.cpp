#include "Graphics/PrintedPictures.h"

#include "Drawing/Graphics.h"
#include "Graphics/GraphicElement.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

bool BecomesPictureIn(Graphics& document, CellStyle const* style, GraphicFeatures const& features)
{
    using enum StyleOption;
    constexpr int automatic = 0, rasterize = 1; // among the keywords
    constexpr std::size_t mostAreas = 20'000;
    const auto isAsked = [&](bool isThere, StyleOption option) {
        const int method = isThere ? GetCellStyleInt(style, option) : -1;
        return method == rasterize ||
               (method == automatic &&
                document.blendingMethod(features.isTranslucent, features.hasBlendedColors) ==
                    BlendingMethod::Rasterize);
    };
    return isAsked(features.isTranslucent, PrintingOptionsOpacityRenderingMethod) ||
           isAsked(features.hasBlendedColors, PrintingOptionsVertexColorRenderingMethod) ||
           ((features.areas > mostAreas || features.showsSeams) &&
            GetCellStyleInt(style, PrintingOptionsVertexColorRenderingMethod) == automatic);
}

double DensityOfPrintedPictures(CellStyle const* style)
{
    constexpr double usual = 300, pointsPerInch = 72;
    const int dotsPerInch = GetCellStyleInt(style, StyleOption::PrintingOptionsRasterizationResolution);
    return (dotsPerInch > 0 ? FixCoordToPoints(dotsPerInch) : usual) / pointsPerInch;
}
