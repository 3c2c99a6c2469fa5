#include "Dialogs/ListEditor.h"

#include "Cells/CellStyles.h"
#include "Dialogs/Lists/EntryDialog.h"
#include "Dialogs/Lists/KernelSettings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Kernel.h"
#include "Menus/MenuBar.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookWindows.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Platform/Dialogs/DialogTable.h"
#include "Resources/Paths.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

using Entries = std::vector<ExprRef>;
using enum EntryPart;

constexpr EntryField OneText[] = {{BoxFormItem::Name, Text}};
constexpr EntryField OneExpression[] = {{BoxFormItem::Name, Expression}};
constexpr EntryField OnePlace[] = {{FolderEntryItem::Place, File}};
constexpr EntryField TwoTexts[] = {{NewElementItem::First, Text, 1}, {NewElementItem::Second, Text, 2}};
constexpr EntryField TextAndStyle[] = {{NewRuleItem::Name, Text, 1}, {NewRuleItem::Value, Expression, 2}};
constexpr EntryField TextRule[] = {{NewRuleItem::Name, Text, 1}, {NewRuleItem::Value, Text, 2}};
constexpr EntryField ExpressionRule[] = {{NewRuleItem::Name, Text, 1}, {NewRuleItem::Value, Expression, 2}};
constexpr EntryField FontFacts[] = {
    {FontPropertiesItem::Font, Text, 1},
    {FontPropertiesItem::Serifs, State, 0, 0, "FontSerifed"},
    {FontPropertiesItem::Monospaced, State, 0, 0, "FontMonospaced"},
    {FontPropertiesItem::Family, Font, 0, 0, "FontFamily"},
};
constexpr EntryField FontRule[] = {{FontSubstitutionItem::Font, Text, 1},
                                   {FontSubstitutionItem::Substitute, Font, 2}};
constexpr EntryField MenuFile[] = {
    {FavoriteFileItem::Name, Text, 1},
    {FavoriteFileItem::File, Text, 2, 1},
    {FavoriteFileItem::ShowInMenu, Switch, 2, 2},
    {FavoriteFileItem::OpenAtStart, Switch, 2, 3},
    {FavoriteFileItem::CountAsRecent, Switch, 2, 4},
};

class FontSubstitutionsDialog final : public EntryDialog
{
public:
    FontSubstitutionsDialog(ExprRef const& entry, std::string title)
        : EntryDialog(DialogID::FontSubstitution, FontRule, entry, std::move(title)), original(entry)
    {}

private:
    bool fillItems(bool isNew) override
    {
        char const* const substitute = entry->text(2);
        item(substitute && *substitute ? FontSubstitutionItem::Replace : FontSubstitutionItem::UseFont)
            .setValue(1);
        return EntryDialog::fillItems(isNew);
    }
    void use(int used) override
    {
        if (used == FontSubstitutionItem::Substitute)
            item(FontSubstitutionItem::Replace).setValue(1);
        if (used == FontSubstitutionItem::Replace)
            entry = original;
        if (used != FontSubstitutionItem::UseFont)
            return;
        item(FontSubstitutionItem::Substitute).setValue(0);
        entry = ExprReplacePart(original, 2, MakeStringExpr(""));
    }

    ExprRef const original;
};

template <ChooserDialog::Purpose purpose>
class PlaceDialog final : public EntryDialog
{
public:
    PlaceDialog(ExprRef const& entry, std::string title)
        : EntryDialog(DialogID::FolderEntry, OnePlace, entry, std::move(title))
    {}

private:
    bool fillItems(bool isNew) override
    {
        if (purpose == ChooserDialog::Open)
            setItemLabel(FolderEntryItem::Place, String(u"File:"));
        return EntryDialog::fillItems(isNew);
    }
    void use(int used) override
    {
        if (used != FolderEntryItem::Browse)
            return;
        constexpr TextResource title = purpose == ChooserDialog::Open ? TextResource::chooseFileTitle
                                                                      : TextResource::chooseDirectoryTitle;
        ChooserDialog dialog{
            .purpose = purpose, .title = String(GetTextResourceString(title)), .parent = this};
        if (dialog.run())
            item(FolderEntryItem::Place).setText(FromUTF8(dialog.paths.front()));
    }
};

