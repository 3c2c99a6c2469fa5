#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Dialogs/NotebookPicker.h"
#include "Dialogs/TagPicker.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/WebFiles.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleCommands.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Resources/FileNameExpressions.h"
#include "Text/Editing/HotText.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <optional>

namespace {

namespace Item = CreateHyperlinkItem;

bool isDocumentationLink(std::string_view target)
{
    return target.starts_with("zorbin:");
}

// The link that the selection lies in, and where it leads.
struct PresentLink
{
    LiveRef<Cell> cell;
    ContentSelection::Range range;
    ExprRef destination;
    ExprRef button = nullptr; // in a formula
};

bool isDestination(ExprObject const& argument)
{
    return argument.isRule() && argument.text(1) && std::string_view(argument.text(1)) == "ButtonData";
}

ExprRef buttonLeadingTo(ExprRef const& button, ExprRef const& destination)
{
    std::vector<ExprRef> arguments = ArgumentsOf(button.get());
    for (ExprRef& argument : arguments)
        if (isDestination(*argument))
            argument = ExprReplacePart(argument, 2, destination);
    return MakeFunctionExpr("ButtonBox", std::span(arguments));
}

ExprRef destinationOf(ExprObject const& button)
{
    for (int i = 2; i <= button.length(); ++i)
        if (isDestination(*button.part(i)))
            return button.part(i)->part(2);
    return nullptr;
}

std::optional<PresentLink> linkInText(Cell& cell, StyledText const& text, ContentSelection::Range selected)
{
    for (const int character : {selected.start, selected.start - 1}) {
        const std::optional<HotText> link = HotTextAt(text, character);
        constexpr CommandOrOption data = CommandOrOption::ButtonBoxOptionsButtonData;
        if (link && selected.end <= link->span.end && CellStyleSetsOption(link->style, data))
            return PresentLink{
                cell, {link->span.start, link->span.end}, CellStyleOptionValue(link->style, data)->written()};
    }
    return {};
}

std::optional<PresentLink> presentLink(Notebook& notebook)
{
    if (!notebook.selection.content)
        return {};
    Cell& cell = *notebook.selection.anchorCell;
    const ContentSelection::Range selected = notebook.selection.content->range();
    const CellScope scope(cell);
    if (StyledText const* const text = scope.shown().styledText())
        return linkInText(cell, *text, selected);
    BoxDataBox* const root = scope.shown().boxTree();
    if (!root)
        return {};
    const FoundBox found = FindBoxAround(*root, selected.start, selected.end,
                                         [](Box const& box) { return box.is(BoxTypeNumber::ButtonBox); });
    const ExprRef button = found ? ExpressionFromBox(*found.box) : ExprRef();
    const ExprRef destination = button ? destinationOf(*button) : ExprRef();
    return destination ? std::optional(PresentLink{cell, {found.left, found.right}, destination, button})
                       : std::nullopt;
}

bool leadElsewhere(Notebook& notebook, PresentLink const& link, ExprRef const& destination)
{
    if (destination == link.destination)
        return true;
    const UndoScope whole(notebook.changes());
    SelectContent(notebook, *link.cell, link.range.start, link.range.end);
    return link.button ? InsertInTextOrFormula(notebook, buttonLeadingTo(link.button, destination))
                       : SetOptionInScope(notebook, OptionScope::Selection,
                                          CommandOrOption::ButtonBoxOptionsButtonData, destination.get());
}

// People leave the scheme out.
std::string withScheme(Notebook* notebook, std::string const& place)
{
    const std::string host = place.substr(0, place.find('/'));
    constexpr std::string_view endings[] = {".com", ".org", ".net", ".edu", ".gov", ".info", ".eu"};
    const bool isHost =
        host.starts_with("www.") ||
        std::ranges::any_of(endings, [&](std::string_view ending) { return host.ends_with(ending); });
    return isHost && !IsURL(place) && FindFileByName(notebook, place).empty() ? "https://" + place : place;
}

class CreateLinkDialog final : public NotebookDialog
{
public:
    explicit CreateLinkDialog(Notebook& notebook) : NotebookDialog(DialogID::CreateHyperlink, notebook) {}

private:
    bool fillItems(bool) override
    {
        other.beginIn(*notebook);
        tags.clear();
        editItem(Item::Target);
        if (const std::optional<PresentLink> link = presentLink(*notebook))
            show(*link->destination);
        showTags();
        return true;
    }
    void show(ExprObject const& destination)
    {
        ExprObject const* const file = destination.isListOf(2) ? destination.part(1) : nullptr;
        ExprObject const* const tag = file ? destination.part(2) : &destination;
        if (tag->isString())
            tags.choose(tag->text());
        if (!file)
            return editItem(Item::Tag);
        other.choose(file->isCallOf("URL", 1) ? ExprToUnicode(file->part(1))
                     : file->isString()       ? ExprToUnicode(file)
                                              : String(FromUTF8(FileNameExprToPath(file))));
        editItem(Item::Target);
    }
    void updateItems(bool) override
    {
        if (!other.isOther())
            showTags();
    }

    bool use(int used, bool isDoubleClick) override
    {
        other.use(used, notebook.get());
        tags.use(used);
        showTags();
        return used == Item::Tags && isDoubleClick && notebook && keep(*notebook);
    }

    // Of the notebook that the link leads to.
    void showTags()
    {
        if (!notebook)
            return;
        if (!other.isOther())
            return tags.showTags(CollectCellTags(*notebook));
        // Nothing is fetched from the web while somebody types.
        const bool isElsewhere = !URLOfLink(notebook.get(), other.name()).empty();
        Notebook* const there =
            isElsewhere ? nullptr : NotebookInFile(FindFileByName(notebook.get(), other.name()));
        tags.showTags(there ? CollectCellTags(*there) : std::vector<std::string>());
    }

    // Without a place to lead to nothing is inserted.
    bool keep(Notebook& changed) override
    {
        const std::string place = withScheme(&changed, other.name()), tag = tags.tag();
        if (other.isOther() ? place.empty() : tag.empty())
            return true;
        other.isUsedIn(changed);
        if (const std::optional<PresentLink> link = presentLink(changed))
            return leadElsewhere(changed, *link, destination(place, tag));
        ExprRef label = SelectedContent(changed);
        if (!label)
            label = other.isOther() ? MakeStringExprFromUnicode(WithSpelledOperators(FromUTF8(place)))
                                    : MakeStringExpr(tag);
        const ExprRef link =
            MakeFunctionExpr("ButtonBox", label,
                             MakeRuleExpr(MakeSymbolExpr("BaseStyle"),
                                          MakeStringExpr(isDocumentationLink(place) ? "Link" : "Hyperlink")),
                             MakeRuleExpr(MakeSymbolExpr("ButtonData"), destination(place, tag)));
        return InsertInTextOrFormula(changed, link);
    }

    ExprRef destination(std::string const& place, std::string const& tag) const
    {
        if (!other.isOther())
            return MakeStringExpr(tag);
        const ExprRef text = MakeStringExprFromUnicode(FromUTF8(place));
        if (isDocumentationLink(place))
            return text;
        return MakeListExpr(IsURL(place) ? MakeFunctionExpr("URL", text) : FileNameToExpression(place),
                            tag.empty() ? MakeSymbolExpr("None") : MakeStringExpr(tag));
    }

    NotebookPicker other{*this, {Item::ThisNotebook, Item::OtherNotebook, Item::Target, Item::Browse}};
    TagPicker tags{*this, {Item::NoTag, Item::CellTag, Item::Tag, Item::Tags}};
};

}

bool OpenHyperlinkDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CreateLinkDialog>(notebook);
}
