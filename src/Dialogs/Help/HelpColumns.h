// The index of the documentation in columns, each with what is below the category chosen in the one before.
#pragma once

#include "Dialogs/Help/HelpIndex.h"
#include "Platform/Lists/DesktopListView.h"

#include <functional>
#include <unordered_map>

class HelpColumns final : public CountedObject
{
public:
    // Told of what the user chooses.
    using ChoiceAction = std::function<void(int node)>;
    HelpColumns(DesktopWindow* window, HelpIndex const& index, ChoiceAction chosen);
    ~HelpColumns() override;

    DesktopColumnView& view() const { return *shown; }
    int chosen() const; // the top for none
    void choose(int node);

private:
    class HelpColumnRow;

    HelpColumnRow& rowOf(int node);
    void fill(HelpColumnRow& category);

    HelpIndex const& index;
    ChoiceAction const tell;
    CountedRef<DesktopColumnView> const shown;
    std::unordered_map<int, CountedRef<HelpColumnRow>> rows; // those that have shown
};
