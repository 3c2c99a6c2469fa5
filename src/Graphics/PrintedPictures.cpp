#include "Graphics/PrintedPictures.h"

#include "Drawing/Graphics.h"
#include "Graphics/GraphicElement.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

bool BecomesPictureIn(Graphics& document, CellStyle const* style, GraphicFeatures const& features)
{
    using enum StyleOption;
    constexpr std::size_t mostAreas = 20'000;
    const auto isAsked = [&](bool isThere, StyleOption option) {
        const auto method = GetCellStyleKeyword<RenderingMethod>(style, option);
        return isThere && (method == RenderingMethod::RasterizeFeatures ||
                           (method == RenderingMethod::Automatic &&
                            document.needsPictureOf({features.isTranslucent, features.hasBlendedColors})));
    };
    return isAsked(features.isTranslucent, PrintingOptionsOpacityRenderingMethod) ||
           isAsked(features.hasBlendedColors, PrintingOptionsVertexColorRenderingMethod) ||
           ((features.areas > mostAreas || features.showsSeams) &&
            GetCellStyleKeyword<RenderingMethod>(style, PrintingOptionsVertexColorRenderingMethod) ==
                RenderingMethod::Automatic);
}

double DensityOfPrintedPictures(CellStyle const* style)
{
    constexpr double usual = 300, pointsPerInch = 72;
    const int dotsPerInch = GetCellStyleInt(style, StyleOption::PrintingOptionsRasterizationResolution);
    return (dotsPerInch > 0 ? FixCoordToPoints(dotsPerInch) : usual) / pointsPerInch;
}
