#include "Layout/BoxOrnaments.h"

#include "Boxes/CellServices.h"
#include "Boxes/Traversal.h"
#include "Drawing/GFX.h"
#include "Drawing/Port.h"
#include "Options/GlobalStyles.h"
#include "Options/NoteFont.h"
#include "Options/Values/OptionStyles.h"

namespace {

// The style that frames a box.
sCellStyle* frameStyle(BoxOrnament ornament)
{
    const auto option = [](CellStyleCommand command) {
        return StyleFromOptionCache(OptionValueRead(GetGlobalCellStyle(), command));
    };
    switch (ornament) {
    case BoxOrnament::Breakpoint:
        return option(CellStyleCommand::DebuggerSettingsBreakpointStyle);
    case BoxOrnament::EvaluatorPosition:
        return option(CellStyleCommand::DebuggerSettingsEvaluatorPositionHighlightStyle);
    case BoxOrnament::StackPosition:
        return option(CellStyleCommand::DebuggerSettingsStackHighlightStyle);
    default:
        return option(CellStyleCommand::AutoStyleOptionsFormattingErrorStyle);
    }
}

void drawFrame(NRect const& rect, BoxOrnament ornament)
{
    sCellStyle const* const style = frameStyle(ornament);
    if (!style)
        return;
    NGraphics* const graphics = GetCurrentGraphics();
    GFXGSave(graphics);
    GFXPenNormal(graphics);
    if (ornament == BoxOrnament::EvaluatorPosition)
        GFXSetLineWidth(graphics, 2 * FixCoordsPerPoint);
    GFXSetAntialiasing(graphics, false);
    if (style->font->background.isColor()) {
        GFXSetColor(graphics, style->font->background);
        GFXPaintRect(graphics, rect);
    }
    GFXSetForeground(graphics, style->font->color);
    GFXFrameRect(graphics, rect);
    GFXGRestore(graphics);
}

}

void DrawBoxOrnamentation(Box const& box, int, FixCoord x, FixCoord y, BoxOrnament ornament, DrawData& data)
{
    if (!box.cstyle || !GetCellStyleBool(box.cstyle, CellStyleCommand::ShowContents))
        return;
    NRect rect = box.boundingRect(x, y);
    switch (ornament) {
    case BoxOrnament::Background:
    case BoxOrnament::LeafBackground: {
        const TypedColor own = box.is(BoxFlag::OwnBackground) ? box.backgroundOption() : TypedColor();
        FillBackgroundRect(data.env ? *data.env : NotebookEnvStruct(), rect,
                           own.isColor() ? own : box.cstyle->font->background);
        return;
    }
    case BoxOrnament::Highlight:
        InsetNRect(rect, -FixCoordsPerPoint, -FixCoordsPerPoint);
        GFXHighlightRect(GetCurrentGraphics(), rect);
        return;
    case BoxOrnament::Underline:
        return;
    case BoxOrnament::FormattingError:
        if (!GetCellStyleBool(box.cstyle, CellStyleCommand::AutoStyleOptionsHighlightFormattingErrors))
            return;
        [[fallthrough]];
    default:
        drawFrame(rect, ornament);
    }
}
