// The list of the option inspector: categories that open, and in them options with their values.
#pragma once

#include "Dialogs/Options/OptionTarget.h"
#include "Platform/Lists/DesktopListView.h"

#include <set>

class OptionCategoryListItem;
class OptionListItem;

// Above the others, and not in their table.
constexpr int OftenChangedCategory = 0;

class OptionInspectorList final : public CountedObject
{
public:
    explicit OptionInspectorList(DesktopWindow* window);
    ~OptionInspectorList() override;

    DesktopListView& list() const { return *shown; }

    enum class View
    {
        Browser,
        Alphabetical
    };
    // The options whose names hold the text, and all below a category whose name does. Categories that were
    // open, or that a search has opened, stay so.
    void show(View view, std::u16string_view text, bool withInternalOptions);
    // What holds at the target now. Rows that show it already are left alone.
    void update(OptionTarget const& newTarget);
    // The one of that name, or else the first.
    void selectOption(std::u16string_view name);

    // For the rows.
    OptionTarget const& target() const { return place; }
    void set(OptionTarget const& where, CommandOrOption option, ExprObject const* value);
    // What is typed belongs to where the user began, whatever is in front when the field closes.
    void typingBegins();
    OptionTarget const& typedInto() const { return typingPlace; }
    void categoryOpened(OptionCategoryListItem& row);
    void categoryClosed(int category) { open.erase(category); }

private:
    using Rows = std::vector<CountedRef<ListItem>>;
    struct Filling;

    bool isCategoryShown(int category) const;
    template <class Accepts>
    Rows optionRows(Filling const& filling, bool isAmongAll, Accepts const& accepts);
    bool addRowsBelow(int category, ListItem* parent, Filling const& filling);
    bool addOftenChanged(Filling const& filling);
    // All, or those of the set.
    void openCategories(ListItem const* parent, std::set<int> const* which);

    CountedRef<DesktopListView> const shown;
    std::vector<CountedRef<OptionListItem>> options;      // by their numbers; made when they first show
    std::vector<CountedRef<OptionListItem>> oftenChanged; // once more, above the categories
    OptionTarget place, typingPlace;
    std::set<int> open = {OftenChangedCategory};
    bool withInternal = false;
};
