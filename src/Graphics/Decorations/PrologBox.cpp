#include "Graphics/Decorations/PrologBox.h"

#include "Boxes/BoxExpressions.h"
#include "Graphics/Decorations/StyledPieces.h"
#include "Graphics/GraphEditRootBox.h"

void PrologBox::makeContent(GraphEditRootBox const& graphic, FormatInfo& info)
{
    setContent(BoxFromBoxExpr(SettledOption(graphic.option(GraphicOption::Prolog)), BoxContext::Graphics2D),
               info);
}

void EpilogBox::makeContent(GraphEditRootBox const& graphic, FormatInfo& info)
{
    setContent(BoxFromBoxExpr(SettledOption(graphic.option(GraphicOption::Epilog)), BoxContext::Graphics2D),
               info);
}
