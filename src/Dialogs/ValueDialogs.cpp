#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Dialogs/NotebookPicker.h"
#include "Dialogs/TagPicker.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCounters.h"
#include "Notebook/CellTags.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/ShownNumbers.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/FrontEndValues.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/NotebookStyles.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/ResourceExpressions.h"

#include <algorithm>
#include <utility>

namespace {

// Behind the name stands what people call it.
ControlItem choiceOf(char const* name)
{
    std::string title = name;
    if (std::string const* const localized = GetResourceMapString(name))
        title += " (" + *localized + ")";
    return {String(title), String(name)};
}

// In plain words where there are some.
ControlItem counterChoice(char const* name)
{
    std::string const* const title = GetResourceMapString(name);
    return {String(title ? *title : std::string(name)), String(name)};
}

// Null for the place where it is asked for.
ExprRef placeOf(std::string const& tag, std::string const& file)
{
    if (tag.empty())
        return {};
    const ExprRef place = MakeStringExpr(tag);
    return file.empty() ? place : MakeListExpr(MakeStringExprFromUnicode(FromUTF8(file)), place);
}

// The one that is selected, alone; null without it.
ExprRef selectedNumber(Notebook& notebook)
{
    ExprRef selected = SelectedContent(notebook);
    while (selected && (selected->isListOf(1) || selected->isCallOf("TextData", 1)))
        selected = ExprRef(selected->part(1));
    return selected && selected->hasHead("CounterBox") && selected->length() > 0 ? selected : nullptr;
}

class CreateCounterBoxDialog final : public NotebookDialog
{
public:
    explicit CreateCounterBoxDialog(Notebook& notebook) : NotebookDialog(DialogID::CreateCounter, notebook) {}

private:
    bool fillItems(bool) override
    {
        offered = nullptr;
        isCounterChosen = false;
        other.beginIn(*notebook);
        tags.clear();
        offerCountersOf(*notebook);
        if (const ExprRef number = selectedNumber(*notebook))
            show(*number);
        updateItems(true);
        setFocus(&item(CreateCounterItem::Counter));
        return true;
    }
    void show(ExprObject const& number)
    {
        isCounterChosen = item(CreateCounterItem::Counter).chooseValue(ExprToUnicode(number.part(1)).view());
        ExprObject const* place = number.length() > 1 ? number.part(2) : nullptr;
        if (place && place->isListOf(2)) {
            other.choose(String(FromUTF8(FileNameExprToPath(place->part(1)))));
            place = place->part(2);
        }
        if (place && place->isString())
            tags.choose(place->text());
    }
    void updateItems(bool) override
    {
        Notebook* const there = counted();
        if (there)
            offerCountersOf(*there);
        tags.showTags(there ? CollectCellTags(*there) : std::vector<std::string>());
    }
    void offerCountersOf(Notebook& there)
    {
        if (std::exchange(offered, there.styleSheet()) == there.styleSheet())
            return;
        DesktopControl& counter = item(CreateCounterItem::Counter);
        const ControlItem chosen = counter.item(counter.value());
        std::vector<ControlItem> choices;
        for (char const* const name : countersOf(there))
            choices.push_back(counterChoice(name));
        counter.setItems(choices);
        if (!isCounterChosen || !counter.chooseValue(chosen.value))
            counter.setValue(1);
    }
    // The notebook whose numbers show; null when there is none of that name.
    Notebook* counted() const
    {
        return notebook && other.isOther() ? FindReferencedNotebook(*notebook, other.name()) : notebook.get();
    }
    bool use(int used, bool isDoubleClick) override
    {
        isCounterChosen |= used == CreateCounterItem::Counter;
        other.use(used, notebook.get());
        tags.use(used);
        updateItems(true);
        Notebook* const there = counted();
        if ((used == CreateCounterItem::Tag || used == CreateCounterItem::Tags) && there && !isCounterChosen)
            chooseCounterOf(FindTaggedCell(*there, tags.tag()));
        return used == CreateCounterItem::Tags && isDoubleClick && notebook && keep(*notebook);
    }
    // The number that people see there.
    void chooseCounterOf(Cell const* cell)
    {
        if (!cell)
            return;
        if (const ExprRef counter = CounterOfCell(*cell))
            item(CreateCounterItem::Counter).chooseValue(ExprToUnicode(counter.get()).view());
    }

    // Those of the notebook's styles, and the pages.
    static std::vector<char const*> countersOf(Notebook& there)
    {
        std::vector<char const*> names;
        StyleSheet& sheet = *there.styleSheet();
        char const* const environment = there.styleEnvironment();
        for (StyleMenuEntry const& style : ListSheetStyles(sheet, environment, StyleMenu::Counters))
            for (char const* const name : CountersOfStyle(sheet.namedValues(style.name, environment)))
                if (std::ranges::find(names, name) == names.end())
                    names.push_back(name);
        names.insert(names.end(), {"Page", "LastPage", "HorizontalPage"});
        return names;
    }

