#include "Dialogs/Help/HelpToolbar.h"

#include "Expressions/MakeExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/PageHistory.h"
#include "Options/CommandNumbers.h"
#include "Platform/Controls/MacControl.h"
#include "Platform/Controls/MacSegmentedView.h"
#include "Resources/TextResources.h"

namespace {

constexpr char Pages[] = "pages", LookUp[] = "lookup", Previous[] = "previous", Next[] = "next";

NString textOf(TextResource text)
{
    return NString(GetTextResourceString(text));
}

MacSegmentedView::Segment historySegment(TextResource label, char const* icon, int pages)
{
    MenuCommandRecord record{NMenuCommand::HelpViewerMoveInHistory};
    record.argument = MakeIntegerExpr(pages);
    record.isFromUser = true;
    return {textOf(label), record, FERef<MacIcon>::make(icon)};
}

FERef<MacView> makePagesView(MacWindow* window)
{
    const MacSegmentedView::Segment segments[] = {historySegment(TextResource::BackString, "go-previous", -1),
                                                  historySegment(TextResource::ForwardString, "go-next", 1)};
    return FERef<MacSegmentedView>::make(window, NRect{}, segments);
}

MacToolbarItem controlItem(TextResource label, ControlKind kind, NString const& tooltip = {})
{
    MacToolbarItem item{textOf(label), tooltip};
    item.makeView = [label, kind](MacWindow* window) {
        const auto control = FERef<MacControl>::make(window, NRect{}, kind);
        if (kind == ControlKind::Button)
            control->setText(textOf(label));
        return FERef<MacView>(control);
    };
    return item;
}

}

HelpToolbar::HelpToolbar(std::shared_ptr<HelpIndex const> index, Notebook& page)
    : MacNoteToolbar("helpbrowser"), owned(FERef<HelpBrowser>::make(std::move(index), page, *this))
{
    MacToolbarItem pages{textOf(TextResource::BackString)};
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

MacControl* HelpToolbar::field() const
{
    return dynamic_cast<MacControl*>(viewOfItem(LookUp));
}

void HelpToolbar::update(Notebook& notebook)
{
    MacNoteToolbar::update(notebook);
    owned->placeColumns();
    auto* const pages = dynamic_cast<MacSegmentedView*>(viewOfItem(Pages));
    if (!pages)
        return;
    pages->setSegmentEnabled(0, notebook.history().backList(false)->length() > 0);
    pages->setSegmentEnabled(1, notebook.history().forwardList(false)->length() > 0);
}

MacNoteToolbar::Choice HelpToolbar::takeChoice(MacView const& control, bool isReturn)
{
    const FERef<HelpBrowser> held = owned;
    if (&control == field()) {
        const std::string text = field()->text().toUTF8();
        if (!isReturn)
            held->chooseWhileTyping(text);
        return isReturn && held->lookUp({}, text) ? Choice::Taken : Choice::IsTyping;
    }
    const bool isNext = &control == viewOfItem(Next);
    if (!isNext && &control != viewOfItem(Previous))
        return MacNoteToolbar::takeChoice(control, isReturn);
    held->showEntryBeside(isNext);
    return Choice::IsTyping;
}
