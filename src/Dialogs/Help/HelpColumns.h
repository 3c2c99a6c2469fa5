// The index of the documentation in columns, each with what is below the category chosen in the one before.
#pragma once

#include "Dialogs/Help/HelpIndex.h"
#include "Platform/Lists/MacListView.h"

#include <functional>
#include <unordered_map>

class HelpColumns final : public FERefCountedObject
{
public:
    // Told of what the user chooses.
    using ChoiceAction = std::function<void(int node)>;
    HelpColumns(MacWindow* window, HelpIndex const& index, ChoiceAction chosen);
    ~HelpColumns() override;

    MacBrowserView& view() const { return *shown; }
    int chosen() const; // the top for none
    void choose(int node);

private:
    class FunctionListItem;

    FunctionListItem& rowOf(int node);
    void fill(FunctionListItem& category);

    HelpIndex const& index;
    ChoiceAction const tell;
    FERef<MacBrowserView> const shown;
    std::unordered_map<int, FERef<FunctionListItem>> rows; // those that have shown
};