class FavoriteFilesDialog final : public EntryDialog
{
public:
    FavoriteFilesDialog(ExprRef const& entry, std::string title)
        : EntryDialog(DialogID::FavoriteFile, MenuFile, entry, std::move(title))
    {}

private:
    bool fillItems(bool isNew) override
    {
        EntryDialog::fillItems(isNew);
        if (item(FavoriteFileItem::File).text().isEmpty())
            browse();
        return true;
    }
    void use(int used) override
    {
        if (used == FavoriteFileItem::Browse)
            browse();
    }
    void browse()
    {
        ChooserDialog dialog{.title = String(GetTextResourceString(TextResource::locateFileTitle)),
                             .parent = this};
        if (!dialog.run())
            return;
        item(FavoriteFileItem::Name).setText(FromUTF8(FileDisplayName(dialog.paths.front())));
        item(FavoriteFileItem::File).setText(FromUTF8(dialog.paths.front()));
        editItem(FavoriteFileItem::Name);
    }
};

template <DialogID dialog, auto const& fields>
ExprRef edit(ExprRef const& entry, Entries const&, std::string const& title)
{
    return CountedRef<EntryDialog>::make(dialog, fields, entry, title)->run();
}
template <class Dialog>
ExprRef edit(ExprRef const& entry, Entries const&, std::string const& title)
{
    return CountedRef<Dialog>::make(entry, title)->run();
}

bool isText(ExprObject const& entry)
{
    return entry.isSymbolOrString();
}
bool isRuleOfTexts(ExprObject const& entry)
{
    return entry.isRule() && entry.text(1) && entry.text(2);
}
bool isNamedRule(ExprObject const& entry)
{
    return entry.isRule() && entry.text(1);
}
bool isMenuFile(ExprObject const& entry)
{
    return isNamedRule(entry) && entry.part(2)->isListOf(4);
}

struct ListKind
{
    OptionValueType type;
    char const* begin; // a new entry
    bool (*isEntry)(ExprObject const& entry);
    ExprRef (*edit)(ExprRef const& entry, Entries const& others, std::string const& title);
};

using Type = OptionValueType;

constexpr ListKind Kinds[] = {
    {Type::StringList, "\"x\"", isText, edit<DialogID::BoxForm, OneText>},
    {Type::KeywordStringList, "\"x\"", isText, edit<DialogID::BoxForm, OneText>},
    {Type::FormatTypeList, "\"x\"", isText, edit<DialogID::BoxForm, OneText>},
    {Type::FileNameList, "\"\"", [](ExprObject const&) { return true; },
     edit<PlaceDialog<ChooserDialog::ChooseFolder>>},
    {Type::ColorList, "GrayLevel[1]", [](ExprObject const&) { return true; },
     edit<DialogID::BoxForm, OneExpression>},
    {Type::StringPairList, "{\"x\", \"y\"}",
     [](ExprObject const& entry) { return entry.isListOf(2) && entry.text(1) && entry.text(2); },
     edit<DialogID::NewElement, TwoTexts>},
    {Type::StringRuleList, "\"x\" -> \"y\"", isRuleOfTexts, edit<DialogID::NewRule, TextRule>},
    {Type::RuleList, "\"x\" -> y", isNamedRule, edit<DialogID::NewRule, ExpressionRule>},
    {Type::FontSubstitutionList, "\"x\" -> \"\"", isRuleOfTexts, edit<FontSubstitutionsDialog>},
    {Type::FontPropertyList, "\"x\" -> {}", isNamedRule, edit<DialogID::FontProperties, FontFacts>},
    {Type::FileMenuList, "\"\" -> {\"\", True, False, False}", isMenuFile, edit<FavoriteFilesDialog>},
    {Type::EvaluatorList, "\"Kernel\" -> {}", isNamedRule,
     [](ExprRef const& entry, Entries const& others, std::string const&) {
         return RunEditKernelDialog(entry, others);
     }},
};

