#include "Dialogs/Help/HelpToolbar.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/PageHistory.h"
#include "Options/CommandNumbers.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/Controls/DesktopSegmentedView.h"
#include "Resources/TextResources.h"

namespace {

constexpr char Pages[] = "pages", LookUp[] = "lookup", Previous[] = "previous", Next[] = "next";

String textOf(TextResource text)
{
    return String(GetTextResourceString(text));
}

DesktopSegmentedView::Segment historySegment(TextResource label, char const* icon, int pages)
{
    CommandRecord record{CommandOrOption::HelpViewerMoveInHistory};
    record.argument = MakeIntegerExpr(pages);
    record.isFromUser = true;
    return {textOf(label), record, CountedRef<DesktopIcon>::make(icon)};
}

CountedRef<DesktopView> makePagesView(DesktopWindow* window)
{
    const DesktopSegmentedView::Segment segments[] = {
        historySegment(TextResource::BackString, "go-previous", -1),
        historySegment(TextResource::ForwardString, "go-next", 1)};
    return CountedRef<DesktopSegmentedView>::make(window, Rect{}, segments);
}

DesktopToolbarItem controlItem(TextResource label, ControlKind kind, String const& tooltip = {})
{
    DesktopToolbarItem item{textOf(label), tooltip};
    item.makeView = [label, kind](DesktopWindow* window) {
        const auto control = CountedRef<DesktopControl>::make(window, Rect{}, kind);
        if (kind == ControlKind::Button)
            control->setText(textOf(label));
        return CountedRef<DesktopView>(control);
    };
    return item;
}

}

HelpToolbar::HelpToolbar(std::shared_ptr<HelpIndex const> index, Notebook& page)
    : NotebookToolbar("helpbrowser"), owned(CountedRef<HelpBrowser>::make(std::move(index), page, *this))
{
    DesktopToolbarItem pages{textOf(TextResource::BackString)};
    pages.makeView = makePagesView;
    registerItem(Pages, std::move(pages));
    registerItem(LookUp, controlItem(TextResource::LookupString, ControlKind::SearchField));
    registerItem(Previous, controlItem(TextResource::PreviousString, ControlKind::Button,
                                       textOf(TextResource::ToolTipFunctionBrowserPrevious)));
    registerItem(Next, controlItem(TextResource::NextString, ControlKind::Button,
                                   textOf(TextResource::ToolTipFunctionBrowserNext)));
}

std::vector<std::string> HelpToolbar::defaultItems() const
{
    return {Pages, LookUp, Previous, Next};
}

DesktopControl* HelpToolbar::field() const
{
    return dynamic_cast<DesktopControl*>(viewOfItem(LookUp));
}

void HelpToolbar::update(Notebook& notebook)
{
    NotebookToolbar::update(notebook);
    owned->placeColumns();
    auto* const pages = dynamic_cast<DesktopSegmentedView*>(viewOfItem(Pages));
    if (!pages)
        return;
    pages->setSegmentEnabled(0, notebook.history().backList(false)->length() > 0);
    pages->setSegmentEnabled(1, notebook.history().forwardList(false)->length() > 0);
}

NotebookToolbar::Choice HelpToolbar::takeChoice(DesktopView const& control, bool isReturn)
{
    const CountedRef<HelpBrowser> held = owned;
    if (&control == field()) {
        const std::string text = field()->text().toUTF8();
        if (!isReturn)
            held->chooseWhileTyping(text);
        return isReturn && held->lookUp({}, text) ? Choice::Taken : Choice::IsTyping;
    }
    const bool isNext = &control == viewOfItem(Next);
    if (!isNext && &control != viewOfItem(Previous))
        return NotebookToolbar::takeChoice(control, isReturn);
    held->showEntryBeside(isNext);
    return Choice::IsTyping;
}
