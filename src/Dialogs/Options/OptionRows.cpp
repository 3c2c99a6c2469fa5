#include "Dialogs/Options/OptionRows.h"

#include "Dialogs/ExpressionField.h"
#include "Dialogs/Options/OptionChoices.h"
#include "Dialogs/Options/OptionTexts.h"
#include "Drawing/ControlInfo.h"
#include "Drawing/Graphics.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/OptionValue.h"
#include "Options/TypedColor.h"
#include "Platform/DesktopWindow.h"
#include "Platform/Menus/DesktopMenu.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr ColumnTag NameColumn = 0x4E616D65, SetColumn = 0x53657420, WidgetColumn = 0x49636F6E,
                    ValueColumn = 0x56616C75;

std::vector<ListColumn> columns()
{
    constexpr int nameWidth = 260, setWidth = 40, widgetWidth = 32, rowHeight = 22;
    return {{.tag = NameColumn, .title = String(u"Option"), .width = nameWidth},
            {.tag = SetColumn, .title = String(u"Set"), .width = setWidth, .isCheckBox = true},
            {.tag = ValueColumn, .title = String(u"Value"), .isStretched = true, .isEditable = true},
            {.tag = WidgetColumn, .width = widgetWidth, .isDrawn = true, .rowHeight = rowHeight}};
}

// Quotes and other marks at the start don't count.
std::u16string_view sortedText(std::u16string_view text)
{
    const auto isCounted = [](char16_t c) {
        return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
    };
    const auto first = std::ranges::find_if(text, isCounted);
    return first == text.end() ? text : text.substr(std::size_t(first - text.begin()));
}

int compareRows(ListItem const& a, ListItem const& b, ColumnTag tag)
{
    if (tag == SetColumn)
        return int(a.columnValue(tag)) - int(b.columnValue(tag));
    const ColumnTag compared = tag == WidgetColumn ? ValueColumn : tag;
    const String textA = a.columnText(compared), textB = b.columnText(compared);
    return sortedText(textA).compare(sortedText(textB));
}

bool isWord(ExprObject const* value, std::string_view word)
{
    return value && value->isSymbol() && value->text() == word;
}

}

class OptionListItem final : public ListItem
{
public:
    OptionListItem(OptionInspectorList& registry, CommandOrOption option)
        : option(option), registry(registry), widget(WidgetOfOption(option))
    {
        constexpr std::u16string_view readable[] = {u"", u"", u"Menu", u"Dialog"};
        setColumnText(WidgetColumn, readable[int(widget)]);
    }

    CommandOrOption const option;

    void update(CellStyle const* style, OptionReach const& reach)
    {
        OptionValue const* const found = CellStyleOptionValue(style, option);
        ExprObject const* const now = found ? found->written() : nullptr;
        if (now != value.get() || columnText(ValueColumn).isEmpty()) {
            value = now;
            std::u16string text = ExpressionToType(now);
            isLong = text.size() > LongestField;
            setColumnText(ValueColumn, GetOptionValueDisplay(std::move(text)));
        }
        if (const bool isSet = CellStyleSetsOption(style, option); isSet != columnValue(SetColumn))
            setColumnValue(SetColumn, isSet);
        if (const bool isReached = reach.includes(option); isReached != isEnabled())
            setEnabled(isReached);
    }

    // What the drawn button does; without one the value can be typed.
    void use()
    {
        const CountedRef<OptionInspectorList> held(&registry);
        if (!isEnabled())
            return;
        const OptionTarget where = registry.target().fixed();
        switch (widget) {
        case OptionWidget::CheckBox:
            return registry.set(where, option,
                                MakeSymbolExpr(isWord(value.get(), "True") ? "False" : "True").get());
        case OptionWidget::Menu:
            return chooseFromMenu(where);
        case OptionWidget::Editor:
            if (const ExprRef chosen = EditOptionValue(option, value.get(), registry.list().window()))
                registry.set(where, option, chosen.get());
            return;
        case OptionWidget::None:
            registry.list().editColumn(*this, ValueColumn);
        }
    }

private:
    // A field holds no more without losing some.
    static constexpr std::size_t LongestField = 30'000;