// Written without braces around each word and its style.
constexpr ListKind StyledWords = {Type::Expression, "{\"x\", {FontSlant -> \"Italic\"}}",
                                  [](ExprObject const& entry) { return entry.isListOf(2) && entry.text(1); },
                                  edit<DialogID::NewRule, TextAndStyle>};

constexpr ListKind Files = {Type::FileNameList, "\"\"", [](ExprObject const&) { return true; },
                            edit<PlaceDialog<ChooserDialog::Open>>};

ListKind const* kindOf(CommandOrOption option)
{
    if (option == CommandOrOption::AutoOpenNotebooks || option == CommandOrOption::AutoOpenPalettes)
        return &Files;
    if (option == CommandOrOption::AutoStyleWords)
        return &StyledWords;
    auto const found = std::ranges::find(Kinds, CommandValueType(option), &ListKind::type);
    return found == std::end(Kinds) ? nullptr : found;
}

// What finds it among the others: the left side of a rule, the first of a pair.
String nameOf(ExprObject const& entry)
{
    const bool isPair = entry.isRule() || entry.isListOf(2);
    if (entry.hasHead("FrontEnd`FileName"))
        return PathOfEntry(&entry);
    return ExprToUnicode(isPair ? entry.part(1) : &entry);
}

Entries entriesOf(ListKind const& kind, ExprObject const* list)
{
    Entries entries = ArgumentsOf(list);
    if (&kind != &StyledWords)
        return entries;
    // A last word without a style would put those added behind it out of step.
    if (entries.size() % 2 != 0)
        entries.push_back(MakeListExpr(std::span<ExprRef>()));
    Entries pairs;
    for (std::size_t i = 0; i < entries.size(); i += 2)
        pairs.push_back(MakeListExpr(entries[i], entries[i + 1]));
    return pairs;
}

ExprRef listOf(ListKind const& kind, Entries entries)
{
    if (&kind != &StyledWords)
        return MakeListExpr(std::span(entries));
    Entries words;
    for (ExprRef const& pair : entries)
        words.insert(words.end(), {pair->part(1), pair->part(2)});
    return MakeListExpr(std::span(words));
}

// Those that are there without the user, and can't be removed.
std::vector<ExprRef> builtInEntries(ListKind const& kind, CommandOrOption option)
{
    if (kind.type == Type::EvaluatorList)
        return {MakeRuleExpr(MakeStringExpr(GetTextResourceString(TextResource::defaultEvaluatorName)),
                             MakeListExpr(std::span<ExprRef>()))};
    return kind.type == Type::FormatTypeList
               ? ArgumentsOf(CellStyleOptionValue(GetBaseCellStyle(), option)->written())
               : std::vector<ExprRef>();
}

class ListEditor final : public ItemDialog
{
public:
    ListEditor(CommandOrOption option, ListKind const& kind, Entries entries)
        : ItemDialog(DialogID::Properties), kind(kind),
          title(kind.type == Type::EvaluatorList ? GetTextResourceString(TextResource::optionCategoryKernels)
                                                 : CommandOwnName(option)),
          builtIn(builtInEntries(kind, option)), entries(std::move(entries))
    {}

    ExprRef list() const { return listOf(kind, entries); }
    // What one is called now that had this name.
    String newNameOf(String name) const
    {
        for (auto const& [before, after] : renamed)
            if (name == before)
                name = after;
        return name;
    }
    // Not when it was removed, or is always there. Another one may have the name now.
    bool isRenamed(String const& name) const
    {
        return !isIn(builtIn, name) && newNameOf(name) != name && hasEntry(newNameOf(name));
    }
    String nameNow(String const& name) const { return isRenamed(name) ? newNameOf(name) : name; }
    bool isKept = false;

private:
    bool fillItems(bool) override
    {
        setTitle(String(title));
        if (kind.type == Type::EvaluatorList)
            setItemLabel(PropertiesItem::Entries, String(title + ":"));
        show(0);
        setFocus(&item(PropertiesItem::Entries));
        return true;
    }

