#include "Dialogs/Help/HelpColumns.h"

#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Resources/TextResources.h"

#include <algorithm>

class HelpColumns::HelpColumnRow final : public ListItem
{
public:
    HelpColumnRow(HelpColumns& columns, int node) : node(node), columns(columns)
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
        setColumnIcon(ListColumnTag, CountedRef<DesktopIcon>::make(isCategory ? "folder" : "text-x-generic"));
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
    bool getExchangeFormats(ExchangedItem& item) override
    {
        if (isContainer())
            return false;
        std::string name;
        for (const char letter : columns.index.shownName(node)) {
            if (letter == '"' || letter == '\\')
                name += '\\';
            name += letter;
        }
        item.addFormat(ExchangeFormat::HelpTopic,
                       "FrontEnd`HelpBrowserLookup[\"MasterIndex\", \"" + name + "\"]");
        return true;
    }

    HelpColumns& columns;
};

HelpColumns::HelpColumns(DesktopWindow* window, HelpIndex const& index, ChoiceAction chosen)
    : index(index), tell(std::move(chosen)), shown(CountedRef<DesktopColumnView>::make(window, Rect{}))
{
    std::vector<CountedRef<ListItem>> top;
    for (const int category : index.below(HelpIndex::Top))
        top.emplace_back(&rowOf(category));
    shown->addItems(top);
    shown->setReadableName(String(GetTextResourceString(TextResource::optionCategoryHelpAndDocumentation)));
}

HelpColumns::~HelpColumns()
{
    shown->removeAll();
}

HelpColumns::HelpColumnRow& HelpColumns::rowOf(int node)
{
    CountedRef<HelpColumnRow>& row = rows[node];
    if (!row)
        row = CountedRef<HelpColumnRow>::make(*this, node);
    return *row;
}

void HelpColumns::fill(HelpColumnRow& category)
{
    if (!category.isContainer() || std::exchange(category.isFilled, true))
        return;
    std::vector<CountedRef<ListItem>> inside;
    for (const int node : index.below(category.node))
        inside.emplace_back(&rowOf(node));
    shown->addItems(inside, &category);
}

int HelpColumns::chosen() const
{
    const std::vector<ListItem*> path = shown->selectionPath();
    return path.empty() ? HelpIndex::Top : static_cast<HelpColumnRow&>(*path.back()).node;
}

void HelpColumns::choose(int node)
{
    std::vector<ListItem*> path;
    for (; node > HelpIndex::Top; node = index.parentOf(node))
        path.insert(path.begin(), &rowOf(node));
    for (ListItem* const row : path)
        fill(static_cast<HelpColumnRow&>(*row));
    shown->setSelectionPath(path);
}
