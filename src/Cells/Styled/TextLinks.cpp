#include "Cells/Styled/TextLinks.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/Cell.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/Styled/TextStyles.h"
#include "Controls/ButtonBox.h"
#include "Controls/ValueBox.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Evaluator.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WebFiles.h"
#include "Files/WriteCell.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Options/BoxOptions.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Platform/Exchange/WebBrowser.h"
#include "Synaptor/LinkText.h"
#include "Text/Editing/HotText.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <iterator>
#include <string>

namespace {

// Null when none is set.
BoxOptions const* optionsOf(CellStyle const* style, BoxTypeNumber type)
{
    BoxOptions const* const options = BoxOptionsOf(style, type);
    return options && options->optionsPresent() ? options : nullptr;
}

ExprRef calling(ExprObject const* function, ExprRef argument, ExprRef data)
{
    ExprRef called =
        function->hasHead("Function") ? ExprRef(function) : MakeFunctionExpr("Function", ExprRef(function));
    return MakeFunctionExpr(std::move(called), std::move(argument), std::move(data));
}

class LinkCall
{
public:
    LinkCall(Cell& cell, CellStyle const* style) : cell(cell), style(style) {}

    // Null when the link does not act.
    ExprRef make(std::u16string_view clicked) const
    {
        ExprObject const* const function = value(CommandOrOption::ButtonBoxOptionsButtonFunction);
        if (clicked.empty() || !function || !isActive())
            return nullptr;
        ExprRef data = value(CommandOrOption::ButtonBoxOptionsButtonData);
        return calling(function, argument(clicked, data), data);
    }

private:
    ExprObject const* value(CommandOrOption option) const
    {
        return CellStyleOptionValue(style, option)->value();
    }
    char const* word(CommandOrOption option) const
    {
        char const* const text = value(option) ? value(option)->text() : nullptr;
        return text ? text : "";
    }

    bool isActive() const
    {
        const auto isOn = [](CellStyle const* holder) {
            return GetCellStyleBool(holder, StyleOption::Active) ||
                   GetCellStyleBool(holder, StyleOption::Deployed);
        };
        const std::string active = word(CommandOrOption::ButtonBoxOptionsActive);
        const bool acts = active == "Automatic" ? isOn(style) : active != "False";
        return acts || isOn(cell.style());
    }

    ExprRef argument(std::u16string_view clicked, ExprRef const& data) const
    {
        std::string source = word(CommandOrOption::ButtonBoxOptionsButtonSource);
        if (source == "Automatic" && CellStyleSetsOption(style, CommandOrOption::ButtonBoxOptionsButtonData))
            source = "ButtonData";
        if (source == "ButtonData")
            return data;
        if (source == "Cell")
            return ParseStringToExpr(WriteCellText(cell));
        if (source == "Notebook")
            return ParseStringToExpr(WriteNotebookText(cell.notebook()));
        return MakeStringExprFromUnicode(clicked);
    }