    bool itemUsed(int used, bool isDoubleClick) override
    {
        switch (used) {
        case PropertiesItem::OK:
            return isKept = true;
        case PropertiesItem::Cancel:
        case CancelItem:
            return true;
        case PropertiesItem::Add:
            add();
            break;
        case PropertiesItem::Edit:
            editChosen();
            break;
        case PropertiesItem::Remove:
            removeChosen();
            break;
        case PropertiesItem::Entries:
            if (isDoubleClick && item(PropertiesItem::Edit).isEnabled())
                editChosen();
            enableButtons();
            break;
        }
        return false;
    }

    // Of a built-in entry that the list does not hold itself, -1.
    struct Row
    {
        ExprRef entry;
        int place;
        bool isBuiltIn;
    };
    std::vector<Row> rows() const
    {
        std::vector<Row> all;
        for (ExprRef const& entry : builtIn)
            if (!isIn(entries, nameOf(*entry)))
                all.push_back({entry, -1, true});
        for (std::size_t i = 0; i < entries.size(); ++i)
            all.push_back({entries[i], int(i), isIn(builtIn, nameOf(*entries[i]))});
        return all;
    }
    std::optional<Row> chosen() const
    {
        const int row = item(PropertiesItem::Entries).value();
        return row > 0 ? std::optional(rows()[std::size_t(row) - 1]) : std::nullopt;
    }

    static bool isIn(Entries const& list, String const& name)
    {
        return std::ranges::any_of(list, [&](ExprRef const& entry) { return nameOf(*entry) == name; });
    }
    bool hasEntry(String const& name) const { return isIn(entries, name) || isIn(builtIn, name); }

    void show(int row)
    {
        std::vector<ControlItem> items;
        for (Row const& each : rows()) {
            String name = nameOf(*each.entry);
            if (std::string const* const localized = GetResourceMapString(name.toLinkText()))
                name.append(u" (").append(String(*localized)).append(u")");
            if (each.isBuiltIn)
                name.append(u"*");
            items.push_back({name});
        }
        item(PropertiesItem::Entries).setItems(items);
        item(PropertiesItem::Entries).setValue(std::min(row, int(items.size())));
        enableButtons();
    }
    void enableButtons()
    {
        const std::optional<Row> row = chosen();
        item(PropertiesItem::Edit).setEnabled(row && kind.isEntry(*row->entry));
        item(PropertiesItem::Remove).setEnabled(row && !row->isBuiltIn);
    }

    ExprRef edited(ExprRef const& entry)
    {
        std::vector<ExprRef> others;
        for (Row const& row : rows())
            if (!(row.entry == entry))
                others.push_back(row.entry);
        setFocus(&item(PropertiesItem::Entries)); // so that Return is OK, and not this button once more
        return kind.edit(entry, others, title);
    }
    void add()
    {
        const ExprRef entry = edited(kind.type == Type::EvaluatorList ? NewKernelEntry(freeName())
                                                                      : ParseStringToExpr(kind.begin));
        if (!entry)
            return;
        entries.push_back(entry);
        show(int(rows().size()));
    }
    ExprRef freeName() const
    {
        const std::vector<Row> taken = rows();
        String name;
        const auto isName = [&](Row const& row) { return nameOf(*row.entry) == name; };
        for (int number = 1; number == 1 || std::ranges::any_of(taken, isName); ++number)
            name = String(u"Kernel " + std::u16string(String(number, 10).view()));
        return MakeStringExprFromUnicode(name);
    }
    void editChosen()
    {
        const std::optional<Row> row = chosen();
        const ExprRef entry = row ? edited(row->entry) : nullptr;
        if (!entry || entry == row->entry)
            return;
        if (row->place >= 0)
            entries[std::size_t(row->place)] = entry;
        else
            entries.push_back(entry);
        if (nameOf(*entry) != nameOf(*row->entry))
            renamed.emplace_back(nameOf(*row->entry), nameOf(*entry));
        show(item(PropertiesItem::Entries).value());
    }
    void removeChosen()
    {
        const std::optional<Row> row = chosen();
        if (!row || row->place < 0)
            return;
        entries.erase(entries.begin() + row->place);
        renamed.emplace_back(nameOf(*row->entry), u"Automatic");
        show(item(PropertiesItem::Entries).value());
    }

