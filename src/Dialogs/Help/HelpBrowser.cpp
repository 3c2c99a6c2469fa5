#include "Dialogs/Help/HelpBrowser.h"

#include "Dialogs/Help/HelpPackets.h"
#include "Dialogs/Help/HelpPages.h"
#include "Dialogs/Help/HelpToolbar.h"
#include "Expressions/ParseExpr.h"
#include "Files/Opening/Documents.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/FindInNotebook.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/PageHistory.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Commands.h"
#include "Platform/Controls/DesktopControl.h"
#include "Platform/Dialogs/ErrorsDialog.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr FixCoord ColumnsHeight = 170 * FixCoordsPerPoint;

constexpr std::pair<StyleOption, StyleOption> PlaceOptions[] = {
    {StyleOption::WindowSize, StyleOption::HelpBrowserSettingsWindowSize},
    {StyleOption::WindowMargins, StyleOption::HelpBrowserSettingsWindowMargins}};

// Where the last one stood.
CellStyle* styleOfBrowser()
{
    const ExprRef options = ParseStringToExpr("{Saveable -> False, Editable -> False, WindowToolbars -> "
                                              "{\"EditBar\"}, WindowSize -> {725, 775}}");
    ExprObject const* const list = options.get();
    CellStyle* style = ReadCellStyleFromExprs({&list, 1}, CellStyleWithNothingSet(GetGlobalCellStyle()));
    for (auto const& [own, kept] : PlaceOptions)
        if (CellStyleSetsOption(GetGlobalCellStyle(), kept))
            style =
                SetCellStyleValue(style, own, CellStyleOptionValue(GetGlobalCellStyle(), kept)->written());
    return style;
}

void keepPlace(Notebook& notebook)
{
    CellStyle* global = GetGlobalCellStyle();
    for (auto const& [own, kept] : PlaceOptions)
        global = SetCellStyleValue(global, kept, CellStyleOptionValue(notebook.ownStyle(), own)->written());
    if (global != GetGlobalCellStyle())
        ApplyGlobalOptionChanges(global);
}

// Link text with a line each for the top category, the entry and the tag that is selected, then the entry's
// place in the index: many have the same name.
std::string linkOf(HelpIndex const& index, int entry)
{
    const bool isTerm = index[entry].flags & HelpNode::IndexTerm;
    std::string link(isTerm ? "MasterIndex" : index.name(index.topCategoryOf(entry)));
    link.append("\n").append(index.key(entry)).append("\n");
    link.append(isTerm ? std::string_view() : index.tag(entry, HelpTag::Find));
    return EncodeLinkText(FromUTF8(link.append("\n").append(std::to_string(entry))));
}

// The index may be another one by now.
int entryOfLink(HelpIndex const& index, std::string_view link)
{
    const std::size_t place = link.rfind('\n') + 1, name = link.find('\n') + 1;
    int entry = HelpIndex::None;
    std::from_chars(link.data() + place, link.data() + link.size(), entry);
    const bool isSame = entry > HelpIndex::Top && entry < index.size() && linkOf(index, entry) == link;
    return isSame ? entry
                  : index.find(ToUTF8(DecodeLinkText(link.substr(name, link.find('\n', name) - name))));
}

std::string titleFor(std::string_view label)
{
    const std::string help = GetTextResourceString(TextResource::inspectorHelpLabel);
    return label.empty() ? help : help + ": " + std::string(label);
}

}

HelpBrowser::HelpBrowser(std::shared_ptr<HelpIndex const> index, Notebook& page, HelpToolbar& tools)
    : index(std::move(index)), page(page), tools(tools),
      shownColumns(CountedRef<HelpColumns>::make(page.window(), *this->index, [this](int node) {
          if (!(*this->index)[node].isCategory())
              showEntry(node);
      }))
{}

HelpBrowser::~HelpBrowser()
{
    ForgetHelpFiles();
}

HelpBrowser* HelpBrowser::make()
{
    std::shared_ptr<HelpIndex const> index = GetHelpBrowserIndex();
    if (!index)
        return nullptr;
    LiveOwner<Notebook> notebook = LiveOwner<Notebook>::make();
    notebook->fileKind = Notebook::FileKind::Help;
    notebook->isCopy = true;
    notebook->setOwnStyle(
        SetCellStyleString(styleOfBrowser(), StyleOption::WindowTitle, titleFor({}).c_str()));
    notebook->setModified(false);
    auto& window = static_cast<NotebookWindow&>(*ShowNotebook(std::move(notebook), false));
    const auto tools = CountedRef<HelpToolbar>::make(std::move(index), *window.notebook());
    window.setTools(CountedRef<NotebookToolbar>(tools));
    return &tools->browser();
}

HelpBrowser* HelpBrowser::find(Notebook const* notebook)
{
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | HiddenWindowsToo))
        if (auto* const tools = dynamic_cast<HelpToolbar*>(window->toolbar());
            tools && (!notebook || window->notebook() == notebook))
            return &tools->browser();
    return nullptr;
}

Notebook* HelpBrowser::notebook() const
{
    return page.get();
}

void HelpBrowser::closeAll()
{
    while (HelpBrowser const* const open = find())
        if (!CloseNotebook(*open->notebook()))
            return;
}