    Cell& cell;
    CellStyle const* const style;
};

// Of the counter or value that stands there; null for other text.
BoxOptions const* optionsOfValue(CellStyle const* style)
{
    if (optionsOf(style, BoxTypeNumber::ButtonBox))
        return nullptr;
    for (const BoxTypeNumber type :
         {BoxTypeNumber::CounterBox, BoxTypeNumber::ValueBox, BoxTypeNumber::OptionValueBox})
        if (BoxOptions const* const options = optionsOf(style, type))
            return options;
    return nullptr;
}

// "file", {"file", tag} or {URL["address"], tag}
char const* fileOf(ExprObject const& target)
{
    ExprObject const* const file = target.isList() ? target.part(1) : &target;
    return file->isCallOf("URL", 1) ? file->text(1) : file->text();
}

ExprRef goingTo(ExprRef target)
{
    return MakeFunctionExpr("FrontEndExecute",
                            MakeListExpr(MakeFunctionExpr("FrontEnd`NotebookLocate", std::move(target))));
}

// The same place in the program's own words; null for what is none.
ExprRef placeOf(ExprObject const& target)
{
    if (target.isString())
        return MakeStringExpr(target.text());
    if (!target.isListOf(2) || !fileOf(target) || !target.part(2)->isSymbolOrString())
        return nullptr;
    ExprRef file = MakeStringExpr(fileOf(target));
    if (target.part(1)->isCallOf("URL", 1))
        file = MakeFunctionExpr("URL", std::move(file));
    ExprObject const* const tag = target.part(2);
    return MakeListExpr(std::move(file), tag == BuiltinSymbol(Symbol::None) ? ExprRef(Symbol::None)
                                                                            : MakeStringExpr(tag->text()));
}

// The request of a call that only goes to a place or to a web address, made anew; null for any other call.
ExprRef placeToGoTo(EvaluationContext const& context, ExprObject const& call)
{
    EvaluationContext around({context.notebook(), context.cell()});
    EvaluationData data(&around);
    data.dependencyCallback = nullptr;
    data.kernel = false;
    const ExprRef packet = call.hasHead("FrontEndExecute") ? ExprRef(&call) : EvaluateInFrontEnd(&call, data);
    const bool isOneRequest =
        packet && packet->isCallOf("FrontEndExecute", 1) && packet->part(1)->isListOf(1);
    ExprObject const* const request = isOneRequest ? packet->part(1, 1) : nullptr;
    ExprRef place =
        request && request->isCallOf("FrontEnd`NotebookLocate", 1) ? placeOf(*request->part(1)) : ExprRef();
    return place ? goingTo(std::move(place)) : nullptr;
}

ExprRef callOf(Cell& cell, StyledText const& text, HotText const& link)
{
    BoxOptions const* const options = optionsOfValue(link.style);
    return options ? CallOfReference(*options)
                   : LinkCall(cell, link.style).make(text.text(link.span.start, link.span.end));
}

}

ExprRef CallOfReference(BoxOptions const& options)
{
    char const* const file = options.indexedOption(ValueBoxOption::ReferenceFile)->textValue();
    char const* const tag = options.indexedOption(ValueBoxOption::ReferenceTag)->textValue();
    if (!tag)
        return nullptr;
    const bool isElsewhere = file && std::string_view(file) != "~~none";
    return goingTo(isElsewhere ? MakeListExpr(MakeStringExpr(file), MakeStringExpr(tag))
                               : MakeStringExpr(tag));
}

void FollowLink(Cell& cell, StyledText const& text, HotText const& link)
{
    FollowLink(cell, callOf(cell, text, link));
}

ExprRef CallOfSelectedLink(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return nullptr;
    const CellScope scope(*selection.anchorCell);
    StyledText const* const text = scope.shown().styledText();
    const ContentSelection::Range range = selection.content->range();
    const std::optional<HotText> link = text ? FindHotTextBeside(*text, range.start) : std::nullopt;
    const bool isMeant =
        link && (range.isCaret() || (link->span.start == range.start && link->span.end == range.end));
    return isMeant ? callOf(*selection.anchorCell, *text, *link) : nullptr;
}

std::vector<ContentSelection::Range> LinksIn(Cell& cell)
{
    const CellScope scope(cell);
    StyledText const* const text = scope.shown().styledText();
    std::vector<ContentSelection::Range> links;
    for (int place = 0; text && place < text->length();) {
        const std::optional<HotText> link = HotTextAt(*text, place);
        if (link && callOf(cell, *text, *link))
            links.push_back({link->span.start, link->span.end});
        place = link ? link->span.end : text->runs().endOf(text->runs().indexAt(place));
    }
    return links;
}

