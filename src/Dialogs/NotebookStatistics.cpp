#include "Dialogs/NotebookStatistics.h"

#include "Cells/CellContent.h"
#include "Files/WriteCell.h"
#include "Notebook/Notebook.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <algorithm>
#include <string_view>

namespace {

namespace Item = NotebookStatisticsItem;
using enum StyleOption;

struct Size
{
    int cells = 0;
    std::size_t inFile = 0, inMemory = 0;
};

// The first of the three items that show a size.
int groupOf(Cell const& cell)
{
    struct Group
    {
        std::string_view style;
        int item;
    };
    constexpr Group Groups[] = {{"Input", Item::InputCells},
                                {"Output", Item::OutputCells},
                                {"Message", Item::OutputCells},
                                {"Print", Item::OutputCells},
                                {"Graphics", Item::GraphicsCells}};
    const std::string_view name = cell.styleName ? cell.styleName : "";
    auto const found = std::ranges::find(Groups, name, &Group::style);
    return found == std::end(Groups) ? int(Item::OtherCells) : found->item;
}

class NotebookStatisticsDialog final : public ItemDialog
{
public:
    explicit NotebookStatisticsDialog(Notebook& notebook)
        : ItemDialog(DialogID::NotebookStatistics), notebook(notebook)
    {}

private:
    bool fillItems(bool) override
    {
        updateItems(true);
        return true;
    }

    bool itemUsed(int used, bool) override
    {
        CellStyle* const settings = GetGlobalCellStyle();
        if (used == Item::WholeNotebook || used == Item::VisibleCells)
            ApplyGlobalOptionChanges(
                SetCellStyleBool(settings, NotebookStatisticsSettingsDomain, used == Item::VisibleCells));
        else if (used == Item::IncludeShared)
            ApplyGlobalOptionChanges(SetCellStyleBool(settings, NotebookStatisticsSettingsIncludeSharedData,
                                                      item(used).value() != 0));
        updateItems(true);
        return used == Item::Close || used == CancelItem;
    }

    void updateItems(bool) override
    {
        if (!notebook)
            return;
        CellStyle const* const settings = GetGlobalCellStyle();
        const bool isVisibleOnly = GetCellStyleBool(settings, NotebookStatisticsSettingsDomain);
        const bool showsShared = GetCellStyleBool(settings, NotebookStatisticsSettingsIncludeSharedData);
        item(isVisibleOnly ? Item::VisibleCells : Item::WholeNotebook).setValue(1);
        item(Item::IncludeShared).setValue(showsShared);
        setItemVisible(Item::Styles, showsShared);
        setItemVisible(Item::Fonts, showsShared);
        showNumber(Item::Styles, StyleTablesMemory());
        showNumber(Item::Fonts, FontTablesMemory());
        count(isVisibleOnly);
    }

    void count(bool isVisibleOnly)
    {
        std::map<int, Size> sizes = {{Item::Cells, {}},
                                     {Item::OtherCells, {}},
                                     {Item::InputCells, {}},
                                     {Item::OutputCells, {}},
                                     {Item::GraphicsCells, {}}};
        std::size_t postScript = 0, caches = 0, tags = 0;
        for (Cell& cell : notebook->cells) {
            if (isVisibleOnly && cell.isHidden)
                continue;
            const std::size_t inMemory = cell.content ? cell.content->dataSize() : 0;
            const std::size_t inFile = cell.stored ? cell.stored.length : WriteCellText(cell).size();
            for (const int group : {int(Item::Cells), groupOf(cell)}) {
                ++sizes[group].cells;
                sizes[group].inFile += inFile;
                sizes[group].inMemory += inMemory;
            }
            if (cell.type == CellType::PostScript)
                postScript += inMemory;
            if (ExprObject const* const picture = UnknownRuleValue(cell.ownStyle(), "ImageCache"))
                caches += std::size_t(picture->byteSize());
            for (std::string const& tag : cell.tags)
                tags += tag.size();
        }
        for (auto const& [first, size] : sizes) {
            showNumber(first, std::size_t(size.cells));
            showNumber(first + 1, size.inFile);
            showNumber(first + 2, size.inMemory);
        }
        showNumber(Item::PostScript, postScript);
        showNumber(Item::ImageCaches, caches);
        showNumber(Item::CellData, tags);
    }
    void showNumber(int number, std::size_t value)
    {
        const std::string text = std::to_string(value);
        item(number).setText(std::u16string(text.begin(), text.end()));
    }

    LiveRef<Notebook> const notebook;
};

}

bool OpenNotebookStatistics(Notebook& notebook)
{
    ItemDialog::Request request;
    request.owner = notebook.window();
    request.geometry.margins = StyleOption::NotebookStatisticsSettingsWindowMargins;
    return ItemDialog::create(CountedRef<NotebookStatisticsDialog>::make(notebook), request);
}