    bool isEditable(ColumnTag) const override { return !isLong; }
    String textToEdit(ColumnTag tag) const override
    {
        registry.typingBegins();
        return tag == ValueColumn ? String(ExpressionToType(value.get())) : columnText(tag);
    }

    // The registry shows what has come of it.
    bool columnEdited(ColumnTag tag, std::u16string_view text, bool isSet) override
    {
        const CountedRef<OptionInspectorList> held(&registry);
        if (tag == SetColumn)
            registry.set(registry.target(), option, isSet ? ExprRef(value).get() : nullptr);
        else if (!text.empty() && text != ExpressionToType(value.get()))
            setTyped(text);
        return false;
    }
    void setTyped(std::u16string_view text)
    {
        const ExprRef typed =
            ParseStringToExpr(ToUTF8(text), TextEncoding::Bytes, int(TextResource::syntaxErrorInOptionValue));
        if (!typed)
            return;
        const bool isInherited = isWord(typed.get(), "Inherited");
        if (isInherited || CanOptionBe(option, typed.get()))
            registry.set(registry.typedInto(), option, isInherited ? nullptr : typed.get());
        else
            ReportError(TextResource::optionCannotBe, CommandOwnName(option), ToUTF8(text));
    }
    void columnClicked(ColumnTag) override
    {
        if (widget != OptionWidget::None)
            use();
    }

    void drawColumn(ColumnTag, Graphics& graphics, Rect const& area, DrawnState state) override
    {
        const FixCoord margin = (widget == OptionWidget::CheckBox ? 4 : 1) * FixCoordsPerPoint;
        const auto describe = [&](ControlInfo& info) {
            info.bounds = {area.left + margin, area.top + margin, area.right - margin, area.bottom - margin};
            info.enabled = isEnabled();
            info.pressed = state.isPressed;
        };
        if (widget == OptionWidget::CheckBox) {
            CheckboxInfo box;
            describe(box);
            box.value = isWord(value.get(), "True") ? 1 : isWord(value.get(), "False") ? 0 : -1;
            graphics.drawControl(box);
        } else if (widget != OptionWidget::None) {
            ButtonInfo button;
            describe(button);
            button.kind = widget == OptionWidget::Menu ? ButtonKind::ActionMenu : ButtonKind::DialogBox;
            graphics.drawControl(button);
            if (widget == OptionWidget::Editor)
                drawFace(graphics, button.bounds);
        }
    }

    // The colour that the option has, else three points: a dialog comes.
    void drawFace(Graphics& graphics, Rect const& button) const
    {
        constexpr FixCoord inset = 5 * FixCoordsPerPoint, dot = 2 * FixCoordsPerPoint;
        TypedColor color;
        if (value && ReadTypedColor(value.get(), color, SurfaceForms::Refused) && color.isColor()) {
            graphics.setColor(color);
            return graphics.paintRect(
                {button.left + inset, button.top + inset, button.right - inset, button.bottom - inset});
        }
        if (ReadTypedColor(MakeStringExpr(isEnabled() ? "DialogText" : "DialogTextDisabled").get(), color,
                           SurfaceForms::Refused))
            graphics.setColor(color);
        const Point middle = {(button.left + button.right - dot) / 2, (button.top + button.bottom - dot) / 2};
        for (const FixCoord place : {middle.x - 2 * dot, middle.x, middle.x + 2 * dot})
            graphics.paintRect({place, middle.y, place + dot, middle.y + dot});
    }

    void chooseFromMenu(OptionTarget const& where)
    {
        const std::vector<OptionChoice> choices = GetOptionChoices(option, value.get(), where.notebook());
        const CountedRef<DesktopMenu> menu = CountedRef<DesktopMenu>::make();
        int marked = 0;
        for (OptionChoice const& choice : choices) {
            const int item = menu->appendItem(choice.text);
            if (choice.isMarked)
                menu->setItemMark(marked = item, DesktopMenu::Mark::Checked);
        }
        DesktopListView const& list = registry.list();
        const Rect button = list.columnBounds(*this, WidgetColumn);
        const Point corner = list.convertPoint({button.left, button.bottom}, nullptr);
        if (const int chosen = menu->popUpAtPoint(corner, nullptr))
            registry.set(where, option, choices[std::size_t(chosen) - 1].value.get());
    }

