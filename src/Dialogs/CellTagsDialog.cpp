#include "Dialogs/CellTagsDialog.h"

#include "Dialogs/TagPicker.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/Notebook.h"
#include "Notebook/SelectionProtection.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Synaptor/LinkText.h"

#include <algorithm>

namespace {

namespace Item = CellTagsItem;

constexpr auto LastTags = StyleOption::EditCellTagsSettingsCellTags;

// As the field had them.
void keepText(std::u16string_view text)
{
    const std::string kept = EncodeLinkText(text);
    if (kept != GetCellStyleString(GetGlobalCellStyle(), LastTags))
        ApplyGlobalOptionChanges(SetCellStyleString(GetGlobalCellStyle(), LastTags, kept.c_str()));
}

class CellTagsDialog final : public ItemDialog
{
public:
    explicit CellTagsDialog(Notebook& notebook) : ItemDialog(DialogID::CellTags), notebook(notebook) {}

protected:
    bool fillItems(bool) override
    {
        showTags();
        selectField(DecodeLinkText(GetCellStyleString(GetGlobalCellStyle(), LastTags)));
        return true;
    }
    void updateItems(bool) override { showTags(); }

    bool itemUsed(int used, bool isDoubleClick) override
    {
        switch (used) {
        case Item::Add:
        case Item::Remove:
            changeTags(TagsFromText(item(Item::Tags).text().view()), used == Item::Add);
            return false;
        case Item::TagsOfCells:
            takeTag(ofCells, Item::TagsOfCells, Item::TagsInNotebook, isDoubleClick);
            return false;
        case Item::TagsInNotebook:
            takeTag(inNotebook, Item::TagsInNotebook, Item::TagsOfCells, isDoubleClick);
            return false;
        default:
            return used == Item::Close || used == CancelItem;
        }
    }

private:
    void showTags()
    {
        if (!notebook)
            return;
        ShowTags(item(Item::TagsOfCells), ofCells, CollectSelectedCellTags(*notebook));
        std::vector<std::string> all = CollectCellTags(*notebook);
        std::ranges::sort(all);
        ShowTags(item(Item::TagsInNotebook), inNotebook, std::move(all));
    }
    void selectField(std::u16string_view text)
    {
        item(Item::Tags).setText(text);
        editItem(Item::Tags);
    }

    // A double click takes it from the cells, or gives it to them.
    void takeTag(std::vector<std::string> const& tags, int list, int other, bool isDoubleClick)
    {
        item(other).setValue(0);
        const int row = item(list).value();
        if (row < 1 || row > int(tags.size()))
            return;
        const std::vector<std::string> chosen = {tags[std::size_t(row - 1)]};
        item(Item::Tags).setText(TagsToText(chosen));
        if (isDoubleClick)
            changeTags(chosen, list == Item::TagsInNotebook);
    }
    void changeTags(std::vector<std::string> const& tags, bool isAdding)
    {
        if (!notebook || tags.empty())
            return;
        if (SelectedCells(*notebook).empty())
            return ReportError(TextResource::noTargetForChange);
        if (IsSelectionProtected(*notebook, SelectionChange::Edit) || !notebook)
            return;
        {
            const std::vector<Cell*> cells = SelectedCells(*notebook);
            CellListEdit edit(*notebook);
            CommandProgress progress(cells.size());
            for (Cell* const cell : cells) {
                if (!progress.goesOn())
                    break;
                std::vector<std::string> before = cell->tags;
                if ((isAdding ? AddCellTags : RemoveCellTags)(*cell, tags))
                    edit.tagsChanged(*cell, std::move(before));
            }
        }
        keepText(TagsToText(tags));
        showTags();
        selectField(TagsToText(tags));
    }

    LiveRef<Notebook> const notebook;
    std::vector<std::string> ofCells, inNotebook; // as the lists show them
};

}

bool OpenCellTagsDialog(Notebook& notebook)
{
    ItemDialog::Request request;
    request.owner = notebook.window();
    request.geometry.margins = StyleOption::EditCellTagsSettingsWindowMargins;
    return ItemDialog::create(CountedRef<CellTagsDialog>::make(notebook), request);
}

std::vector<std::string> TagsFromText(std::u16string_view text)
{
    std::vector<std::string> tags;
    std::u16string tag;
    std::size_t inQuotes = 0; // what ends there keeps its blanks
    bool isQuoted = false;
    const auto finish = [&] {
        while (tag.size() > inQuotes && tag.back() == ' ')
            tag.pop_back();
        if (!tag.empty())
            tags.push_back(EncodeLinkText(tag));
        tag.clear();
        inQuotes = 0;
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char16_t character = text[i];
        if (character == u'"') {
            isQuoted = !isQuoted;
            inQuotes = tag.size();
        } else if (isQuoted && character == u'\\' && i + 1 < text.size()) {
            tag += text[++i];
        } else if (!isQuoted && character == u',') {
            finish();
        } else if (isQuoted || character != u' ' || !tag.empty()) {
            tag += character;
        }
    }
    finish();
    return tags;
}

std::u16string TagsToText(std::vector<std::string> const& tags)
{
    std::u16string text;
    for (std::string const& tag : tags) {
        const std::u16string characters = DecodeLinkText(tag);
        if (!text.empty())
            text += u", ";
        const bool needsQuotes = characters.find_first_of(u",\"") != characters.npos ||
                                 characters.starts_with(u' ') || characters.ends_with(u' ');
        if (!needsQuotes) {
            text += characters;
            continue;
        }
        text += u'"';
        for (const char16_t character : characters) {
            if (character == u'"' || character == u'\\')
                text += u'\\';
            text += character;
        }
        text += u'"';
    }
    return text;
}
