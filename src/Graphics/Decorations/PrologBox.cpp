#include "Graphics/Decorations/PrologBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/FormatInfo.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/TextResourceNames.h"
#include "Graphics/GraphEditRootBox.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/EvaluationContext.h"
#include "Options/Values/OptionStyles.h"

#include <string>

void AddedPrimitivesBox::makeContent(GraphEditRootBox const& graphic, FormatInfo& info)
{
    const GraphicOption option = GraphicOption(source() - NMenuCommand::GraphicsBoxOptionsBaseStyle);
    ExprObject const* const setting = graphic.option(option).display();
    BoxSlot content = BoxFromBoxExpr(setting->isCallOf(Symbol::NCache, 2) ? setting->part(2) : setting,
                                     BoxContext::Graphics2D);
    if (!content) {
        const std::string place = std::string(graphic.type().name) + ", " + CommandName(source());
        ReportErrorToKernel(TextResource::invalidOptionValue, place.c_str());
    }
    // A single element stands in a list, too: the mouse finds it there again when it has moved it.
    if (content && !content->is(BoxTypeNumber::ListBox))
        content = CreateBoxAround(BoxTypeNumber::ListBox, std::move(content));
    setContent(std::move(content), info);
}

// What surfaces in space look like does not concern them.
sCellStyle* AddedPrimitivesBox::childStyle(sCellStyle* style, int, FormatInfo* info) const
{
    if (!graphic().is(BoxFlag::Graphics3DRoot))
        return style;
    EvaluationContext context(info->place.at(graphic()));
    FullFormPlusCache const* const usual =
        DefaultMetaclass(BoxTypeNumber::GraphicsBox)->indexedOption(int(GraphicOption::DefaultBaseStyle));
    return CombineCellStyles(&context, graphic().inheritedStyle, StyleFromOptionCache(usual), nullptr,
                             StyleCombination::BothValues, true);
}

NoteCommandData AddedPrimitivesBox::optionFromContent() const
{
    ExprRef content = isEmpty() ? ExprRef(SharedExprs().emptyList) : ReadExprThroughLoopback(*child());
    return {source(), false, std::move(content)};
}

NMenuCommand PrologBox::source() const
{
    return NMenuCommand::GraphicsBoxOptionsProlog;
}

NMenuCommand EpilogBox::source() const
{
    return NMenuCommand::GraphicsBoxOptionsEpilog;
}