    ListKind const& kind;
    std::string const title;
    std::vector<ExprRef> const builtIn;
    Entries entries;
    std::vector<std::pair<String, String>> renamed;
};

// With the present name of the kernel that it asks for itself.
CellStyle* withPresentName(CellStyle* own, ListEditor const& dialog)
{
    constexpr StyleOption evaluator = StyleOption::Evaluator;
    char const* const kernel =
        CellStyleSetsOption(own, evaluator) ? GetCellStyleString(own, evaluator) : nullptr;
    const String name(kernel ? kernel : "");
    return dialog.isRenamed(name)
               ? SetCellStyleString(own, evaluator, dialog.newNameOf(name).toInternedLinkText())
               : own;
}

// The default kernel stays the same one, and so do those that run and those of open notebooks and their
// cells. Nothing else changes there: it is no other kernel, whose inputs would have to be written in another
// way.
void followRenamed(ListEditor const& dialog)
{
    RenameKernels([&](char const* name) { return dialog.nameNow(String(name)).toInternedLinkText(); });
    RenameKernelsInMenus([&](String const& name) { return dialog.nameNow(name); });
    for (DesktopWindow* const window : MatchingWindows(NotebookWindows | PaletteWindows | HiddenWindowsToo)) {
        Notebook& notebook = *window->notebook();
        const auto follow = [&](CellStyle* own, auto const& set) {
            if (CellStyle* const present = withPresentName(own, dialog); present != own) {
                set(present);
                notebook.setModified(true);
            }
        };
        follow(notebook.ownStyle(), [&](CellStyle* style) { notebook.setOwnStyle(style); });
        for (Cell& cell : notebook.cells)
            follow(cell.ownStyle(), [&](CellStyle* style) { SetOwnCellStyle(cell, style); });
    }
    char const* const present = GetCellStyleString(GetGlobalCellStyle(), StyleOption::Evaluator);
    const String name = dialog.newNameOf(String(present ? present : ""));
    if (present && name != String(present))
        ApplyGlobalOptionChanges(
            SetCellStyleString(GetGlobalCellStyle(), StyleOption::Evaluator, name.toInternedLinkText()));
}

}

bool HasListEditor(CommandOrOption option)
{
    return kindOf(option) != nullptr;
}

ExprRef EditOptionList(CommandOrOption option, ExprObject const* value)
{
    ListKind const* const kind = kindOf(option);
    // None and Automatic give way to the first entry.
    const bool isList = value && value->isList();
    if (!kind || !value || (!isList && !value->isSymbol()))
        return nullptr;
    const auto dialog =
        CountedRef<ListEditor>::make(option, *kind, isList ? entriesOf(*kind, value) : Entries());
    if (ItemDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    const ExprRef list = dialog->list();
    if (!dialog->isKept || (!isList && list->length() == 0))
        return nullptr;
    if (kind->type == Type::EvaluatorList)
        followRenamed(*dialog);
    return list;
}

bool ConfigureKernels()
{
    constexpr CommandOrOption option = CommandOrOption::EvaluatorNames;
    const ExprRef kernels =
        EditOptionList(option, CellStyleOptionValue(GetGlobalCellStyle(), option)->written());
    if (!kernels)
        return false;
    ApplyGlobalOptionChanges(
        SetCellStyleValue(GetGlobalCellStyle(), StyleOption::EvaluatorNames, kernels.get()));
    return true;
}