    int compareTo(ListItem const& other, ColumnTag tag) const override
    {
        return compareRows(*this, other, tag);
    }

    OptionInspectorList& registry;
    OptionWidget const widget;
    ExprRef value;
    bool isLong = false;
};

class OptionCategoryListItem final : public ListItem
{
public:
    OptionCategoryListItem(OptionInspectorList& registry, int category)
        : category(category), registry(registry)
    {
        setColumnText(NameColumn, category == OftenChangedCategory
                                      ? FromUTF8(GetTextResourceString(TextResource::preferencesOften))
                                      : GetCategoryDisplayName(category));
        setContainer(true);
    }

    int const category;

private:
    bool isEditable(ColumnTag) const override { return false; }
    void notify(ListNotification what) override
    {
        if (what == ListNotification::Opened)
            registry.categoryOpened(*this);
        else if (what == ListNotification::Closed)
            registry.categoryClosed(category);
    }
    int compareTo(ListItem const& other, ColumnTag tag) const override
    {
        auto const* const beside = dynamic_cast<OptionCategoryListItem const*>(&other);
        if (beside && (category == OftenChangedCategory) != (beside->category == OftenChangedCategory))
            return category == OftenChangedCategory ? -1 : 1;
        return compareRows(*this, other, tag);
    }

    OptionInspectorList& registry;
};

OptionInspectorList::OptionInspectorList(DesktopWindow* window)
    : shown(CountedRef<DesktopListView>::make(window, Rect{}, columns())),
      options(std::size_t(lastPublicStyleOption - firstPublicStyleOption + 1))
{
    shown->setSorted(NameColumn);
    shown->setDoubleClickAction([this](ListItem& row) {
        if (auto* const option = dynamic_cast<OptionListItem*>(&row))
            option->use();
        else
            shown->openItem(row, !shown->isOpen(row));
    });
}

OptionInspectorList::~OptionInspectorList()
{
    shown->removeAll();
}

// What rows are made from while the list is filled.
struct OptionInspectorList::Filling
{
    explicit Filling(OptionTarget const& target, std::u16string_view text = {})
        : text(text), style(target.style()), reach(target)
    {}

    std::u16string_view const text;
    CellStyle const* const style;
    OptionReach const reach;
};

bool OptionInspectorList::isCategoryShown(int category) const
{
    return category < HiddenOptionCategory || (withInternal && category >= FirstInternalOptionCategory);
}

template <class Accepts>
auto OptionInspectorList::optionRows(Filling const& filling, bool isAmongAll, Accepts const& accepts) -> Rows
{
    Rows rows;
    for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
         option = option + 1) {
        if (!accepts(option) || !OptionMatches(option, filling.text))
            continue;
        CountedRef<OptionListItem>& row = options[std::size_t(option - firstPublicStyleOption)];
        if (!row)
            row = CountedRef<OptionListItem>::make(*this, option);
        row->setColumnText(NameColumn, GetOptionDisplayName(option, isAmongAll));
        row->update(filling.style, filling.reach);
        rows.push_back(row);
    }
    return rows;
}

// Answers whether there are any. A category whose name matches gets all of its rows when it opens.
bool OptionInspectorList::addRowsBelow(int category, ListItem* parent, Filling const& filling)
{
    const Rows found = optionRows(filling, false, [category](CommandOrOption option) {
        return CommandCategory(option) == category && IsOptionVisible(option);
    });
    shown->addItems(found, parent);
    bool hasRows = !found.empty();
    for (OptionCategory const& below : OptionCategoryTable) {
        if (below.parent != category || !isCategoryShown(below.id))
            continue;
        const auto row = CountedRef<OptionCategoryListItem>::make(*this, below.id);
        shown->addItem(row, parent);
        if (CategoryMatches(below.id, filling.text) || addRowsBelow(below.id, row.get(), filling))
            hasRows = true;
        else
            shown->removeItem(*row);
    }
    return hasRows;
}