void HelpBrowser::placeColumns()
{
    const bool isShown =
        GetCellStyleBool(GetGlobalCellStyle(), StyleOption::HelpBrowserSettingsShowCategories);
    if (page && std::exchange(areColumnsShown, isShown) != isShown)
        static_cast<NotebookWindow*>(page->window())
            ->setViewAbove(CountedRef<DesktopView>(&columns().view()), isShown ? ColumnsHeight : 0);
}

void HelpBrowser::bringForward()
{
    if (!page)
        return;
    DesktopWindow* const window = page->window();
    const bool isNew = !window->isVisible();
    window->setVisible(true);
    window->select();
    if (isNew && tools.field())
        window->setFocus(tools.field());
}

int HelpBrowser::findEntry(std::string_view category, std::string_view text) const
{
    const int named = category.empty() ? HelpIndex::None : index->findTopCategory(category);
    const int chosen = named == HelpIndex::None ? index->topCategoryOf(columns().chosen()) : named;
    const int found = chosen == HelpIndex::None ? HelpIndex::None : index->find(text, chosen);
    const bool looksEverywhere = index->looksEverywhere || chosen == HelpIndex::None;
    return found == HelpIndex::None && looksEverywhere ? index->find(text) : found;
}

void HelpBrowser::chooseWhileTyping(std::string_view text)
{
    if (const int found = findEntry({}, text); found != HelpIndex::None)
        columns().choose(found);
}

bool HelpBrowser::lookUp(std::string_view category, std::string_view text)
{
    int found = findEntry(category, text);
    if (found == HelpIndex::None && text.ends_with('`'))
        found = findEntry("AddOns", text);
    if (found == HelpIndex::None)
        found = findEntry("MasterIndex", text);
    if (found == HelpIndex::None)
        found = index->findByWords(text);
    if (found != HelpIndex::None)
        return showEntry(found);
    found = FindHelpPageSaying(*index, text);
    if (found == HelpIndex::None) {
        ReportError(TextResource::tokenNotFoundInHelpBrowser);
        return false;
    }
    const LiveRef<Notebook> shown = page;
    if (!showEntry(found))
        return false;
    for (std::string const& word : WordsOfQuestion(text))
        if (shown && FindInNotebook(*shown, {.text = FromUTF8(word), .ignoresCase = true})) {
            shown->display->scrollToSelection();
            break;
        }
    return true;
}

bool HelpBrowser::showEntry(int entry)
{
    const CountedRef<HelpBrowser> held(this);
    if (!page)
        return false;
    PageHistory& history = page->history();
    history.recordPlace();
    if (!showPage(entry))
        return false;
    WithdrawReport(TextResource::tokenNotFoundInHelpBrowser);
    history.addPage(linkOf(*index, entry));
    keepPlace(*page);
    tools.update(*page);
    return true;
}

bool HelpBrowser::showPage(int entry)
{
    const std::shared_ptr<HelpIndex const> shown = index;
    const std::string label(shown->key(entry));
    if (!ShowHelpPage(page, *shown, entry, titleFor(label)) || shown != index)
        return false;
    if (DesktopControl* const field = tools.field())
        field->setText(FromUTF8(label));
    if (columns().chosen() != entry)
        columns().choose(entry);
    return true;
}

bool HelpBrowser::showFirstPage()
{
    if (columns().chosen() != HelpIndex::Top)
        return true;
    for (const int category : index->below(HelpIndex::Top))
        if (const int first = index->entryBeside(category, true); first != HelpIndex::None) {
            const bool isShown = showEntry(first);
            if (DesktopControl* const field = tools.field())
                field->setText({}); // for what will be looked up
            return isShown;
        }
    return true;
}

void HelpBrowser::showEntryBeside(bool isForward)
{
    const int next = index->entryBeside(columns().chosen(), isForward);
    if (next != HelpIndex::None)
        showEntry(next);
}

bool HelpBrowser::showLink(Notebook& notebook, std::string const& link)
{
    const CountedRef<HelpBrowser> browser(find(&notebook));
    const int entry = browser ? entryOfLink(*browser->index, link) : HelpIndex::None;
    if (entry == HelpIndex::None || !browser->showPage(entry))
        return false;
    browser->tools.update(notebook);
    return true;
}

bool OpenHelpBrowser(std::string_view text, bool alwaysNew)
{
    HelpBrowser* browser = alwaysNew ? nullptr : HelpBrowser::find();
    if (!browser)
        browser = HelpBrowser::make();
    if (!browser)
        return false;
    browser->bringForward();
    if (text.empty())
        return browser->showFirstPage();
    if (browser->lookUp({}, text))
        return true;
    browser->showFirstPage(); // an empty one helps nobody
    return false;
}

static bool openBrowser(CommandCall& call)
{
    char const* const text = call.record.argument ? call.record.argument->text() : nullptr;
    return text ? OpenHelpBrowser(ToUTF8(String(text))) : OpenHelpBrowser({}, true);
}

static bool rebuildIndex(CommandCall&)
{
    HelpBrowser::closeAll();
    return GetHelpBrowserIndex(true) != nullptr;
}

void InitHelpBrowser()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::NewHelpBrowser, openBrowser},
        {CommandOrOption::RebuildHelpIndex, rebuildIndex},
    };
    AddCommandHandlers(Handlers);
    SetLinkedPages(HelpBrowser::showLink);
    InitHelpPackets();
}
