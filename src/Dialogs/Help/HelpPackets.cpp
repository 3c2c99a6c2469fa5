#include "Dialogs/Help/HelpPackets.h"

#include "Dialogs/Help/HelpBrowser.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/HelpLookup.h"
#include "Notebook/Notebook.h"
#include "Options/PacketNumbers.h"
#include "Synaptor/LinkText.h"

namespace {

HelpBrowser& openBrowser(Notebook const* wanted = nullptr)
{
    HelpBrowser* browser = wanted ? HelpBrowser::find(wanted) : nullptr;
    if (!browser)
        browser = HelpBrowser::find();
    if (!browser)
        browser = HelpBrowser::make();
    if (!browser)
        throw NothingThere();
    browser->bringForward();
    return *browser;
}

void browserNotebook(PacketCall& call)
{
    Notebook* const notebook = FindHelpBrowser();
    if (!notebook)
        throw NothingThere();
    call.reply(NotebookReference(notebook));
}

// A notebook, then a category, an entry and a tag: one by one, or as a list. The entry alone will do.
void lookUp(PacketCall& call)
{
    constexpr std::size_t most = 3;
    ExprObject const* const first = call.nextArgument();
    const bool hasNotebook = first && !first->isAtom() && !first->isList();
    const FoundNotebook named = hasNotebook ? FindNotebookOf(call.argument().get(), call) : FoundNotebook();
    std::vector<std::string> texts;
    const auto add = [&](ExprObject const* text) {
        if (text->text() && texts.size() < most)
            texts.push_back(ToUTF8(DecodeLinkText(text->text())));
    };
    while (call.hasArgument()) {
        const ExprRef argument = call.argument();
        if (!argument->isList())
            add(argument.get());
        for (int i = 1; argument->isList() && i <= argument->length(); ++i)
            add(argument->part(i));
    }
    HelpBrowser& browser = openBrowser(named.notebook.get());
    const bool isFound = texts.size() == 1 ? browser.lookUp({}, texts.front())
                                           : texts.empty() || browser.lookUp(texts[0], texts[1]);
    if (call.packet == PacketCommand::HelpBrowserLookupReturnResult)
        call.reply(TruthExpr(isFound));
}

// The category whose rows the column shows; the first column has those at the top. None for no such column.
int categoryOfColumn(HelpBrowser const& browser, int column)
{
    HelpIndex const& index = browser.helpIndex();
    std::vector<int> way;
    for (int node = browser.columns().chosen(); node != HelpIndex::None; node = index.parentOf(node))
        way.insert(way.begin(), node);
    return column >= 0 && column < int(way.size()) ? way[std::size_t(column)] : HelpIndex::None;
}

void rowsOfColumn(PacketCall& call)
{
    HelpBrowser const& browser = openBrowser();
    HelpIndex const& index = browser.helpIndex();
    const int category = categoryOfColumn(browser, call.integer());
    if (category == HelpIndex::None)
        throw NothingThere();
    std::vector<ExprRef> names;
    for (const int node : index.below(category))
        names.push_back(TextExpr(index.shownName(node)));
    call.reply(MakeListExpr(std::span(names)));
}

void chooseRow(PacketCall& call)
{
    HelpBrowser& browser = openBrowser();
    HelpIndex const& index = browser.helpIndex();
    const int category = categoryOfColumn(browser, call.integer()), row = call.integer();
    const std::vector<int> below = category == HelpIndex::None ? std::vector<int>() : index.below(category);
    if (row < 1 || row > int(below.size()) || index.isSeparator(below[std::size_t(row) - 1]))
        return;
    const int chosen = below[std::size_t(row) - 1];
    browser.columns().choose(chosen);
    if (!index[chosen].isCategory())
        browser.showEntry(chosen);
}

// {file, key, tag of the cells, {categories…, name}} for each entry.
void allEntries(PacketCall& call)
{
    const std::shared_ptr<HelpIndex const> index = GetHelpBrowserIndex();
    std::vector<ExprRef> entries;
    for (int node = 1; index && node < index->size(); ++node) {
        HelpNode const& entry = (*index)[node];
        if (entry.flags & (HelpNode::Category | HelpNode::IndexTerm))
            continue;
        const bool isSeparator = index->isSeparator(node);
        std::vector<ExprRef> way;
        for (int at = isSeparator ? entry.parent : node; at != HelpIndex::Top; at = index->parentOf(at))
            way.insert(way.begin(), TextExpr(index->name(at)));
        const std::string_view tag = index->tag(node, HelpTag::Copy);
        if (isSeparator)
            entries.push_back(MakeListExpr(MakeSymbolExpr("Delimiter"), MakeSymbolExpr("None"),
                                           MakeSymbolExpr("None"), MakeListExpr(std::span(way))));
        else
            entries.push_back(MakeListExpr(TextExpr(index->fullPath(node)), TextExpr(index->key(node)),
                                           tag.empty() ? MakeSymbolExpr("None") : TextExpr(tag),
                                           MakeListExpr(std::span(way))));
    }
    call.reply(MakeListExpr(std::span(entries)));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::HelpBrowserNotebook, browserNotebook, 0, true},
    {PacketCommand::HelpBrowserLookup, lookUp},
    {PacketCommand::HelpBrowserLookupReturnResult, lookUp, 0, true},
    {PacketCommand::HelpBrowserGetListBoxList, rowsOfColumn, 1, true},
    {PacketCommand::HelpBrowserSetListBoxItem, chooseRow, 2},
    {PacketCommand::GetFunctionCategories, allEntries, 0, true},
};

}

void InitHelpPackets()
{
    AddPacketHandlers(Handlers);
}