void FollowLink(Cell& cell, ExprRef const& call)
{
    if (!call)
        return;
    const EvaluationContext context(cell);
    if (const ExprRef place = placeToGoTo(context, *call))
        return GetEvaluationServices().runAction(context, place.get(), CodeAuthor::Program);
    GetEvaluationServices().whenTrusted(context, call.get(), [call, clicked = LiveRef<Cell>(cell)] {
        if (!clicked)
            return;
        const EvaluationContext place(*clicked);
        GetEvaluationServices().runAction(place, call.get(), CodeAuthor::Document);
    });
}

static std::string webAddressOf(EvaluationContext const& context, ExprObject const& call)
{
    const ExprRef packet = placeToGoTo(context, call);
    char const* const file = packet ? fileOf(*packet->part(1, 1)->part(1)) : nullptr;
    return file && (IsURL(file) || IsWebAddress(file)) ? file : "";
}

// Null when the box does not act as one.
static ExprRef callOfLink(Box const& box)
{
    if (auto const* const button = dynamic_cast<ButtonBox const*>(&box))
        return button->isLink() ? button->call({}) : nullptr;
    return dynamic_cast<ValueBox const*>(&box) ? CallOfReference(*box.optionValues()) : nullptr;
}

std::vector<ReadersLink> LinksForReaders(Cell& cell)
{
    const CellScope scope(cell);
    const EvaluationContext context(cell);
    std::vector<ReadersLink> links;
    const auto add = [&](ExprRef const& call, std::vector<Rect> areas) {
        const ExprRef packet = call ? placeToGoTo(context, *call) : nullptr;
        if (!packet)
            return;
        ExprObject const* const target = packet->part(1, 1)->part(1);
        if (std::string address = webAddressOf(context, *call); !address.empty())
            links.push_back({std::move(areas), URLForOthers(address), {}});
        else if (target->isString())
            links.push_back({std::move(areas), {}, target->text()});
    };
    for (ContentSelection::Range const range : LinksIn(cell)) {
        StyledText const& text = *scope.shown().styledText();
        std::vector<Rect> lines;
        for (Rect line : text.highlightRects(range.start, range.end)) {
            OffsetRect(line, cell.frame.content.left, cell.frame.content.top);
            if (!line.isEmpty())
                lines.push_back(RectInOutermostCell(cell, line));
        }
        add(callOf(cell, text, *HotTextAt(text, range.start)), std::move(lines));
    }
    if (BoxDataBox* const root = scope.shown().boxTree())
        FindInTree(root, [&](Box const& box) {
            if (const ExprRef call = callOfLink(box))
                add(call, {AreaInOutermostCell(cell, box)});
            return false;
        });
    for (Cell* const inside : scope.shown().inlineCells())
        std::ranges::move(LinksForReaders(*inside), std::back_inserter(links));
    return links;
}

// A name in front of the site, or the author's words, could say another one.
std::u16string ShownAddressOf(EvaluationContext const& context, ExprObject const& call)
{
    return FromUTF8(URLForOthers(webAddressOf(context, call)));
}

std::u16string WebAddressOfLink(Cell& cell, StyledText const& text, HotText const& link)
{
    const ExprRef call = callOf(cell, text, link);
    return call ? FromUTF8(webAddressOf(EvaluationContext(cell), *call)) : std::u16string();
}

std::u16string NoteOfLink(Cell& cell, StyledText const& text, HotText const& link)
{
    const ExprRef call = callOf(cell, text, link);
    if (std::u16string address = call ? ShownAddressOf(EvaluationContext(cell), *call) : std::u16string();
        !address.empty())
        return address;
    if (BoxOptions const* const options = optionsOfValue(link.style))
        return std::u16string(
            ExprToUnicode(options->indexedOption(ValueBoxOption::OptionName)->written()).view());
    ExprObject const* const note =
        CellStyleOptionValue(link.style, CommandOrOption::ButtonBoxOptionsButtonNote)->value();
    return note && note->isString() ? DecodeLinkText(note->text()) : std::u16string();
}
