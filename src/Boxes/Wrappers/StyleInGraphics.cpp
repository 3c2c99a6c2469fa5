// In a graphic the options of a style box are written as what a graphic has for them: directives, at the
// beginning of a list. What is no directive stays in a style box inside of it.
#include "Boxes/BoxContexts.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/GraphicsDirectives.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Synaptor/Synaptor.h"

namespace {

// What stands in a list by itself: a list opens itself for it, and the empty primitive adds nothing.
std::span<BoxSlot const> listedParts(std::span<BoxSlot const> content)
{
    Box const& only = *content.front();
    if (only.is(BoxTypeNumber::ListBox) || only.is(BoxTypeNumber::List3DBox))
        return only.children();
    return only.is(BoxTypeNumber::DummyPrimitiveBox) ? std::span<BoxSlot const>() : content;
}

}

StyleAsDirectives StyleBox::inGraphic() const
{
    BoxContext context = options ? OwnContext(*this) : BoxContext::Typeset;
    if (context == BoxContext::Nowhere && parent)
        context = parent->resolvedContext();
    if (context != BoxContext::Graphics2D && context != BoxContext::Graphics3D)
        return {};
    StyleAsDirectives written =
        WriteAsDirectives(options, context, StripPassThroughBoxes(child())->typeNumber());
    // By itself this one says nothing there.
    if (!CellStyleSetsAny(MarkCellStyleOption(written.rest, StyleOption::StripOnInput, false)))
        written.rest = nullptr;
    return written;
}

void StyleBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const auto [all, rest] = inGraphic();
    if (all.empty()) {
        PassThroughBox::writeUnnumberedToLink(link, info);
        return;
    }
    const std::vector<ExprRef> name = writtenArguments();
    const bool isBoxInside = rest || !name.empty();
    const std::span<BoxSlot const> parts = isBoxInside ? std::as_const(*this).children() : listedParts(slots);
    SYPutFunction(link, "List", int(all.size() + parts.size()));
    for (ExprRef const& directive : all)
        directive->putToLink(link);
    if (isBoxInside)
        SYPutFunction(link, type().name,
                      1 + int(name.size()) + (rest ? CellStyleOptionCount(rest, true) : 0));
    for (BoxSlot const& part : parts)
        part->writeToLink(link, info);
    for (ExprRef const& argument : name)
        argument->putToLink(link);
    bool needComma = true;
    if (rest)
        WriteCellStyle(rest, {nullptr, link}, needComma);
}

bool StyleBox::writeInGraphic(TextStream* stream, BoxTextWriting const& info) const
{
    const auto [all, rest] = inGraphic();
    if (all.empty() || !info.isExpression())
        return false;
    const std::vector<ExprRef> name = writtenArguments();
    const bool isBoxInside = rest || !name.empty();
    WriteStringToTextStream(stream, "\n{");
    ChangeTextStreamIndentLevel(stream, 1);
    for (ExprRef const& directive : all) {
        WriteStringToTextStream(stream, &directive == &all.front() ? "" : ", ");
        WriteExprToTextStream(directive.get(), stream);
    }
    if (isBoxInside) {
        WriteStringToTextStream(stream, ", StyleBox[");
        child()->writeToTextStream(stream, info);
        for (ExprRef const& argument : name) {
            WriteMarkToTextStream(stream, ", ");
            WriteExprToTextStream(argument.get(), stream);
        }
        bool needComma = true;
        if (rest)
            WriteCellStyle(rest, {stream, nullptr}, needComma);
        WriteClosingText(stream, info, "]");
    } else {
        for (BoxSlot const& part : listedParts(slots)) {
            WriteMarkToTextStream(stream, ", ");
            part->writeToTextStream(stream, info);
        }
    }
    ChangeTextStreamIndentLevel(stream, -1);
    WriteClosingText(stream, info, "}");
    return true;
}