// What people look for first, in plain words. Answers whether there are any.
bool OptionInspectorList::addOftenChanged(Filling const& filling)
{
    using enum CommandOrOption;
    static constexpr std::pair<CommandOrOption, TextResource> choices[] = {
        {Magnification, TextResource::preferenceTextSize},
        {DefaultStyleDefinitions, TextResource::preferenceSheet},
        {WindowToolbars, TextResource::preferenceToolbars},
        {Evaluator, TextResource::preferenceKernel},
        {PrintPrecision, TextResource::preferenceDigits},
        {RulerUnits, TextResource::preferenceUnits},
        {DefaultNaturalLanguage, TextResource::preferenceSpelling},
        {Language, TextResource::preferenceLanguage},
        {NotebookSecurityOptionsTrustedPath, TextResource::preferenceTrust},
        {NotebookAutoSave, TextResource::preferenceAutoSave},
    };
    if (oftenChanged.empty())
        for (auto const& [option, title] : choices) {
            oftenChanged.push_back(CountedRef<OptionListItem>::make(*this, option));
            oftenChanged.back()->setColumnText(NameColumn, FromUTF8(GetTextResourceString(title)));
        }
    Rows found;
    for (CountedRef<OptionListItem> const& row : oftenChanged)
        if (TitleMatches(row->columnText(NameColumn).view(), filling.text)) {
            row->update(filling.style, filling.reach);
            found.push_back(row);
        }
    if (found.empty())
        return false;
    const auto category = CountedRef<OptionCategoryListItem>::make(*this, OftenChangedCategory);
    shown->addItem(category, nullptr);
    shown->addItems(found, category.get());
    return true;
}

void OptionInspectorList::openCategories(ListItem const* parent, std::set<int> const* which)
{
    const int count = parent ? int(parent->rows().size()) : shown->count();
    for (int i = 0; i < count; ++i) {
        ListItem* const row = parent ? parent->rows()[std::size_t(i)].get() : shown->itemAt(i + 1);
        auto const* const category = dynamic_cast<OptionCategoryListItem*>(row);
        if (!category || (which && !which->contains(category->category)))
            continue;
        shown->openItem(*row);
        openCategories(row, which);
    }
}

void OptionInspectorList::show(View view, std::u16string_view text, bool withInternalOptions)
{
    withInternal = withInternalOptions;
    const std::set<int> wasOpen = open;
    shown->removeAll();
    const Filling filling(place, text);
    if (view == View::Alphabetical) {
        shown->addItems(optionRows(filling, true, IsOptionShown));
        return;
    }
    open.clear();
    const bool hasOften = place.scope == OptionScope::GlobalPreferences && addOftenChanged(filling);
    if (!hasOften && wasOpen.contains(OftenChangedCategory))
        open.insert(OftenChangedCategory);
    addRowsBelow(TopOptionCategory, nullptr, filling);
    openCategories(nullptr, text.empty() ? &wasOpen : nullptr);
}

void OptionInspectorList::categoryOpened(OptionCategoryListItem& row)
{
    open.insert(row.category);
    if (row.rows().empty())
        addRowsBelow(row.category, &row, Filling(place));
}

void OptionInspectorList::update(OptionTarget const& newTarget)
{
    place = newTarget;
    if (shown->isEditing())
        return;
    const Filling filling(place);
    for (std::vector<CountedRef<OptionListItem>> const* const rows : {&options, &oftenChanged})
        for (CountedRef<OptionListItem> const& row : *rows)
            if (row && row->parent())
                row->update(filling.style, filling.reach);
}

void OptionInspectorList::selectOption(std::u16string_view name)
{
    for (CountedRef<OptionListItem> const& row : options)
        if (row && row->parent() && IsNameOfOption(row->option, name))
            return shown->selectRow(row.get());
    ListItem* row = shown->itemAt(1);
    while (row && !row->rows().empty())
        row = row->rows().front().get();
    shown->selectRow(row);
}

void OptionInspectorList::typingBegins()
{
    if (!shown->isEditing())
        typingPlace = place.fixed();
}

void OptionInspectorList::set(OptionTarget const& where, CommandOrOption option, ExprObject const* value)
{
    SetOptionAt(where, option, value);
    update(place);
}
