#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Dialogs/TagPicker.h"
#include "Editing/Undo.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileText.h"
#include "Files/FileTypes.h"
#include "Files/Opening/Documents.h"
#include "Files/Opening/FileCommands.h"
#include "Files/ReadNotebook.h"
#include "Files/WebFiles.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleCommands.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Text/Editing/HotText.h"
#include "Text/VXRec.h"

#include <algorithm>
#include <optional>

namespace {

namespace Item = CreateHyperlinkItem;

// Nothing in the file acts: it is only looked at.
std::vector<std::string> tagsInFile(std::string const& path)
{
    if (path.empty())
        return {};
    if (Notebook* const open = FindNotebookOfFile(path))
        return CollectCellTags(*open);
    if (FileTypeFromName(path) != FileFormat::Notebook)
        return {};
    FileText file = ReadFileText(path);
    const LiveOwner<Notebook> unseen = LiveOwner<Notebook>::make();
    unseen->isCopy = true;
    return file.error == 0 && ReadNotebookText(*unseen, FERef<StoredText>::make(std::move(file.text)),
                                               ContentOrigin::ofDocumentation(path))
               ? CollectCellTags(*unseen)
               : std::vector<std::string>();
}

bool isDocumentationLink(std::string_view target)
{
    return target.starts_with("zorbin:");
}

// What is selected in a cell becomes the link; null without it.
ExprRef selectedContent(Notebook& notebook)
{
    Clipboard selected;
    if (!notebook.selection.content || notebook.selection.content->range().isCaret() ||
        !CopySelection(notebook, selected))
        return nullptr;
    const ExprRef content = ParseStringToExpr(selected.expression());
    return content->hasHead("BoxData") && content->length() > 0 ? ExprRef(content->part(1)) : content;
}

// The link that the selection lies in, and where it leads.
struct PresentLink
{
    LiveRef<cellRecord> cell;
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

std::optional<PresentLink> linkInText(cellRecord& cell, VXRec const& text, ContentSelection::Range selected)
{
    for (const int character : {selected.start, selected.start - 1}) {
        const std::optional<HotText> link = HotTextAt(text, character);
        constexpr NMenuCommand data = NMenuCommand::ButtonBoxOptionsButtonData;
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
    cellRecord& cell = *notebook.selection.theCell;
    const ContentSelection::Range selected = notebook.selection.content->range();
    const CellScope scope(cell);
    if (VXRec const* const text = scope.shown().styledText())
        return linkInText(cell, *text, selected);
    BoxDataBox* const root = scope.shown().boxTree();
    if (!root)
        return {};
    const FoundBox found = FindBoxAround(*root, selected.start, selected.end,
                                         [](Box const& box) { return box.is(BoxTypeNumber::ButtonBox); });
    const ExprRef button = found ? ReadExprThroughLoopback(*found.box) : ExprRef();
    const ExprRef destination = button ? destinationOf(*button) : ExprRef();
    return destination ? std::optional(PresentLink{cell, {found.left, found.right}, destination, button})
                       : std::nullopt;
}

bool leadElsewhere(Notebook& notebook, PresentLink const& link, ExprRef const& destination)
{
    if (destination == link.destination)
        return true;
    const UndoScope whole(notebook.changes());
    NoteSelectContent(notebook, *link.cell, link.range.start, link.range.end);
    return link.button ? InsertInTextOrFormula(notebook, buttonLeadingTo(link.button, destination))
                       : SetOptionInScope(notebook, OptionScope::Selection,
                                          NMenuCommand::ButtonBoxOptionsButtonData, destination.get());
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
    bool initFunction(bool, bool) override
    {
        item(Item::ThisNotebook).setValue(1);
        item(Item::Target).setText({});
        tags.clear();
        editItem(Item::Tag);
        if (const std::optional<PresentLink> link = presentLink(*notebook))
            show(*link->destination);
        showTags();
        return true;
    }
    void show(ExprObject const& destination)
    {
        ExprObject const* const place = destination.isListOf(2) ? destination.part(1) : nullptr;
        ExprObject const* const tag = place ? destination.part(2) : &destination;
        if (tag->isString())
            tags.choose(tag->text());
        if (!place)
            return;
        item(Item::OtherNotebook).setValue(1);
        item(Item::Target)
            .setText(place->isCallOf("URL", 1) ? ExprToNoteString(place->part(1))
                     : place->isString()       ? ExprToNoteString(place)
                                               : NString(FromUTF8(FileNameExprToPath(place))));
        editItem(Item::Target);
    }
    void updateFunction(bool) override
    {
        if (!leadsOut())
            showTags();
    }

    bool use(int used, bool isDoubleClick) override
    {
        if (used == Item::Browse)
            browse();
        else if (used == Item::OtherNotebook)
            editItem(Item::Target);
        else if (used == Item::Target)
            item(Item::OtherNotebook).setValue(1);
        else
            tags.use(used);
        showTags();
        return used == Item::Tags && isDoubleClick && notebook && keep(*notebook);
    }

    bool leadsOut() const { return item(Item::OtherNotebook).value() != 0; }
    std::string target() const { return leadsOut() ? item(Item::Target).text().toUTF8() : std::string(); }

    // Of the notebook that the link leads to.
    void showTags()
    {
        if (!notebook)
            return;
        if (!leadsOut())
            return tags.showTags(CollectCellTags(*notebook));
        // Nothing is fetched from the web while somebody types.
        const bool isElsewhere = !URLOfLink(notebook.get(), target()).empty();
        const std::string path = isElsewhere ? std::string() : FindFileByName(notebook.get(), target());
        if (std::exchange(lastPath, path) != path || path.empty())
            tagsOfLastPath = tagsInFile(path);
        tags.showTags(tagsOfLastPath);
    }

    // A file beside the notebook stays found when both are moved.
    void browse()
    {
        MacNavDialog dialog{.title = NString(GetTextResourceString(TextResource::chooseFileTitle)),
                            .parent = this};
        if (!dialog.run() || !notebook)
            return;
        std::string path = dialog.paths.front();
        if (!notebook->filePath.empty())
            path = MakeRelativePath(SplitPath(notebook->filePath).directory + '/', path);
        item(Item::Target).setText(FromUTF8(path));
        item(Item::OtherNotebook).setValue(1);
    }

    // Without a place to lead to nothing is inserted.
    bool keep(Notebook& changed) override
    {
        const std::string place = withScheme(&changed, target()), tag = tags.tag();
        if (leadsOut() ? place.empty() : tag.empty())
            return true;
        if (const std::optional<PresentLink> link = presentLink(changed))
            return leadElsewhere(changed, *link, destination(place, tag));
        ExprRef label = selectedContent(changed);
        if (!label)
            label = leadsOut() ? MakeStringExprFromUnicode(FromUTF8(place)) : MakeStringExpr(tag);
        const ExprRef link =
            MakeFunctionExpr("ButtonBox", label,
                             MakeRuleExpr(MakeSymbolExpr("BaseStyle"),
                                          MakeStringExpr(isDocumentationLink(place) ? "Link" : "Hyperlink")),
                             MakeRuleExpr(MakeSymbolExpr("ButtonData"), destination(place, tag)));
        return InsertInTextOrFormula(changed, link);
    }

    ExprRef destination(std::string const& place, std::string const& tag) const
    {
        if (!leadsOut())
            return MakeStringExpr(tag);
        const ExprRef text = MakeStringExprFromUnicode(FromUTF8(place));
        if (isDocumentationLink(place))
            return text;
        return MakeListExpr(IsURL(place) ? MakeFunctionExpr("URL", text) : FileNameToExpression(place),
                            tag.empty() ? MakeSymbolExpr("None") : MakeStringExpr(tag));
    }

    TagPicker tags{*this, {Item::NoTag, Item::CellTag, Item::Tag, Item::Tags}};
    std::string lastPath;
    std::vector<std::string> tagsOfLastPath;
};

}

bool OpenHyperlinkDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CreateLinkDialog>(notebook);
}