    bool keep(Notebook& changed) override
    {
        Notebook* const there = counted();
        const std::string tag = tags.tag();
        if (!there)
            return refuse(CreateCounterItem::Target, TextResource::unknownNotebookChosen);
        if ((!tag.empty() || other.isOther()) && !FindTaggedCell(*there, tag))
            return refuse(CreateCounterItem::Tag, TextResource::unknownTagChosen);
        other.isUsedIn(changed);
        DesktopControl const& counter = item(CreateCounterItem::Counter);
        const ExprRef name = MakeStringExprFromUnicode(counter.item(counter.value()).value);
        Cell const* const shown = selectedNumber(changed) ? nullptr : FindTaggedCell(*there, tag);
        return InsertInTextOrFormula(changed, NumberAsShown(shown, name, placeOf(tag, other.name())));
    }

    bool isCounterChosen = false;        // by the user, and not for a tag
    StyleSheet const* offered = nullptr; // the one whose counters stand in the list
    NotebookPicker other{*this,
                         {CreateCounterItem::ThisNotebook, CreateCounterItem::OtherNotebook,
                          CreateCounterItem::Target, CreateCounterItem::Browse}};
    TagPicker tags{*this,
                   {CreateCounterItem::ValueHere, CreateCounterItem::ValueAtTag, CreateCounterItem::Tag,
                    CreateCounterItem::Tags}};
};

// Of the levels at which options take effect.
constexpr struct
{
    int item;
    StyleLevel first, last;
} OptionLists[] = {{CreateOptionValueItem::GlobalOptions, StyleLevel::FrontEnd, StyleLevel(1)},
                   {CreateOptionValueItem::NotebookOptions, StyleLevel::Notebook, StyleLevel(3)},
                   {CreateOptionValueItem::CellOptions, StyleLevel::Cell, StyleLevel(5)},
                   {CreateOptionValueItem::CharacterOptions, StyleLevel::Box, StyleLevel::Internal}};

class CreateOptionValueBoxDialog final : public NotebookDialog
{
public:
    explicit CreateOptionValueBoxDialog(Notebook& notebook)
        : NotebookDialog(DialogID::CreateOptionValue, notebook)
    {}

private:
    bool fillItems(bool isNew) override
    {
        if (isNew)
            fillLists();
        item(CreateOptionValueItem::Name).setText({});
        tags.clear();
        updateItems(true);
        editItem(CreateOptionValueItem::Name);
        return true;
    }
    void updateItems(bool) override
    {
        if (notebook)
            tags.showTags(CollectCellTags(*notebook));
    }

    void fillLists()
    {
        std::vector<ControlItem> values;
        for (std::string const& name : KeywordsOfList(KeywordList::ValueBoxNames))
            values.push_back(choiceOf(name.c_str()));
        item(CreateOptionValueItem::GlobalValues).setItems(values);
        for (auto const& [list, first, last] : OptionLists) {
            std::vector<ControlItem> options;
            for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
                 option = option + 1)
                if (isOffered(option) && levelOf(option) >= first && levelOf(option) <= last)
                    options.push_back(choiceOf(CommandName(option)));
            item(list).setItems(options);
        }
    }
    // Not those of boxes, which no place has by itself: they stand in groups.
    static bool isOffered(CommandOrOption option)
    {
        constexpr int firstInternalCategory = 1173;
        return CommandGroup(option) == CommandOrOption::None && !IsInternalCommand(option) &&
               CommandCategory(option) < firstInternalCategory &&
               CommandValueClass(option) != OptionClass::Group;
    }
    static StyleLevel levelOf(CommandOrOption option)
    {
        const StyleOption place = CommandStyleOption(option);
        return place == StyleOption::None ? StyleLevel::Box : StyleLevel(StyleOptionLevel(place));
    }

    bool use(int used, bool isDoubleClick) override
    {
        if (used >= CreateOptionValueItem::GlobalValues && used <= CreateOptionValueItem::CharacterOptions)
            item(CreateOptionValueItem::Name).setText(item(used).item(item(used).value()).value);
        else
            tags.use(used);
        return used == CreateOptionValueItem::Tags && isDoubleClick && notebook && keep(*notebook);
    }

    bool keep(Notebook& changed) override
    {
        const std::string name = item(CreateOptionValueItem::Name).text().toLinkText();
        const bool hasContext = name.find('`') != name.npos;
        const ExprRef symbol =
            ParseStringToExpr(hasContext ? name : "FrontEnd`" + name, TextEncoding::LinkText, UnparsedAsNull);
        const bool isOption = OptionNumberFromName(name) != CommandOrOption::None;
        if (!symbol || !symbol->isSymbol() || (!isOption && !FindFrontEndValue(symbol->text())))
            return refuse(CreateOptionValueItem::Name, TextResource::wantsOptionName);
        const std::string tag = tags.tag();
        if (!tag.empty() && !FindTaggedCell(changed, tag))
            return refuse(CreateOptionValueItem::Tag, TextResource::unknownTagChosen);
        char const* const head = isOption ? "OptionValueBox" : "ValueBox";
        const ExprRef place = placeOf(tag, {});
        return InsertInTextOrFormula(changed, place ? MakeFunctionExpr(head, symbol, place)
                                                    : MakeFunctionExpr(head, symbol));
    }

    TagPicker tags{*this,
                   {CreateOptionValueItem::ValueHere, CreateOptionValueItem::ValueAtTag,
                    CreateOptionValueItem::Tag, CreateOptionValueItem::Tags}};
};

}

bool OpenCounterDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CreateCounterBoxDialog>(notebook);
}

bool OpenValueDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CreateOptionValueBoxDialog>(notebook);
}
