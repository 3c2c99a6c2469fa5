#include "Graphics/Decorations/PrologBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/FormatPass.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphicRoot.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionStyles.h"

#include <string>

void AddedPrimitivesBox::makeContent(GraphicRoot const& graphic, FormatPass& info)
{
    const GraphicOption option = GraphicOption(source() - CommandOrOption::GraphicsBoxOptionsBaseStyle);
    ExprObject const* const setting = graphic.option(option).display();
    BoxSlot content = BoxFromExpression(setting->isCallOf(Symbol::NCache, 2) ? setting->part(2) : setting,
                                        BoxContext::Graphics2D);
    if (!content) {
        const std::string place = std::string(graphic.type().name) + ", " + CommandName(source());
        ReportErrorOfObject(TextResource::invalidOptionValue, place.c_str());
    }
    // A single element stands in a list, too: the mouse finds it there again when it has moved it.
    if (content && !content->is(BoxTypeNumber::ListBox))
        content = CreateBoxAround(BoxTypeNumber::ListBox, std::move(content));
    setContent(std::move(content), info);
}

// What surfaces in space look like does not concern them.
CellStyle* AddedPrimitivesBox::childStyle(CellStyle* style, int, FormatPass* info) const
{
    if (!graphic().is(BoxFlag::Graphics3DRoot))
        return style;
    EvaluationContext context(info->place.at(graphic()));
    OptionValue const* const usual =
        DefaultOptionsOf(BoxTypeNumber::GraphicsBox)->indexedOption(int(GraphicOption::DefaultBaseStyle));
    return CombineCellStyles(&context, graphic().inheritedStyle, StyleFromOptionValue(usual), nullptr,
                             StyleCombination::BothValues, true);
}

OptionRule AddedPrimitivesBox::optionFromContent() const
{
    ExprRef content = isEmpty() ? ExprRef(SharedExprs().emptyList) : ExpressionFromBox(*child());
    return {source(), false, std::move(content)};
}

CommandOrOption PrologBox::source() const
{
    return CommandOrOption::GraphicsBoxOptionsProlog;
}

CommandOrOption EpilogBox::source() const
{
    return CommandOrOption::GraphicsBoxOptionsEpilog;
}
