#include "Dialogs/Help/HelpColumns.h"

#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Exchange/MacDrag.h"
#include "Resources/TextResources.h"

#include <algorithm>

class HelpColumns::FunctionListItem final : public NListItem
{
public:
    FunctionListItem(HelpColumns& columns, int node) : node(node), columns(columns)
    {
        HelpIndex const& index = columns.index;
        const bool isCategory = index[node].isCategory();
        setContainer(isCategory);
        setSelectable(!index.isSeparator(node));
        if (index.isSeparator(node)) {
            setColumnText(ListColumnTag, std::u16string(10, u'┄'));
            return;
        }
        setColumnText(ListColumnTag, FromUTF8(index.shownName(node)));
        setColumnIcon(ListColumnTag, FERef<MacIcon>::make(isCategory ? "folder" : "text-x-generic"));
    }

    int const node;
    bool isFilled = false;

private:
    void notify(ListNotification what) override
    {
        if (what != ListNotification::SelectionChanged)
            return;
        columns.fill(*this);
        const ChoiceAction copy = columns.tell;
        copy(node);
    }

    // Where it is dropped and evaluated it opens the entry.
    bool getDragFlavors(MacDragItem& item) override
    {
        if (isContainer())
            return false;
        std::string name;
        for (const char letter : columns.index.shownName(node)) {
            if (letter == '"' || letter == '\\')
                name += '\\';
            name += letter;
        }
        item.addFlavor(Flavor::HelpTopic, "FrontEnd`HelpBrowserLookup[\"MasterIndex\", \"" + name + "\"]");
        return true;
    }

    HelpColumns& columns;
};

HelpColumns::HelpColumns(MacWindow* window, HelpIndex const& index, ChoiceAction chosen)
    : index(index), tell(std::move(chosen)), shown(FERef<MacBrowserView>::make(window, NRect{}))
{
    std::vector<FERef<NListItem>> top;
    for (const int category : index.below(HelpIndex::Top))
        top.emplace_back(&rowOf(category));
    shown->addItems(top);
    shown->setReadableName(NString(GetTextResourceString(TextResource::optionCategoryHelpAndDocumentation)));
}

HelpColumns::~HelpColumns()
{
    shown->removeAll();
}

HelpColumns::FunctionListItem& HelpColumns::rowOf(int node)
{
    FERef<FunctionListItem>& row = rows[node];
    if (!row)
        row = FERef<FunctionListItem>::make(*this, node);
    return *row;
}

void HelpColumns::fill(FunctionListItem& category)
{
    if (!category.isContainer() || std::exchange(category.isFilled, true))
        return;
    std::vector<FERef<NListItem>> inside;
    for (const int node : index.below(category.node))
        inside.emplace_back(&rowOf(node));
    shown->addItems(inside, &category);
}

int HelpColumns::chosen() const
{
    const std::vector<NListItem*> path = shown->selectionPath();
    return path.empty() ? HelpIndex::Top : static_cast<FunctionListItem&>(*path.back()).node;
}

void HelpColumns::choose(int node)
{
    std::vector<NListItem*> path;
    for (; node > HelpIndex::Top; node = index.parentOf(node))
        path.insert(path.begin(), &rowOf(node));
    for (NListItem* const row : path)
        fill(static_cast<FunctionListItem&>(*row));
    shown->setSelectionPath(path);
}
