#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Dialogs/TagPicker.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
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
#include "Platform/Dialogs/MacNavDialog.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"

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
        showTags();
        return true;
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
        const std::string place = target(), tag = tags.tag();
        if (leadsOut() ? place.empty() : tag.empty())
            return true;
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
